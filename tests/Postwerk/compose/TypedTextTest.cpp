/*
 * Opens the windows in which a person types and checks that the words are still to be found when
 * the window or the program ends in many different ways. A Place record describes one kind of
 * window through the same set of functions, so that a single loop can type, close, quit, kill the
 * page or fill the disk for different kinds. Kept joins the stored texts into one string, in which
 * the tests look for their words. Answers to message boxes are given before the step that raises
 * the box, and TakeMessages afterwards tells which boxes came.
 */
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "OrmLib/orm/Database.h"
#include "Postwerk/addrbook/ui/edit/ContactEditForm.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/model/mail/FindMail.h"
#include "Postwerk/email/send/loop/FinishSending.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"
#include "Postwerk/email/ui/category/ContactCategoryForm.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"
#include "Postwerk/setting/SystemSettingForm.h"
#include "tests/Postwerk/addrbook/Book.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/RichComposer/Crash.h"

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
        // Opens a new window before it types, so one Place can serve for many rounds.
        std::function<void(const std::string& words)> type;
        // Ends the window from outside or by its cancel button; used where the words are already
        // kept and no question has to be answered.
        std::function<void()> giveUp;
        std::function<bool()> isOpen;
        std::function<void()> close;
        std::function<void()> lose = [] {};    // as another program does: what the text is about
        std::function<void()> archive = [] {}; // the same, by key
        std::function<void()> report = [] {};  // returns when the page has told of the words
        bool asks = true;                      // before it closes with what was typed
        bool tellsItself = true;               // of a failure, in a box
        bool closesAtEscape = true;
        bool isStoredMeanwhile = false; // what is being typed
        bool needsPage = false;         // to be stored, when its process has died
    };

    // The members below are built before this body runs, so the account and its inbox exist by
    // now.
    TypedTextTest() { Compose::Prepare(); }

    // Quitting takes two steps: a listener may set cancel through the pointer, and only if none
    // does is FinishSaving asked, whose result then decides. A refusal in the first step therefore
    // leaves FinishSaving uncalled.
    static bool MayQuit() {
        bool cancel = false;
        G::GlobalNotificationManager()->onAppCloseQuery.Fire(&cancel);
        return !cancel && FinishSaving();
    }
    static std::wstring Wide(const std::string& text) {
        return Varnu::CCodecConvertHelper::Utf8ToUnicode(text);
    }
    // Each with another start, so that no question about a conflict comes.
    int NextStart() { return m_start += 86'400; }

    Place Writing(const char* name, const std::function<void()>& open) {
        // The functions below are separate copies in a Place, yet must act on the same window; the
        // shared pointer gives them that, and the optional lets type replace the window.
        const auto window = std::make_shared<std::optional<Compose>>();
        return {.name = name,
                .type =
                    [=](const std::string& words) {
                        // The former window goes first, then the editor is opened, and only then
                        // is the Compose made that handles it. In another order the new Compose
                        // could meet the old window.
                        window->reset();
                        open();
                        window->emplace();
                        (*window)->Write(words);
                    },
                .giveUp = [=] { window->reset(); },
                .isOpen = [=] { return (**window)->IsOpen(); },
                .close = [=] { (**window)->Close(); },
                .lose = [this] { DeleteMail(); },
                .report =
                    [=] { EXPECT_TRUE(WaitFor([&] { return (*window)->Holds("Backup.timer === null"); })); }};
    }
    boost::shared_ptr<CEMailInfo> NewMail() {
        // The id is remembered for DeleteMail, so lose removes the mail that the window opened
        // last is about.
        m_mail = account.AddMail({.folderId = m_inbox, .text = "<p>Why?</p>"});
        return FindMail(account.Context(), m_mail);
    }
    void DeleteMail() {
        // The exchange sets the id to 0 before the deletion, so a second call without a new mail
        // does nothing.
        if (const int mail = std::exchange(m_mail, 0))
            account.Write([&](StoreAccount::Store& store) { store.GetEMailContent(mail).Delete(); });
    }
    // What a form with this field keeps itself.
    static Place Form(const char* name, const char* field, const std::function<void()>& open,
                      const std::function<void(const std::string& words)>& fill) {
        // The named field stands for the whole form: the form counts as open while FindInWindows
        // finds the field, and close goes through the window that holds it.
        return {.name = name,
                .type =
                    [=](const std::string& words) {
                        open();
                        // The field is looked up with Opened before fill runs, so the fill
                        // functions can use FindInWindows and its result directly.
                        Opened(field)->SetFocus();
                        fill(words);
                    },
                .giveUp = [] { Click(FindInWindows("btn_cancel")); },
                .isOpen = [=] { return FindInWindows(field) != nullptr; },
                .close = [=] { FindInWindows(field)->GetWindow()->Close(0); }};
    }
    Place Contact() {
        Place place = Form(
            "contact", "note_input",
            [this] { Varnu::UI::IABDetailInfoCardFormAction::CreateNew(book.context)->ShowAddNewPerson(); },
            [](const std::string& words) {
                FindInWindows("first_name_input")->SetText(L"Ann");
                FindInWindows("email_address_input0")->SetText(Wide(words + "@example.org").c_str());
                FindInWindows("note_input")->SetText(Wide(words).c_str());
            });
        // Without a box of its own about a failure, the full disk round must not prepare an answer
        // for one; it would be left over for a later question.
        place.tellsItself = false;
        return place;
    }
    Place KnownContact() {
        // The id is known only when type runs and is needed again by lose, so both share it.
        const auto person = std::make_shared<int>();
        Place place = Contact();
        place.name = "known contact";
        // Instead of an empty card, this one shows a person who is already in the book, and only
        // the note is changed. The added ending does no harm, as the tests look for the words as a
        // part of the text.
        place.type = [=, this, fill = place.type](const std::string& words) {
            *person = book.Add(words, {words + "@example.org"})->GetPersonId();
            Varnu::UI::IABDetailInfoCardFormAction::CreateNew(book.context)->ShowPerson(*person);
            Opened("note_input")->SetText(Wide(words + " in the note").c_str());
        };
        place.lose = [=, this] {
            // The person is deleted behind the open card, as if by another program; Settle lets
            // the deletion take effect before the test goes on.
            book.persons->DeleteContactPerson(*person);
            book.Settle();
        };
        return place;
    }
    Place Category() {
        const auto id = std::make_shared<int>();
        Place place = Form(
            "category", "category_text",
            [=, this] {
                // A new group is made for each window. NextStart serves here only as a source of
                // numbers not used before, which keeps the titles apart.
                const auto categories = account.Services().EmailContactGroupManager();
                categories->CreateAddressGroup("category " + std::to_string(NextStart()), {});
                // The next line takes the last group of the list for the new one, so the creation
                // has to be through by then.
                StoreAccount::Settle();
                *id = categories->GetContactGroupList().back()->GetRecordId();
                IContactCategryFormAction::Popup(account.Context(), *id);
            },
            [](const std::string& words) { FindInWindows("category_text")->SetText(Wide(words).c_str()); });
        place.lose = [=, this] {
            // Deletes the group that the open window is editing, by the id that opening has left.
            account.Services().EmailContactGroupManager()->DeleteContactGroup(*id);
            StoreAccount::Settle();
        };
        return place;
    }
    Place Signature() {
        Place place = Form(
            "signature", "using_signature",
            [] { Varnu::UI::ISystemSettingFormAction::ShowSetting(Varnu::UI::setting_page_email); },
            [](const std::string& words) { TypeIntoPage("editor", "document.body", words); });
        // This form closes without a question, so the loop prepares no answer and, after quitting,
        // ends the window itself through giveUp.
        place.asks = false;
        // The words are typed into a page, and a Backup.timer of null is taken as the sign that no
        // report from it is still waiting.
        place.report = [] { AwaitInPage("editor", "report", "Backup.timer === null"); };
        return place;
    }
    Place QuickReply() {
        // Shared, because type sets the words and report later looks for just these in the store.
        const auto typed = std::make_shared<std::string>();
        Place place = Form(
            "quick reply", "email_content",
            [this] { DisplayEMailInForm(account.Context(), NewMail()->GetGroupId(), m_inbox); },
            [=](const std::string& words) {
                TypeIntoPage("email_content", "document.querySelector('textarea')", *typed = words);
            });
        // Closes with 1 in place of a click on btn_cancel, which Form would use.
        place.giveUp = [] { FindInWindows("email_content")->GetWindow()->Close(1); };
        place.lose = [this] { DeleteMail(); };
        place.archive = [] {
            // The key goes to the control with the focus, so the focus has to be set first.
            FindInWindows("tab_archive")->SetFocus();
            PressKey(' ');
        };
        // Here the store itself is asked, not the page: the reply is stored while it is being
        // typed, so the words turn up in Kept with the window still open.
        place.report = [=, this] {
            EXPECT_TRUE(WaitFor([&] { return Kept().find(*typed) != std::string::npos; }));
        };
        // Escape must leave this window open, and closing it brings no question; the loop checks
        // the first and prepares no answer for the second.
        place.asks = place.closesAtEscape = false;
        place.isStoredMeanwhile = true;
        return place;
    }
    std::vector<Place> Places() {
        // An appointment made from a mail, so that lose has a mail to delete; the plain meeting
        // below starts without one.
        Place appointment = Writing("appointment", [this] {
            Editor::CreateNewAppointment(account.Context(), NewMail()->GetRecordId(), NextStart());
        });
        // After its page has died, the loop waits until the words are back in the new page before
        // it closes this window.
        appointment.needsPage = true;
        return {Writing("mail",
                        [this] { Editor::CreateEditorForEMail(account.Context(), NewMail(), "", false); }),
                Writing("meeting", [this] { Editor::CreateNewCalendar(account.Context(), NextStart()); }),
                appointment,
                Contact(),
                KnownContact(),
                Category(),
                Signature(),
                QuickReply()};
    }

    // Returns when the condition holds in that control's page.
    static void AwaitInPage(const char* control, const std::string& what, const std::string& condition) {
        auto* const view = static_cast<IChromeViewAction*>(Opened(control)->GetAction("IChromeViewAction"));
        // Shared with the callback, which stays with the view after this function has returned.
        const auto heard = std::make_shared<std::set<std::string>>();
        view->AddJavaCallback(
            new PageCalls([heard](const std::string& text, const ReplyPointer&) { // its own calls go on
                // Only the first arrival of a text is claimed. An older callback on the same view
                // thus declines a text it has heard before, and a later wait with the same name
                // can get it.
                return text.starts_with("test ") && heard->insert(text).second;
            }));
        const auto isHeard = [&] { return heard->contains("test " + what); };
        // The script is sent anew in each round, since a page that was replaced no longer knows
        // the earlier one. An answer that comes late still counts, because the set keeps it. If
        // the wait fails, ASSERT_TRUE leaves only this function, not the test that called it.
        ASSERT_TRUE(WaitFor([&] { // a page that has died comes back
            // For the signature's report this gives: if (Backup.timer === null) callNative('test
            // report'). The name stands in single quotes and so must contain none.
            view->CallJS(("if (" + condition + ") callNative('test " + what + "')").c_str());
            return WaitFor(isHeard, 50);
        })) << what;
    }
    // Returns when the element of that control's page has the words.
    static void TypeIntoPage(const char* control, const std::string& element, const std::string& words) {
        Opened(control)->SetFocus();
        // The comma expression first tries to focus the element and then yields the check. With ?.
        // an element that isn't there yet raises no error, so the next round can try again.
        AwaitInPage(control, "focus", "(" + element + ")?.focus(), " + element + " && document.hasFocus()");
        // Keys go wherever the focus is, hence the wait before; the wait after makes sure that the
        // page has taken them all.
        Type(Wide(words));
        AwaitInPage(control, "words",
                    "(" + element + ".value ?? " + element + ".textContent).includes('" + words + "')");
    }

    // All that the next start finds.
    std::string Kept() {
        // Writing goes on in the background, so both stores are settled before anything is read.
        StoreAccount::Settle();
        book.Settle();
        // The pieces are joined without marks between them, so a search tells that the words are
        // kept but not where. This file holds what was typed into forms that have not been saved.
        std::string all = Varnu::FileContentHelper::Load(
            (std::filesystem::absolute(account.Folder()) / "typed.json").string());
        all += account.Context()->EMailSettingManager()->GetEMailSignature();
        EMailNS::BeanListT<EMailNS::CEMailDraftBean> drafts;
        account.Read().QueryDraftList(drafts);
        for (const auto& draft : drafts)
            all += draft->m_body;
        // The range from 0 to INT_MAX takes in the meetings whatever start NextStart has given
        // them.
        for (const auto& day : CMeetingManager::Of(account.Context())->GetDisplayMeetingList(0, INT_MAX))
            all += day.meeting->GetRawInfo();
        for (const auto& person : book.persons->GetContactPersonList())
            all += person->GetExtInfo();
        for (const auto& category : account.Services().EmailContactGroupManager()->GetContactGroupList())
            all += Varnu::CCodecConvertHelper::UnicodeToUtf8(category->GetWGroupTitle());
        return all;
    }
    // No row of these tables is taken, and no other settings.
    void FillDisk(bool full) {
        const auto settings = account.Folder() / "emailconfig.xml";
        // Removes the settings file on the way in and the directory put in its place on the way
        // out. Afterwards there is no settings file until the program writes one.
        std::filesystem::remove_all(settings);
        if (full)
            MakeFile(settings / "file", "in the way");
        // Triggers belong to the database file, so they also stop the program's own connections.
        // An insert or update then fails as a statement, while reading and deleting still work.
        for (const auto& [file, table] : {std::pair{"emails.db", "emailDraftBean_t"},
                                          {"emails.db", "emailContactGroupBean_t"},
                                          {"emails.db", "emailPureAddressBean_t"},
                                          {"calendar.db", "emailMeetingBean_t"},
                                          {"contact.db", "contactPersonBean_t"}}) {
            ZQ::ORM::CDatabase disk;
            disk.Open((account.Folder() / file).string(), false);
            for (const std::string event : {"insert", "update"}) {
                // Five tables with two events make ten triggers, such as
                // full_insert_emailDraftBean_t. Calls have to alternate between true and false,
                // because a name can't be created twice or dropped when it isn't there.
                const std::string name = "full_" + event + "_" + table;
                disk.ExecuteSql(full ? "create trigger " + name + " before " + event + " on " + table +
                                           " begin select raise(abort, 'full'); end"
                                     : "drop trigger " + name);
            }
        }
    }

    // Stands before book and m_inbox, whose initialisers use it: members are built in this order
    // and destroyed in the reverse one, so the account outlives the book.
    StoreAccount account;
    const Book book{account.Context()};

private:
    const int m_inbox = account.AddFolder("INBOX", 1);
    // The mail that the latest window is about; 0 when there is none to delete.
    int m_mail = 0;
    int m_start = Varnu::TimeHelper::Now();
};

