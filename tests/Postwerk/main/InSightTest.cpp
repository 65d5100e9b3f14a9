/*
 * Checks which mail a command hits when something happens between the opening of a mail and the
 * command. The fixture replaces the actions for replying, forwarding and editing by recorders and
 * listens for rows that are removed or moved, so that hits end up as subjects in one list. Tests
 * note the rows first, let something happen, give the command and compare the hits with the noted
 * subjects, because places in the list shift in the meantime. TakeHits empties the list, so the
 * hits of one step have to be taken before the next.
 */
#include "tests/Postwerk/main/MainWindow.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/desktop/hotkey/FormHotkeyActions.h"
#include "Postwerk/desktop/hotkey/HotKeyMapping.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/FindMail.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <chrono>
#include <ranges>

using namespace Varnu;
using namespace ZQ::Testing;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAreArray;
using Keys = UI::IMainFormHotkeyAction;

namespace {

// Which mail a command hits, told by its subject.
class InSight : public MainWindow {
protected:
    // The recorders just note the subject, so these commands open no window for writing that could
    // take the focus from the test.
    InSight() {
        auto& actions = CAppActions::Table();
        const auto hit = [this](const auto& mail) { hits.push_back(mail->GetSubject()); };
        actions.replyToEMail = [hit](const auto&, const auto& mail, const auto&, bool) { hit(mail); };
        actions.forwardEMail = actions.reEditEMail = [hit](const auto&, const auto& mail) { hit(mail); };
    }
    // The table is global and the recorders point to this fixture, so the whole table is put back.
    ~InSight() override { CAppActions::Table() = m_actions; }

    void Begin(int count) {
        for (int i = 1; i <= count; ++i)
            Put({.subject = Name(i), .read = true});
        SignIn();
        // The events carry ids, which are turned into subjects at once. The mail still has to be
        // found under its id when the event comes.
        const auto onLeaving = [this](const std::vector<int>& ids) {
            for (const int id : ids)
                hits.push_back(PluginNS::FindMail(account->GetContext(), id)->GetSubject());
        };
        // The hub belongs to the account, so the listeners can be added only after signing in.
        const auto hub = (*account)->UINotifyManager();
        m_removed = hub->onEMailListViewSelectNext.Add(onLeaving);
        m_moved = hub->onEMailListViewMoveToFolder.Add(onLeaving);
        // Tests pick rows by places up to 3, so they need a list that is filled beyond that.
        EXPECT_SOON(list.Titles().size() > 4, true);
    }
    // Adding 100 gives the names one length: 1 becomes Mail 101 and 32 becomes Mail 132, so none
    // is the beginning of another.
    static std::string Name(int number) { return "Mail " + std::to_string(100 + number); }

    Texts TakeHits(std::size_t count = 1) {
        // With a count of 0 the wait ends at once, and the pause alone shows whether something was
        // hit by mistake.
        EXPECT_TRUE(WaitFor([&] { return hits.size() >= count; }));
        Pause(50); // for one too many
        return std::exchange(hits, {});
    }
    void Open(const std::wstring& subject) {
        ZQ::Testing::Click(list[subject]);
        EXPECT_SOON(list.Selected(), Texts{subject});
        // The row is selected before its mail is ready; the enabled button tells that commands can
        // be given.
        EXPECT_SOON(Control("tab_reply")->IsEnabled(), true);
    }
    void Reload() {
        G::GlobalNotificationManager()->onVIPContactGroupTypeChanged.Fire();
        // The reload leaves nothing to wait for, as the rows look the same afterwards, so it is
        // given a fixed time.
        Pause(200);
    }
    void Receive() {
        // Static, so that the number goes on from test to test and arrivals in one run don't share
        // a subject: New 1, New 2 and so on.
        static int s_count = 0;
        const std::string subject = "New " + std::to_string(++s_count);
        Server().Save(user, "INBOX", "From: ben@example.org\nSubject: " + subject + "\n\nText\n");
        // The row itself isn't needed; looking it up is the way to wait for the arrival.
        list[std::wstring(subject.begin(), subject.end())];
    }

