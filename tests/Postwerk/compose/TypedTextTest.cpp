#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "OrmLib/orm/Database.h"
#include "Postwerk/addrbook/ui/edit/ContactEditForm.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"
#include "tests/Postwerk/addrbook/Book.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gmock/gmock.h>

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using namespace ZQ::UI;
using namespace testing;
using Editor = IEMailEditorAction;

namespace {

// Nothing typed is lost.
class TypedTextTest : public Test {
protected:
    // A window that stays as the test leaves it.
    struct Place {
        const char* name;
        std::function<void(const std::string& words)> type;
        std::function<void()> close, giveUp;
        std::function<bool()> isOpen;
        bool tellsItself = true; // of a failure, in a box
    };

    TypedTextTest() { Compose::Prepare(); }

    static bool MayQuit() {
        bool cancel = false;
        G::GlobalNotificationManager()->onAppCloseQuery.Fire(&cancel);
        return !cancel;
    }
    Place Writing(const char* name, const std::function<void()>& open) {
        const auto window = std::make_shared<std::optional<Compose>>();
        return {name,
                [=](const std::string& words) {
                    window->reset();
                    open();
                    window->emplace();
                    (*window)->Write(words);
                },
                [=] { (**window)->Close(); }, [=] { window->reset(); }, [=] { return (**window)->IsOpen(); }};
    }
    Place Contact() {
        return {"contact",
                [this](const std::string& words) {
                    Varnu::UI::IABDetailInfoCardFormAction::CreateNew(book.context)->ShowAddNewPerson();
                    Opened("first_name_input")->SetText(L"Ann");
                    Opened("email_address_input0")
                        ->SetText(Varnu::CCodecConvertHelper::Utf8ToUnicode(words + "@example.org").c_str());
                    Opened("note_input")->SetText(Varnu::CCodecConvertHelper::Utf8ToUnicode(words).c_str());
                },
                [] {
                    FindInWindows("note_input")->SetFocus();
                    PressKey(ZQ::Types::KeyEscape);
                    Settle();
                },
                [] { Click(FindInWindows("btn_cancel")); },
                [] { return FindInWindows("note_input") != nullptr; },
                false};
    }

    // All that the next start finds.
    std::string Kept() {
        StoreAccount::Settle();
        book.Settle();
        std::string all = Varnu::FileContentHelper::Load(
            (std::filesystem::absolute(account.Folder()) / "typed.json").string());
        EMailNS::BeanListT<EMailNS::CEMailDraftBean> drafts;
        account.Read().QueryDraftList(drafts);
        for (const auto& draft : drafts)
            all += draft->m_body;
        for (const auto& day : CMeetingManager::Of(account.Context())->GetDisplayMeetingList(0, INT_MAX))
            all += day.meeting->GetRawInfo();
        for (const auto& person : book.persons->GetContactPersonList())
            all += person->GetExtInfo();
        return all;
    }
    // No row of these tables is taken.
    void FillDisk(bool full) {
        for (const auto& [file, table] : {std::pair{"emails.db", "emailDraftBean_t"},
                                          {"calendar.db", "emailMeetingBean_t"},
                                          {"contact.db", "contactPersonBean_t"}}) {
            ZQ::ORM::CDatabase disk;
            disk.Open((account.Folder() / file).string(), false);
            for (const std::string event : {"insert", "update"})
                disk.ExecuteSql(full ? "create trigger full_" + event + " before " + event + " on " + table +
                                           " begin select raise(abort, 'full'); end"
                                     : "drop trigger full_" + event);
        }
    }