TEST_F(TypedTextTest, IsThereAgainOrWasAskedAboutWhateverEndsTheWindow) {
    // Each place goes through the same rounds: closing, Escape, quitting, a dead page, a lost
    // subject, archiving, a full disk and a forced end. The number goes on from place to place, so
    // a search for words10 isn't satisfied by what words1 has left.
    int count = 0;
    for (const Place& place : Places()) {
        SCOPED_TRACE(place.name);
        std::string words;
        const auto begin = [&, &place = place] { place.type(words = "words" + std::to_string(++count)); };
        // Prepares an answer only where a question will come; one that nobody takes would meet the
        // wrong box later.
        const auto answer = [&, &place = place](int with) {
            if (place.asks)
                AnswerMessageBox(with);
        };
        // The window must be gone before the store is read, otherwise the words might come from a
        // copy that is kept only while it is open. Taking the messages lets the next round count
        // from none.
        const auto ends = [&, &place = place] {
            EXPECT_TRUE(WaitFor([&] { return !place.isOpen(); }));
            EXPECT_THAT(Kept(), HasSubstr(words));
            TakeMessages();
        };

        begin();
        // Cancel must bring just one question and leave the window as it was. The same text is
        // then closed with Yes below, without typing it again.
        if (place.asks) {
            AnswerMessageBox(AnswerCancel);
            place.close();
            EXPECT_TRUE(WaitFor([] { return TakeMessages().size() == 1; }));
            EXPECT_TRUE(place.isOpen());
        }
        answer(AnswerYes);
        place.close();
        ends();

        begin();
        if (place.closesAtEscape)
            AnswerMessageBox(AnswerYes);
        PressKey(ZQ::Types::KeyEscape);
        // A window that ignores Escape gives nothing to wait for, so everything is allowed to
        // settle before looking whether it is still open.
        Settle();
        if (!place.closesAtEscape) {
            EXPECT_TRUE(place.isOpen());
            answer(AnswerYes);
            place.close();
        }
        ends();

        const auto quits = [&, &place = place] {
            answer(AnswerYes);
            EXPECT_TRUE(MayQuit());
            if (!place.asks) // the application closes it
                place.giveUp();
            ends();
        };
        begin();
        quits();

        begin();
        // The program must have the words before the page's process ends; what only the page knew
        // would die with it.
        place.report();
        EndRenderers();
        if (place.needsPage)
            AwaitInPage("editor", "again", "document.body.textContent.includes('" + words + "')");
        answer(AnswerYes);
        place.close();
        ends();

        // Where a place has no such action, the function does nothing and the round is a plain
        // close.
        for (const auto& happen : {place.lose, place.archive}) {
            begin();
            happen();
            // Losing or archiving what the text is about may already have closed the window; a
            // question is prepared only if there is still one to close.
            if (place.isOpen()) {
                answer(AnswerYes);
                place.close();
            }
            ends();
        }

        // The window is opened while there is still room, because opening may itself add a mail, a
        // person or a group.
        begin();
        FillDisk(true);
        // The words typed so far may have been stored before the disk was full. Typing on gives
        // the window something that is not: words7 becomes words7on, and only that counts from
        // here.
        if (place.isStoredMeanwhile) {
            Type(L"on");
            words += "on";
        }
        answer(AnswerYes);
        // A second answer, for the box about the failure. Places that don't ask get Cancel, which
        // keeps the program running; with OK a signature would let it quit, as the next test
        // shows.
        if (place.tellsItself)
            AnswerMessageBox(place.asks ? AnswerOK : AnswerCancel);
        // The refusal must leave the window open with its words, since quitting is tried again
        // with the same text once there is room.
        EXPECT_FALSE(MayQuit());
        EXPECT_TRUE(place.isOpen());
        FillDisk(false);
        quits();

        begin();
        // No answer is prepared, as no box may come now. The words must be kept at once, while the
        // window is still open, and only then is it given up.
        G::GlobalNotificationManager()->onAppMustClose.Fire();
        EXPECT_THAT(TakeMessages(), IsEmpty());
        EXPECT_THAT(Kept(), HasSubstr(words));
        place.giveUp();
    }
}