    std::wstring Receive(const std::string& subject, const std::string& references,
                         const std::string& folder = "INBOX") {
        // The subject is also the message's id: Plan0 becomes <Plan0@x>, which a later mail can
        // name in its references. Subjects given here should therefore have no spaces.
        Server().Save(user, folder,
                      "From: ben@example.org\nSubject: " + subject + "\nMessage-ID: <" + subject +
                          "@x>\nReferences: " + references + "\n\nText\n");
        const std::wstring title(subject.begin(), subject.end());
        // Holds for a mail in Sent too, if it belongs to a conversation in the list: that row then
        // takes its title and moves to the top.
        EXPECT_SOON(list.Titles().front(), title);
        return title;
    }

    static constexpr const char* kMenuItems[] = {"Open in a window", "Reply",         "Reply all",
                                                 "Forward",          "Edit as new",   "Move to Archive",
                                                 "Mark as spam",     "Move to Trash", "Delete Permanent"};

    // Goes by the first letter and fits the items above: Move, Mark as spam and Delete take a mail
    // out of the list. An added "Mark as read" would be wrongly counted among them.
    static bool IsFiling(const std::string& item) { return item[0] == 'M' || item[0] == 'D'; }
    // In the open menu.
    void ExpectHits(const std::string& item, const Texts& meant) {
        // Of the items above, just Delete Permanent begins with D. It asks back, so its answer has
        // to be ready before Pick.
        if (item[0] == 'D')
            AnswerMessageBox(kYes);
        Pick(item.c_str());
        // Opening a window leaves no entry in hits, so the title of the newest window is compared
        // instead. The list of what is meant must not be empty, as its first subject is read here.
        if (item.starts_with("Open"))
            EXPECT_SOON(TitleInFront(), meant[0]);
        else
            EXPECT_THAT(TakeHits(meant.size()), UnorderedElementsAreArray(meant));
        if (IsFiling(item))
            EXPECT_SOON(std::ranges::count(list.Titles(), meant[0]), 0);
        CloseOtherWindows();
    }

    // Of the window that was opened last.
    static CMiniComPointerT<ZQ::UI::INativeWindow> InFront() { return CDllApplication::GetWindows().back(); }
    static std::wstring TitleInFront() { return InFront()->GetTitle(); }
    void CloseOtherWindows() const {
        // Closing is asked for again at each try, as a window may take a while to go. The main
        // window is told by its id and spared.
        WaitFor([&] {
            for (const auto& window : CDllApplication::GetWindows())
                if (window->GetId() != std::string_view("main"))
                    window->Close(0);
            return CDllApplication::GetWindows().size() == 1;
        });
    }

    Texts hits;

private:
    // Copied while the members are initialised, which is before the constructor's body puts the
    // recorders into the table.
    const app_actions_t m_actions = CAppActions::Table();
    UI::CTypedNotifyWrapper m_removed, m_moved;
};

TEST_F(InSight, AMailThatWasThrownAwayNoLongerSpeaksForItsConversation) {
    Put({.subject = "Plan", .text = "First", .id = "plan@x", .read = true});
    Put({.from = "ben@example.org",
         .subject = "Re: Plan",
         .text = "Second",
         .answers = "plan@x",
         .read = true});
    SignIn();
    // Both mails share one row, which shows the text of the newest.
    EXPECT_SOON(list.TextsOf("email_summary"), {L"Second"});
    const auto services = (*account)->AppRes();
    const PluginNS::EMailNS::CEMailContentBeanID newest(
        services->EMailGroupManager()->GetGroup(1)->GetEMail()->GetRecordId());
    // Given a single id instead of going through the window, so that just the newest mail goes and
    // the rest of the conversation stays.
    services->EMailActionManager()->MoveToTrash(FolderId(PluginNS::folder_inbox), {newest});
    EXPECT_SOON(list.TextsOf("email_summary"), {L"First"});
    Open(L"Plan");
    Click("tab_reply");
    // The subjects tell the mails apart: a reply to the one thrown away would be noted as "Re:
    // Plan". Begin was not called, so the move itself adds no hit.
    EXPECT_EQ(TakeHits(), Texts{L"Plan"});
}

// What can happen between the opening of a mail and the command. Rows are told by their place before it.
struct happening_t {
    const char* name;
    std::function<void(const std::wstring& other)> happen;
    int read = kOpen;                   // which is in sight afterwards
    // Unless told otherwise, the mail in sight is also the one selected. The default uses read,
    // which must therefore be declared before it.
    std::vector<int> selected = {read}; // which ones are moved and deleted
    // Places count from 0: the fourth row is opened, and the second is the one that something
    // happens to.
    static constexpr int kOpen = 3, kOther = 1;
};

class Happenings : public InSight {
protected:
    static constexpr int kOpen = happening_t::kOpen, kOther = happening_t::kOther;