    StoreAccount account;
    const Book book{account.Context()};
};

TEST_F(TypedTextTest, IsThereAgainOrWasAskedAboutWhateverEndsTheWindow) {
    const Place places[] = {
        Writing("mail", [this] { Editor::CreateNewEditor(account.Context()); }),
        Writing("appointment",
                [this, start = Varnu::TimeHelper::Now()]() mutable {
                    Editor::CreateNewAppointment(account.Context(), 0, start += 86'400);
                }),
        Contact(),
    };
    int count = 0;
    for (const Place& place : places) {
        const auto begin = [&, &place = place] {
            const std::string words = "words" + std::to_string(++count);
            place.type(words);
            return words;
        };
        const auto ends = [&] { return WaitFor([&] { return !place.isOpen(); }); };
        SCOPED_TRACE(place.name);

        std::string words = begin();
        AnswerMessageBox(AnswerCancel);
        place.close();
        EXPECT_TRUE(WaitFor([] { return TakeMessages().size() == 1; }));
        EXPECT_TRUE(place.isOpen());
        AnswerMessageBox(AnswerYes);
        place.close();
        EXPECT_TRUE(ends());
        EXPECT_THAT(Kept(), HasSubstr(words));

        words = begin();
        AnswerMessageBox(AnswerYes);
        EXPECT_TRUE(MayQuit());
        EXPECT_TRUE(ends());
        EXPECT_THAT(Kept(), HasSubstr(words));
        TakeMessages();

        words = begin();
        FillDisk(true);
        AnswerMessageBox(AnswerYes);
        if (place.tellsItself)
            AnswerMessageBox(AnswerOK);
        EXPECT_FALSE(MayQuit());
        EXPECT_TRUE(place.isOpen());
        FillDisk(false);
        AnswerMessageBox(AnswerYes);
        EXPECT_TRUE(MayQuit());
        EXPECT_TRUE(ends());
        EXPECT_THAT(Kept(), HasSubstr(words));
        TakeMessages();

        words = begin();
        G::GlobalNotificationManager()->onAppMustClose.Fire();
        EXPECT_THAT(TakeMessages(), IsEmpty());
        EXPECT_THAT(Kept(), HasSubstr(words));
        place.giveUp();
    }
}

TEST_F(TypedTextTest, AContactThatWasCutOffIsThereInTheNextWindow) {
    const Place contact = Contact();
    contact.type("typed");
    G::GlobalNotificationManager()->onAppMustClose.Fire();
    const std::string kept = (std::filesystem::absolute(account.Folder()) / "typed.json").string(),
                      text = Varnu::FileContentHelper::Load(kept);
    AnswerMessageBox(AnswerNo);
    contact.close();
    ASSERT_TRUE(WaitFor([&] { return !contact.isOpen(); }));
    EXPECT_THAT(Varnu::FileContentHelper::Load(kept), Not(HasSubstr("typed")));

    Varnu::FileContentHelper::Save(kept, text); // as after a crash
    Varnu::UI::IABDetailInfoCardFormAction::CreateNew(book.context)->ShowAddNewPerson();
    EXPECT_STREQ(Opened("note_input")->GetText(), L"typed");
    EXPECT_STREQ(Opened("email_address_input0")->GetText(), L"typed@example.org");
    Click(Opened("btn_save"));
    EXPECT_TRUE(Closed("note_input"));
    EXPECT_TRUE(book.persons->GetContactPersonByAddr("typed@example.org"));
    EXPECT_THAT(Varnu::FileContentHelper::Load(kept), Not(HasSubstr("typed")));
}

TEST_F(TypedTextTest, ANoGoesBackToWhatThePersonHasSaved) {
    Compose first(account.Context());
    first.Write("saved");
    first.Close(AnswerYes);
    Editor::ShowEditorForDraft(account.Context(), first.Stored());
    Compose again;
    again.Write("meanwhile");
    again.After([&] { again->AutoSaveDraft(); });
    EXPECT_THAT(again.Stored()->GetBody(), HasSubstr("meanwhile"));
    EXPECT_THAT(again.Close(AnswerNo), SizeIs(1));
    EXPECT_THAT(again.Stored()->GetBody(), AllOf(HasSubstr("saved"), Not(HasSubstr("meanwhile"))));
}

TEST_F(TypedTextTest, IsCalledSavedOnlyWhenItIsWritten) {
    const auto text = [](const char* id) { return Varnu::LangUtils::GetMText(id); };
    Compose window(account.Context());
    window.Write("words");
    FillDisk(true);
    window.After([&] { window->AutoSaveDraft(); });
    EXPECT_TRUE(WaitFor([&] {
        return Matches(HasSubstr(text("could not be saved")))(
            std::wstring(window["edit_save_msg"]->GetText()));
    }));
    FillDisk(false); // it is tried again
    EXPECT_TRUE(WaitFor([&] {
        return Matches(HasSubstr(text("has been saved to Drafts")))(
            std::wstring(window["edit_save_msg"]->GetText()));
    }));
    EXPECT_THAT(Kept(), HasSubstr("words"));
}

TEST_F(TypedTextTest, AnAppointmentThatChangesItsAccountLeavesTheFormerOne) {
    const StoreAccount office("office@example.org");
    const auto count = [](const StoreAccount& account) {
        StoreAccount::Settle();
        return CMeetingManager::Of(account.Context())->GetDisplayMeetingList(0, INT_MAX).size();
    };
    Editor::CreateNewAppointment(account.Context(), 0, 0);
    Compose().Press("btn_save_appointment");
    ASSERT_EQ(count(account), 1u);
    const auto meeting = CMeetingManager::Of(account.Context())->GetDisplayMeetingList(0, INT_MAX)[0].meeting;
    CMeetingManager::Of(account.Context())->UpdateAppointment(meeting->GetMeetingId());
    Settle();
    Compose window;
    window->ChangeAccount(office.Context());
    ASSERT_TRUE(WaitFor([&] { return window->GetContext() == office.Context(); }));
    window.Press("btn_save_appointment");
    EXPECT_EQ(count(office), 1u);
    EXPECT_EQ(count(account), 0u);
}

// Whatever keeps a database from being opened at the account's start.
TEST(AccountWithoutRoom, StoresWhatWasTypedOnceThereIsSome) {
    for (const std::string name : {"emails.db-shm", "calendar.db"}) {
        const StoreAccount account(name + "@example.org", [&](const std::filesystem::path& folder) {
            std::filesystem::create_symlink("nowhere/at all", folder / name);
        });
        const auto drafts = account.Services().EMailDraftManager();
        bool isWritten = false;
        drafts->Store(drafts->FakeDraft("typed"), [&](bool written) { isWritten = written; });
        StoreAccount::Settle();
        EXPECT_EQ(isWritten, name == "calendar.db") << "mail doesn't need the calendar";
        std::filesystem::remove(account.Folder() / name);
        EXPECT_TRUE(WaitFor([&] { return isWritten; }));
        EXPECT_TRUE(account.Read().GetEmailDraft("typed").IsValid());
    }
}

} // namespace