TEST_F(TypedTextTest, SettingsThatCannotBeSavedLetThePersonQuitAllTheSame) {
    const Place signature = Signature();
    signature.type("words");
    FillDisk(true);
    // OK to the box about the failure means quitting without the new settings, in contrast to the
    // Cancel in the test above.
    AnswerMessageBox(AnswerOK);
    EXPECT_TRUE(MayQuit());
    FillDisk(false);
    signature.giveUp();
    EXPECT_TRUE(WaitFor([&] { return !signature.isOpen(); }));
}

TEST_F(TypedTextTest, IsKeptAMinuteLaterWhateverEndsTheProgram) {
    // In milliseconds, twice the minute of the test's name, which leaves room for slow machines.
    constexpr int kPatience = 120'000;
    // One list for the whole test: the functions hold the windows, so typing and giving up have to
    // use the same places. All the windows stay open together.
    const std::vector<Place> places = Places();
    for (const Place& place : places)
        place.type("typed into the " + std::string(place.name));
    EXPECT_TRUE(WaitFor(
        [&] {
            const std::string kept = Kept();
            // Each text names its place, and none is part of another: "typed into the contact"
            // doesn't occur in "typed into the known contact".
            return std::ranges::all_of(places, [&](const Place& place) {
                return kept.find("typed into the " + std::string(place.name)) != kept.npos;
            });
        },
        kPatience))
        << Kept();
    EXPECT_THAT(TakeMessages(), IsEmpty());
    for (const Place& place : places)
        place.giveUp();
}