    // The texts of the rows that were at these places.
    static Texts At(const Texts& rows, const std::vector<int>& places) {
        Texts texts;
        // A place beyond the rows throws, which is why the list must be filled before its titles
        // are noted.
        for (const int place : places)
            texts.push_back(rows.at(place));
        return texts;
    }

    // The order counts: the test of the menu skips the first entry and takes the next three by
    // position, so the right click, the Ctrl+click and the double click have to stay there.
    const std::vector<happening_t> happenings = {
        {"nothing", [](const auto&) {}},
        {"a right click",
         [this](const auto& other) {
             // The menu is closed again without a choice, so the mail that was opened has to stay
             // both in sight and selected.
             RightClick(list[other]);
             PressKey(ZQ::Types::KeyEscape);
         }},
        {"a Ctrl+click",
         [this](const auto& other) { ZQ::Testing::Click(list[other], Button::Left, Ctrl); },
         kOpen,
         {kOther, kOpen}},
        {"a double click",
         [this](const auto& other) {
             // Besides opening a window, the first click of the two opens the other mail in the
             // main window, so that one is in sight and selected afterwards.
             DoubleClick(list[other]);
             EXPECT_SOON(TitleInFront(), other);
         },
         kOther},
        {"a reload", [this](const auto&) { Reload(); }},
        {"an arrival", [this](const auto&) { Receive(); }},
    };
};

TEST_F(Happenings, ToolbarAndKeysMeanTheMailThatIsShown) {
    // Three of the nine commands take rows away. Over the six happenings that makes 3 × (5 × 1 +
    // 2) = 21 mails, as the Ctrl+click selects two, so 11 of the 32 are left at the end.
    Begin(32);
    const auto press = [this](const char* button) { return [this, button] { Click(button); }; };
    const auto key = [this](void (Keys::*action)()) {
        return [=, this] { UI::CallFormAction(form, action); };
    };
    // The flag files marks commands that mean the selected rows and take them out of the list; the
    // others mean the mail in sight.
    const struct {
        const char* name;
        std::function<void()> give;
        bool files = false;
    } commands[] = {
        {"Reply", press("tab_reply")},
        {"Reply all", press("tab_replyAll")},
        {"Forward", press("tab_forward")},
        {"Ctrl+R", key(&Keys::ReplySelectedMail)},
        {"Ctrl+Shift+R", key(&Keys::ReplyAllSelectedMail)},
        {"Ctrl+L", key(&Keys::ForwardSelectedMail)},
        {"Archive", press("tab_archive"), true},
        {"Spam", press("tab_spam"), true},
        {"Trash", press("tab_delete"), true},
    };
    for (const happening_t& happening : happenings)
        for (const auto& command : commands) {
            SCOPED_TRACE(std::string(command.name) + " after " + happening.name);
            EXPECT_SOON(list.Titles().size() > 4, true);
            const Texts rows = list.Titles();
            Open(rows[kOpen]);
            happening.happen(rows[kOther]);
            // The selection is checked before the command, so that a failure here points to the
            // happening and not to the command.
            EXPECT_SOON(list.Selected(), At(rows, happening.selected));
            command.give();
            // After a Ctrl+click, places 1 and 3 are selected while 3 stays in sight: Reply must
            // hit that one mail, Trash both.
            const Texts meant = At(rows, command.files ? happening.selected : std::vector{happening.read});
            EXPECT_THAT(TakeHits(meant.size()), UnorderedElementsAreArray(meant));
            if (command.files)
                EXPECT_SOON(std::ranges::count(list.Titles(), meant[0]), 0);
            CloseOtherWindows();
        }
}

TEST_F(Happenings, AMenuMeansWhatItWasOpenedOnWhateverWasClickedBefore) {
    Begin(32);
    for (const happening_t& happening : happenings | std::views::drop(1) | std::views::take(3))
        for (const char* item : kMenuItems) {
            const bool hasSeveral = happening.selected.size() > 1;
            // With two rows selected, just Mark as spam, Move to Trash and Delete Permanent are
            // tried.
            if (hasSeveral && (!IsFiling(item) || item == std::string("Move to Archive")))
                continue;
            SCOPED_TRACE(std::string(item) + " after " + happening.name);
            EXPECT_SOON(list.Titles().size() > 4, true);
            const Texts rows = list.Titles();
            Open(rows[kOpen]);
            happening.happen(rows[kOther]);
            // The double click has opened a window with the very title that "Open in a window" is
            // expected to bring. If it stayed, that check would pass without a new window.
            CloseOtherWindows();
            RightClick(list[rows[kOther]]);
            // If the clicked row belongs to a selection of several, the menu means them all.
            // Otherwise it means that row alone, even though another mail was opened before.
            ExpectHits(item, At(rows, hasSeveral ? happening.selected : std::vector{kOther}));
        }
}

// The server tells which ones were hit.
TEST_F(Happenings, AMenuMarksAndMovesWhatItWasOpenedOn) {
    CreateFolder("Projects");
    Begin(24);
    // Arrivals are left out, as they are unread and would otherwise turn up among the mails that
    // the menu has marked.
    const auto are = [this](const char* key) {
        Texts subjects;
        for (const std::string& subject : OnServer("INBOX", key))
            if (!subject.starts_with("New"))
                subjects.emplace_back(subject.begin(), subject.end());
        return subjects;
    };
    for (const happening_t& happening : happenings) {
        SCOPED_TRACE(happening.name);
        Texts rows = list.Titles();
        // Without the arrivals, the places mean numbered mails even when a new one heads the list.
        std::erase_if(rows, [](const auto& title) { return title.starts_with(L"New"); });
        Open(rows[kOpen]);
        happening.happen(rows[kOther]);
        CloseOtherWindows();
        const bool hasSeveral = happening.selected.size() > 1;
        Texts meant = At(rows, hasSeveral ? happening.selected : std::vector{kOther});
        // The lists are compared element by element, and the places give the order of the rows,
        // which needn't be that of the server's answer.
        std::ranges::sort(meant);
        const auto offers = [&](const char* item) {
            RightClick(list[rows[kOther]]);
            // If the item is missing, Escape closes the menu and the comma expression gives false,
            // so the next try opens a fresh one. If it is there, the menu stays open for Pick.
            return MenuHas(item) || (PressKey(ZQ::Types::KeyEscape), false);
        };
        // The server's word of the mark before may still be on its way here.
        const auto pick = [&](const char* item) {
            EXPECT_SOON(offers(item), true);
            Pick(item);
        };
        pick("Mark as unread");
        EXPECT_SOON(are("UNSEEN"), meant);
        pick("Mark as read");
        EXPECT_SOON(are("UNSEEN"), Texts());
        if (!hasSeveral) {
            pick("Star");
            EXPECT_SOON(are("FLAGGED"), meant);
            pick("Remove the star");
            EXPECT_SOON(are("FLAGGED"), Texts());
        }
        // Worked out before the move. Comparing the whole rest of the inbox afterwards shows that
        // nothing else has gone along.
        Texts left = are("ALL");
        std::erase_if(left, [&](const auto& subject) { return std::ranges::count(meant, subject); });
        // This item leads to a further choice, in which the folder is then picked.
        pick("Move to");
        Pick("Projects");
        EXPECT_SOON(are("ALL"), left);
        EXPECT_SOON(std::ranges::count(list.Titles(), rows[kOther]), 0);
    }
}

TEST_F(InSight, AWindowOfItsOwnMeansItsMailWhateverHappensInTheMainWindow) {
    Begin(30);
    const auto press = [](const char* button) {
        return [=](UI::CXmlForm&) { ZQ::Testing::Click(FindInWindows(button)); };
    };
    const auto key = [](void (Keys::*action)()) {
        // The action goes to the given window and not to the main form, as a key pressed in that
        // window would.
        return [=](UI::CXmlForm& window) { UI::CallFormAction(&window, action); };
    };
    const struct {
        const char* name;
        std::function<void(UI::CXmlForm&)> give;
        bool files = false;
    } commands[] = {
        {"Reply", press("tab_reply")},
        {"Forward", press("tab_forward")},
        {"Ctrl+Shift+R", key(&Keys::ReplyAllSelectedMail)},
        {"Trash", press("tab_delete"), true},
        {"Delete", key(&Keys::DeleteMailInForm), true},
        {"Shift+Delete",
         [](UI::CXmlForm& window) {
             AnswerMessageBox(kYes);
             UI::CallFormAction(&window, &Keys::ShiftDeleteMailInForm);
         },
         true},
    };
    const std::pair<const char*, std::function<void(const std::wstring&)>> happenings[] = {
        {"nothing", [](const auto&) {}},
        {"another is opened", [this](const auto& other) { Open(other); }},
        {"an arrival", [this](const auto&) { Receive(); }},
    };
    for (const auto& [name, happen] : happenings)
        for (const auto& command : commands) {
            SCOPED_TRACE(std::string(command.name) + " after " + name);
            EXPECT_SOON(list.Titles().size() > 4, true);
            const Texts rows = list.Titles();
            DoubleClick(list[rows[1]]);
            EXPECT_SOON(TitleInFront(), rows[1]);
            // Kept before anything happens, as InFront means whatever window was opened last. The
            // cast needs the owner of such a window to be a CXmlForm.
            auto& window = *static_cast<UI::CXmlForm*>(InFront()->GetOwner());
            happen(rows[3]);
            command.give(window);
            // The window holds row 1, while the main window may have row 3 open by now, so a
            // command that reached the wrong one would show up as the other subject.
            EXPECT_THAT(TakeHits(), ElementsAre(rows[1]));
            if (command.files)
                EXPECT_SOON(std::ranges::count(list.Titles(), rows[1]), 0);
            CloseOtherWindows();
        }
}

TEST_F(InSight, ADeleteMeantForAWindowThatAnotherProgramHasJustEmptiedHitsNothing) {
    // The Delete key itself is pressed in this test, instead of its action being called, so the
    // key mapping has to be set up.
    HotKeyNS::CHotKeyMapping::GetInstance()->Init();
    Begin(6);
    const Texts rows = list.Titles();
    // The main window shows row 2 and the other window row 1, so the hits tell which of them a key
    // has reached.
    Open(rows[2]);
    RightClick(list[rows[1]]);
    Pick("Open in a window");
    EXPECT_SOON(TitleInFront(), rows[1]);
    EXPECT_SOON(InFront()->IsForeground(), true);
    EXPECT_SOON(InFront()->FindControl("tab_reply")->IsEnabled(), true);
    Server().Admin({"move", "-u", user, "Trash", "mailbox", "INBOX", "subject",
                    std::string(rows[1].begin(), rows[1].end())});
    // Holds the time of the last try that still found the window. The window can't have closed
    // earlier, so the time measured from here is never too short.
    std::chrono::steady_clock::time_point lastSeen;
    ASSERT_TRUE(WaitFor([&] {
        const auto now = std::chrono::steady_clock::now();
        const bool isOpen = CDllApplication::GetWindows().size() > 1;
        lastSeen = isOpen ? now : lastSeen;
        return !isOpen;
    }));
    form->Show(); // as a window manager does
    EXPECT_SOON(form->IsForegroundWindow(), true);
    Control("email_list")->SetFocus();
    // The key is ignored only for a short while after the window has gone. If the test itself took
    // too long, the press would rightly count, so it is skipped and doesn't fail.
    if (std::chrono::steady_clock::now() - lastSeen > std::chrono::milliseconds(700))
        GTEST_SKIP() << "The machine is slower than a person.";
    // This press comes so soon that it was meant for the vanished window, and it must do nothing.
    // After the pause, the same key counts again and hits the mail open in the main window.
    PressKey(ZQ::Types::KeyDelete);
    Pause(1'100);
    EXPECT_THAT(hits, IsEmpty());
    PressKey(ZQ::Types::KeyDelete);
    EXPECT_THAT(TakeHits(), ElementsAre(rows[2]));
}

TEST_F(InSight, AMenuMeansTheRowThatItWasOpenedOn) {
    CreateFolder("Projects");
    Begin(20);
    const std::pair<const char*, std::function<void()>> happenings[] = {
        {"nothing", [] {}}, {"a reload", [this] { Reload(); }}, {"an arrival", [this] { Receive(); }}};
    for (const auto& [name, happen] : happenings)
        for (const char* item : kMenuItems) {
            SCOPED_TRACE(std::string(item) + " after " + name);
            EXPECT_SOON(list.Titles().size() > 4, true);
            const Texts rows = list.Titles();
            Open(rows[1]);
            RightClick(list[rows[3]]);
            // The menu is already open at this moment, so the rows under it may be rebuilt or
            // shifted before the item is picked.
            happen();
            ExpectHits(item, {rows[3]});
            UI::CallFormAction(form, &Keys::ReplySelectedMail); // what is read stays
            EXPECT_THAT(TakeHits(), ElementsAre(rows[1]));
        }
}

TEST_F(InSight, ADoubleClickOnAButtonFilesOneConversation) {
    Begin(12);
    for (const char* button : {"tab_archive", "tab_spam", "tab_delete"}) {
        const Texts rows = list.Titles();
        Open(rows[1]);
        // The first click files the mail and the next one takes its place, just where the second
        // click lands. That click must not file it too, and TakeHits waits long enough to notice.
        DoubleClick(Control(button));
        EXPECT_THAT(TakeHits(), ElementsAre(rows[1])) << button;
        EXPECT_SOON(std::ranges::count(list.Titles(), rows[1]), 0);
        EXPECT_EQ(list.Selected(), Texts{rows[2]});
        Click(button); // and a later click means what has come into sight
        EXPECT_THAT(TakeHits(), ElementsAre(rows[2])) << button;
        EXPECT_SOON(std::ranges::count(list.Titles(), rows[2]), 0);
    }
}

TEST_F(InSight, DeleteMeansTheSelectedRowAlsoWhileFormerOnesAreOpened) {
    Begin(6);
    const Texts rows = list.Titles();
    Open(rows[0]);
    list.table.SelectNext(); // as when the keys have waited for a busy program
    // Queued between two steps of the selection: it goes from row 0 to row 1 and on to row 2
    // before the loop gets to the command. Delete must then go by the selection, although no mail
    // of rows 1 and 2 has been opened yet.
    UILoop::Post([this] { UI::CallFormAction(form, &Keys::DeleteMailInForm); });
    list.table.SelectNext();
    EXPECT_EQ(list.Selected(), Texts{rows[2]});
    EXPECT_THAT(TakeHits(), ElementsAre(rows[2]));
}

TEST_F(InSight, WhatIsSelectedInAListOutOfSightStays) {
    Begin(6);
    const Texts rows = list.Titles();
    Open(rows[0]);
    ZQ::Testing::Click(list[rows[2]], Button::Left, Ctrl);
    EXPECT_SOON(list.Selected(), Texts{rows[0], rows[2]});
    Click("cbx_dialoga_group");
    // Neither place shows the inbox, so the button must be off and do nothing, although two rows
    // are still selected there.
    for (const char* elsewhere : {"btn_contact_list", "draft"}) {
        SCOPED_TRACE(elsewhere);
        Click(elsewhere);
        EXPECT_SOON(Control("tab_delete")->IsEnabled(), false);
        Click("tab_delete");
        EXPECT_THAT(TakeHits(0), IsEmpty());
    }
    Click("email_tab");
    // Back in the inbox, the selection is as it was, and the button means both rows again.
    EXPECT_SOON(list.Selected(), Texts{rows[0], rows[2]});
    Click("tab_delete");
    EXPECT_THAT(TakeHits(2), UnorderedElementsAreArray({rows[0], rows[2]}));
}

TEST_F(InSight, AnotherMailThatGoesOpensNothing) {
    Begin(6);
    const Texts rows = list.Titles();
    Open(rows[0]);
    int opened = 0;
    // Added after row 0 was opened, so that this opening isn't counted.
    const auto clicked = G::GlobalNotificationManager()->onEMailGroupClicked.Add([&](int) { ++opened; });
    RightClick(list[rows[2]]);
    Pick("Move to Trash");
    EXPECT_SOON(std::ranges::count(list.Titles(), rows[2]), 0);
    // Nothing is supposed to happen, so a wrong opening is given time to show.
    Pause(300);
    EXPECT_EQ(opened, 0);
    EXPECT_EQ(list.Selected(), Texts{rows[0]});

    UI::CMainUISwitchMonitor::Show(UI::view_outbox);
    UI::CMainUISwitchMonitor::Show(UI::view_mail); // where nothing is open any more
    // Now the row that was read before goes. As nothing is open, no other mail may be opened in
    // its place.
    RightClick(list[rows[0]]);
    Pick("Move to Trash");
    EXPECT_SOON(std::ranges::count(list.Titles(), rows[0]), 0);
    Pause(300);
    EXPECT_EQ(opened, 0);
}

TEST_F(InSight, SeveralSelectedRowsMeanNoAnswerThatHasComeSince) {
    Begin(6);
    // One way to archive for each round: the toolbar, then the menu of a selected row.
    const std::function<void(ZQ::UI::IUIObject*)> archive[] = {
        [this](auto*) { Click("tab_archive"); },
        [](auto* row) {
            RightClick(row);
            Pick("Move to Archive");
        },
    };
    for (int i = 0; i < 2; ++i) {
        // Subjects serve as ids, so the number keeps the rounds apart: Plan0, Offer0 and Answer0,
        // then Plan1, Offer1 and Answer1.
        const std::string number = std::to_string(i);
        const std::wstring plan = Receive("Plan" + number, "<a" + number + "@x>"),
                           offer = Receive("Offer" + number, "<b" + number + "@x>");
        Open(offer);
        ZQ::Testing::Click(list[plan], Button::Left, Ctrl);
        EXPECT_SOON(list.Selected(), Texts{offer, plan});
        // More than a second goes by, so the answer is later than the selection even where time is
        // counted in whole seconds.
        Pause(1'100);
        const std::wstring answer = Receive("Answer" + number, "<Plan" + number + "@x>");
        // The answer joins the conversation of Plan, whose row takes the new title and stays
        // selected.
        EXPECT_SOON(list.Selected(), Texts{answer, offer});
        archive[i](list[offer]);
        EXPECT_SOON(std::ranges::count(OnServer("Archive"), "Plan" + number), 1);
        EXPECT_SOON(std::ranges::count(OnServer("Archive"), "Offer" + number), 1);
        // The answer came after the rows were selected, so it must stay behind unread although its
        // conversation was filed.
        EXPECT_EQ(std::ranges::count(OnServer("INBOX", "UNSEEN"), "Answer" + number), 1);
    }
}

// The row goes, as both are one conversation now.
TEST_F(InSight, AMailStaysOpenWhenALaterOneJoinsItsConversationWithAnother) {
    Begin(6);
    // Plan refers to Order, and Order will refer to Offer. Until Order arrives, the two are
    // separate rows; then all three mails are one conversation, and the count on its row becomes
    // 3.
    Receive("Plan", "<Order@x>"); // a machine's answer to what is filed later
    const std::wstring open = Receive("Offer", "<also-missing@x>");
    DoubleClick(list[open]);
    EXPECT_SOON(TitleInFront(), open);
    EXPECT_SOON(list.Selected(), Texts{open});
    const std::wstring joined = Receive("Order", "<Offer@x>", "Sent");
    EXPECT_SOON(list.TextsOf("budge").front(), L"3");
    EXPECT_SOON(list.Selected(), Texts{joined});
    Pause(300);
    // The row named Offer is gone by now, but the window must go on showing that mail.
    EXPECT_EQ(TitleInFront(), open);
    CloseOtherWindows();
    Click("tab_archive");
    EXPECT_SOON(std::ranges::count(OnServer("Archive"), "Offer"), 1);
    EXPECT_SOON(std::ranges::count(OnServer("INBOX"), "Offer"), 0);
}

TEST_F(InSight, DeleteMeansTheMarkedRowOnlyWhileNoMailIsOpen) {
    Begin(12);
    const Texts rows = list.Titles();
    const auto press = [this] { UI::CallFormAction(form, &Keys::DeleteMailInForm); };
    RightClick(list[rows[0]]);
    Pick("Move to Trash");
    EXPECT_THAT(TakeHits(), ElementsAre(rows[0]));
    // The next row is marked without its mail being opened, so here Delete may go by the mark.
    EXPECT_SOON(list.Selected(), Texts{rows[1]});
    press();
    EXPECT_THAT(TakeHits(), ElementsAre(rows[1]));
    EXPECT_SOON(OnServer("Trash").size(), 2u);

    Open(rows[3]);
    press();
    press(); // the next one is marked, but hasn't come into sight
    EXPECT_THAT(TakeHits(), ElementsAre(rows[3]));

    Click("delete");
    // Rows 0, 1 and 3 are in the trash. Had the second of the two quick presses counted, there
    // would be four.
    EXPECT_SOON(list.Titles().size(), 3u);
    // A right click marks the row without opening its mail, so Delete has to take the marked one.
    RightClick(list[rows[0]]);
    PressKey(ZQ::Types::KeyEscape);
    // In the trash, the same action deletes for good and asks first. One of the three mails then
    // goes, which leaves two on the server.
    AnswerMessageBox(kYes);
    press();
    EXPECT_THAT(TakeHits(), ElementsAre(rows[0]));
    EXPECT_SOON(OnServer("Trash").size(), 2u);
}

} // namespace