TEST_F(TypedTextTest, AboutAContactOutlivesIt) {
    const auto person = book.Add("Ann", {"ann@example.org"});
    Varnu::UI::IABDetailInfoCardFormAction::CreateNew(book.context)->ShowPerson(person->GetPersonId());
    Opened("note_input")->SetText(L"about Ann");
    book.persons->DeleteContactPerson(person->GetPersonId());
    book.Settle();
    // The question comes when the program wants to quit. With Yes the note must be stored although
    // the person it belonged to is gone.
    AnswerMessageBox(AnswerYes);
    EXPECT_TRUE(MayQuit());
    EXPECT_TRUE(Closed("note_input"));
    EXPECT_THAT(Kept(), HasSubstr("about Ann"));
}

// Two would be kept as one text, and the later OK would take back the earlier.
TEST_F(TypedTextTest, GoesIntoOneWindowForEachThing) {
    const std::pair<const char*, std::function<void()>> things[] = {
        {"note_input",
         [this] { Varnu::UI::IABDetailInfoCardFormAction::CreateNew(book.context)->ShowAddNewPerson(); }},
        {"category_text", [this] { IContactCategryFormAction::Popup(account.Context(), 0); }}};
    for (const auto& [field, open] : things) {
        // Counted anew for each thing; two calls to open may add only one window.
        const int before = Compose::CountWindows();
        open();
        open();
        Settle();
        EXPECT_EQ(Compose::CountWindows(), before + 1) << field;
        // A loop, so that a second window, should there be one, doesn't stay open for the next
        // thing.
        while (FindInWindows(field)) {
            Click(FindInWindows("btn_cancel"));
            Settle();
        }
    }
}

TEST_F(TypedTextTest, AContactThatWasCutOffIsThereInTheNextWindow) {
    const Place contact = Contact();
    contact.type("typed");
    G::GlobalNotificationManager()->onAppMustClose.Fire();
    // The file is read while the cut off text is in it, because answering No below takes the text
    // out again. This copy later brings back the state after a crash.
    const std::string kept = (std::filesystem::absolute(account.Folder()) / "typed.json").string(),
                      text = Varnu::FileContentHelper::Load(kept);
    AnswerMessageBox(AnswerNo);
    contact.close();
    ASSERT_TRUE(WaitFor([&] { return !contact.isOpen(); }));
    EXPECT_THAT(Varnu::FileContentHelper::Load(kept), Not(HasSubstr("typed")));

    Varnu::FileContentHelper::Save(kept, text); // as after a crash
    // A new, empty card is asked for, yet it must come up with the fields of the one that was cut
    // off.
    Varnu::UI::IABDetailInfoCardFormAction::CreateNew(book.context)->ShowAddNewPerson();
    EXPECT_STREQ(Opened("note_input")->GetText(), L"typed");
    EXPECT_STREQ(Opened("email_address_input0")->GetText(), L"typed@example.org");
    Click(Opened("btn_save"));
    EXPECT_TRUE(Closed("note_input"));
    EXPECT_TRUE(book.persons->GetContactPersonByAddr("typed@example.org"));
    // Once the contact is saved, its text must leave the file, or the next new card would be
    // filled with it again.
    EXPECT_THAT(Varnu::FileContentHelper::Load(kept), Not(HasSubstr("typed")));
}

TEST_F(TypedTextTest, AnAppointmentThatWasChangedMeanwhileIsReplacedOnlyWhenThePersonSaysSo) {
    const auto calendar = CMeetingManager::Of(account.Context());
    // Asks the calendar at each call, so the meeting is the one stored now and not an object from
    // before a save.
    const auto stored = [&] { return calendar->GetDisplayMeetingList(0, INT_MAX).at(0).meeting; };
    const auto edit = [&](const std::string& words) {
        // Each edit happens a minute after the one before, so the versions don't share a time.
        Varnu::TimeHelper::SetNow(Varnu::TimeHelper::Now() + 60);
        calendar->UpdateAppointment(stored()->GetMeetingId());
        Settle();
        auto window = std::make_unique<Compose>();
        window->Write(words);
        return window;
    };
    Editor::CreateNewAppointment(account.Context(), 0, NextStart() + 10 * 86'400);
    Compose().Press("btn_save_appointment");
    StoreAccount::Settle();
    // Outlives the window below, which autosaves its text as a draft and then goes away without
    // saving the appointment.
    draft_ptr cutOff;
    {
        const auto window = edit("older");
        window->After([&] { (*window)->AutoSaveDraft(); });
        cutOff = window->Stored();
    }
    EMailNS::CEMailDraftManager::Of(account.Context())->Store(cutOff); // as after a crash
    edit("newer")->Press("btn_save_appointment");
    Editor::ShowEditorForDraft(account.Context(), cutOff);
    Compose again;
    // Both saves must ask once. Cancel leaves newer in the calendar and the window open; OK then
    // puts older in its place and closes the window.
    for (const auto& [reply, words] : {std::pair(AnswerCancel, "newer"), std::pair(AnswerOK, "older")}) {
        AnswerMessageBox(reply);
        EXPECT_THAT(again.Press("btn_save_appointment"), SizeIs(1));
        StoreAccount::Settle();
        EXPECT_THAT(stored()->GetRawInfo(), HasSubstr(words));
        EXPECT_EQ(again->IsOpen(), reply == AnswerCancel);
    }
    // The clock is set for the whole program, so it must not stay moved for the tests that follow.
    Varnu::TimeHelper::SetNow(0);
}

TEST_F(TypedTextTest, IsStoredWithTheMembersOfACategory) {
    const auto categories = account.Services().EmailContactGroupManager();
    account.Write([](auto& store) { store.GetOrCreatePureEMailAddress("ann@example.org"); });
    categories->CreateAddressGroup("Team", {});
    StoreAccount::Settle();
    // Kept in a variable because team is an iterator into this list.
    const auto all = categories->GetContactGroupList();
    const auto team = std::ranges::find(all, "Team", &CEMailContactGroup::GetGroupTitle);
    ASSERT_NE(team, all.end());
    IContactCategryFormAction::Popup(account.Context(), (*team)->GetRecordId());
    Opened("editor_text")->SetText(L"ann@example.org");
    FillDisk(true);
    AnswerMessageBox(AnswerOK);
    Click(FindInWindows("btn_ok"));
    // The failure must be told once and the window stay open, so that the second click on OK can
    // store the same member.
    EXPECT_TRUE(WaitFor([] { return TakeMessages().size() == 1; }));
    EXPECT_TRUE(FindInWindows("category_text"));
    FillDisk(false);
    Click(FindInWindows("btn_ok"));
    EXPECT_TRUE(Closed("category_text"));
    EXPECT_THAT((*team)->GetAddressList(), SizeIs(1));
}

// Mail that comes meanwhile brings its senders into their categories.
TEST_F(TypedTextTest, LeavesTheMembersOfACategoryAloneThatComeAndGoMeanwhile) {
    const auto addresses = account.Services().EMailAddressManager();
    const auto categories = account.Services().EmailContactGroupManager();
    // Makes an address the account knows, with a mail from it, and returns its id; Settle comes
    // before the lookup, which would otherwise be too early.
    const auto idOf = [&](const std::string& name) {
        const std::string address = name + "@example.org";
        account.AddMail({.folderId = 1, .from = address});
        account.Write([&](auto& store) { store.GetOrCreatePureEMailAddress(address); });
        StoreAccount::Settle();
        return addresses->GetEMailAddress(address)->GetRecordId();
    };
    const int ann = idOf("ann"), bob = idOf("bob"), carl = idOf("carl");
    categories->CreateAddressGroup("Team", {ann, bob});
    StoreAccount::Settle();
    const auto all = categories->GetContactGroupList();
    const auto team = *std::ranges::find(all, "Team", &CEMailContactGroup::GetGroupTitle);
    IContactCategryFormAction::Popup(account.Context(), team->GetRecordId());
    // Changes the group behind the open window: bob goes and carl comes. The OK below is given
    // without any edit, so it must neither bring bob back nor drop carl.
    categories->ChangeAddressInGroup(team->GetRecordId(), {ann, carl});
    StoreAccount::Settle();
    ASSERT_THAT(team->GetAddressList(), SizeIs(2));
    Click(Opened("btn_ok"));
    EXPECT_TRUE(Closed("category_text"));
    // The set sorts the ids, so the comparison counts on ann having a lower one than carl, as she
    // was added first.
    std::set<int> members;
    for (const auto& member : team->GetAddressList())
        members.insert(member->GetRecordId());
    EXPECT_THAT(members, ElementsAre(ann, carl));
}

TEST_F(TypedTextTest, ANoGoesBackToWhatThePersonHasSaved) {
    Compose first(account.Context());
    first.Write("saved");
    first.Close(AnswerYes);
    Editor::ShowEditorForDraft(account.Context(), first.Stored());
    Compose again;
    again.Write("meanwhile");
    // The autosave puts meanwhile into the stored draft, over saved. Only because of that does No
    // have something to undo: it must bring back the earlier body, not just drop the window.
    again.After([&] { again->AutoSaveDraft(); });
    EXPECT_THAT(again.Stored()->GetBody(), HasSubstr("meanwhile"));
    EXPECT_THAT(again.Close(AnswerNo), SizeIs(1));
    EXPECT_THAT(again.Stored()->GetBody(), AllOf(HasSubstr("saved"), Not(HasSubstr("meanwhile"))));
}

TEST_F(TypedTextTest, IsCalledSavedOnlyWhenItIsWritten) {
    // The expected texts are looked up in the program's own language table, so the test doesn't
    // depend on the language in use.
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
    // Saved in the first account to begin with, so that the move has a stored appointment to take
    // away there.
    Compose().Press("btn_save_appointment");
    ASSERT_EQ(count(account), 1u);
    const auto meeting = CMeetingManager::Of(account.Context())->GetDisplayMeetingList(0, INT_MAX)[0].meeting;
    CMeetingManager::Of(account.Context())->UpdateAppointment(meeting->GetMeetingId());
    Settle();
    Compose window;
    window->ChangeAccount(office.Context());
    // The account changes with a delay; a save before that would go to the former account.
    ASSERT_TRUE(WaitFor([&] { return window->GetContext() == office.Context(); }));
    window.Press("btn_save_appointment");
    ASSERT_EQ(count(office), 1u);
    EXPECT_EQ(count(account), 0u);
    const auto moved = CMeetingManager::Of(office.Context())->GetDisplayMeetingList(0, INT_MAX)[0].meeting;
    EXPECT_EQ(moved->GetDescription(), "") << "with the account's signature, though nobody receives it";
}

// Whatever keeps a database from being opened at the account's start.
TEST(AccountWithoutRoom, StoresWhatWasTypedOnceThereIsSome) {
    // The first name belongs to the shared memory file that SQLite keeps beside emails.db, so it
    // holds up the mail store; the second holds up only the calendar.
    for (const std::string name : {"emails.db-shm", "calendar.db"}) {
        const StoreAccount account(name + "@example.org", [&](const std::filesystem::path& folder) {
            // The link points into a directory that doesn't exist, so opening the name fails and
            // no file can be created through it.
            std::filesystem::create_symlink("nowhere/at all", folder / name);
        });
        const auto drafts = account.Services().EMailDraftManager();
        bool isWritten = false;
        drafts->Store(drafts->FakeDraft("typed"), [&](bool written) { isWritten = written; });
        StoreAccount::Settle();
        EXPECT_EQ(isWritten, name == "calendar.db") << "mail doesn't need the calendar";
        // Removes the link itself, not its target. Nothing is stored again by the test: the
        // earlier call must finish by itself once the way is free.
        std::filesystem::remove(account.Folder() / name);
        EXPECT_TRUE(WaitFor([&] { return isWritten; }));
        EXPECT_TRUE(account.Read().GetEmailDraft("typed").IsValid());
    }
}

} // namespace
