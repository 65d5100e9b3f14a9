/*
 * Drives the folder column of the main window against a test mail server and compares what the
 * window shows with what the server holds. Tests usually put folders and mail on the server, sign
 * in, then use clicks, menus or keys, and wait for results, since the server answers later. The
 * fixture swaps the global error callback for a recorder, so that a test can tell a message box,
 * which takes the keyboard, from a notice that leaves it alone.
 */
#include "tests/Postwerk/main/MainWindow.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/sync/EMailAllNewEMail.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/AppActions.h"
#include "tests/mailwire/servers/Line.h"
#include "tests/viewkit/Helpers.h"

using namespace Varnu;
using namespace ZQ::Testing;
using Names = std::vector<std::string>;

namespace {

class Folders : public MainWindow {
protected:
    // The callback table is global and the recorder in it points to this fixture, so the former
    // callback must be back before the fixture is gone.
    ~Folders() override { CAppActions::Table().showError = m_showError; }

    void SignInAndUnfold() {
        SignIn();
        Click("btn_email_folder");
    }
    // Into the window that the menu has opened.
    static void Enter(const std::wstring& name, std::size_t lettersBefore = 0) {
        // Keys go to whatever has the focus, so the new window has to be ready before the first
        // one is pressed.
        Settle();
        // A rename starts with the old name in the field. To replace "Other" by "Taken", the
        // caller passes 5, and five backspaces clear the field before the new name is typed.
        for (std::size_t i = 0; i < lettersBefore; ++i)
            PressKey(ZQ::Types::KeyBackspace);
        Type(name);
        PressKey(ZQ::Types::KeyReturn);
    }
    // At once, not when the server has answered: the person may be typing something else by then.
    static void PickAndConfirm(const char* item, const char* question) {
        // The answer is prepared first because the question comes up during Pick; its text is then
        // compared without any waiting.
        AnswerMessageBox(kYes);
        Pick(item);
        EXPECT_EQ(TakeMessages(), Texts{Said(question)});
    }
    static void ExpectMessage(const char* textId) {
        Texts messages;
        // The condition keeps what it has taken, so the text is still at hand when the wait is
        // over.
        EXPECT_TRUE(WaitFor([&] { return !(messages = TakeMessages()).empty(); }));
        // Exactly one message must have come. Only its beginning is compared, which leaves room
        // for details after the fixed text.
        EXPECT_THAT(messages, testing::ElementsAre(testing::StartsWith(Said(textId))));
    }
    // By a window that takes no keys, as a message box would from whoever types elsewhere by then.
    void ExpectToldAside(const char* textId) {
        EXPECT_SOON(told.starts_with(Said(textId)), true);
        // Checked once the notice has arrived, so an empty list means that the same failure has
        // raised no message box besides.
        EXPECT_EQ(TakeMessages(), Texts());
    }

    std::wstring told;

private:
    // Installs the recorder while this member is initialised and keeps the former callback for the
    // destructor. It has to stay below told, which must exist before the recorder can write to it.
    const boost::function<void(const std::wstring&)> m_showError =
        std::exchange(CAppActions::Table().showError, [this](const std::wstring& text) { told = text; });
};

TEST_F(Folders, AreListedByNameAndShowTheirMail) {
    // Created in exactly the reverse of the expected order. Sorting by character codes would give
    // Z, a, b, Ä, so the expected a, Ä, b, Z needs a comparison that knows letters.
    for (const char* name : {"Z", "b", "Ä", "a"})
        CreateFolder(name);
    Put({.subject = "In a", .folder = "a"});
    Put({.subject = "In the inbox"});
    SignInAndUnfold();
    EXPECT_SOON(folders.Titles(), {L"a", L"Ä", L"b", L"Z"});

    ZQ::Testing::Click(folders[L"a"]);
    EXPECT_SOON(list.Titles(), {L"In a"});
    EXPECT_SOON(Shown("caption_lab"), L"a");
    EXPECT_FALSE(Control("email_tab")->IsSelected());
    // The badges come in the order of the rows. Only the folder a has unread mail; the others show
    // an empty text, not a zero.
    EXPECT_SOON(folders.TextsOf("folder_badge"), {L"[1]", L"", L"", L""});
    EXPECT_SOON(Shown("folder_badge"), L"[1]");

    RightClick(folders[L"a"]);
    Pick("Mark all as read");
    EXPECT_SOON(OnServer("a", "UNSEEN"), {});
    EXPECT_SOON(Shown("folder_badge"), L"");

    // The click on the folder has left the focus in the folder list. From there, and from the
    // mail's text, a click on the inbox must bring it to the list of mails.
    EXPECT_TRUE(Control("folder_listbox")->HasFocus());
    for (const char* left : {"folder_listbox", "email_content"}) {
        // The focus is asked for anew at each try, in case the control can't take it yet.
        ASSERT_TRUE(WaitFor([&] {
            Control(left)->SetFocus();
            return Control(left)->HasFocus();
        })) << left;
        Click("email_tab");
        EXPECT_TRUE(Control("email_list")->HasFocus()) << left;
    }
    EXPECT_SOON(list.Titles(), {L"In the inbox"});
    // The inbox is an entry outside the folder list, so no row may stay selected there.
    EXPECT_SOON(folders.Selected(), Texts{});
}

// Folders within one folder begin alike: only the ends of their names tell them apart.
TEST_F(Folders, TheirColumnIsDraggedWiderForLongNames) {
    SignIn();
    const ZQ::Types::ZQRect column = Control("left_bar_panel")->GetRect();
    const int border = column.x + column.width;
    // The column is grabbed at its right edge: one that starts at 0 and is 200 wide is taken at
    // 200, dropped at 300 and should then be 300 wide.
    Drag(form->GetNativeWindow(), {border, 300}, {border + 100, 300});
    EXPECT_EQ(Control("left_bar_panel")->GetRect().width, column.width + 100);
}

TEST_F(Folders, AClickOnTheOneThatIsShownLeadsToItsNewestMail) {
    CreateFolder("a");
    // Each mail is a second older than the one before, so Mail 0 heads the list, and scrolling to
    // row 9 puts Mail 9 on top.
    for (const char* folder : {"INBOX", "a"})
        for (int i = 0; i < 20; ++i)
            Put({.subject = "Mail " + std::to_string(i), .time = 1'700'000'000 - i, .folder = folder});
    SignInAndUnfold();
    // The first round uses the inbox entry, the second a folder of the person's own, as they are
    // different controls.
    for (const bool isOwn : {false, true}) {
        const auto click = [&] { isOwn ? ZQ::Testing::Click(folders[L"a"]) : Click("email_tab"); };
        click();
        EXPECT_SOON(list.Titles().size() > 5, true);
        list.table.ScrollTo({0, 9});
        EXPECT_EQ(list.Titles().front(), L"Mail 9");
        // This click meets an entry that is already shown. The list has to be back at its top when
        // the click returns, as nothing is awaited afterwards.
        click();
        EXPECT_EQ(list.Titles().front(), L"Mail 0");
    }
}

TEST_F(Folders, ThePersonComesBackToWhereTheyWereReading) {
    CreateFolder("a");
    for (int i = 0; i < 20; ++i)
        Put({.subject = "Mail " + std::to_string(i), .time = 1'700'000'000 - i, .folder = "a"});
    SignInAndUnfold();
    ZQ::Testing::Click(folders[L"a"]);
    EXPECT_SOON(list.Titles().size() > 5, true);
    list.table.ScrollTo({0, 9});
    ZQ::Testing::Click(list[L"Mail 10"]);
    EXPECT_SOON(Control("tab_reply")->IsEnabled(), true);
    // Each round leaves for another page and returns by a click on the same folder. Such a click
    // leads to the newest mail while the folder is in sight; coming from elsewhere, it must keep
    // the scroll position and the selection.
    for (const int page : {UI::view_calendar, UI::view_addrbook, UI::view_contact_list}) {
        UI::CMainUISwitchMonitor::Show(page);
        ZQ::Testing::Click(folders[L"a"]);
        EXPECT_EQ(list.Titles().front(), L"Mail 9") << page;
        EXPECT_EQ(list.Selected(), Texts{L"Mail 10"}) << page;
        EXPECT_SOON(Control("tab_reply")->IsEnabled(), true);
    }
}

TEST_F(Folders, AreCreatedRenamedAndDeleted) {
    SignIn();
    RightClick(Control("btn_email_folder"));
    Pick("New folder");
    // Quotes and a backslash need escaping in a quoted IMAP string, and an umlaut needs encoding,
    // so this name shows whether the program and the server agree on both.
    Enter(L"Bücher \"alt\" \\");
    EXPECT_SOON(folders.Titles(), {L"Bücher \"alt\" \\"});
    EXPECT_SOON(FoldersOnServer(), Names{"Bücher \"alt\" \\"});

    ZQ::Testing::Click(folders[L"Bücher \"alt\" \\"]);
    RightClick(folders[L"Bücher \"alt\" \\"]);
    Pick("Rename folder");
    // The old name has 14 characters, counting its quotes, spaces and the backslash. The spaces
    // around the new one must be gone in the list and on the server.
    Enter(L" Books ", 14);
    EXPECT_SOON(folders.Titles(), {L"Books"});
    EXPECT_SOON(FoldersOnServer(), Names{"Books"});
    EXPECT_SOON(Shown("caption_lab"), L"Books");

    RightClick(folders[L"Books"]);
    PickAndConfirm("Delete folder", "Do you want to delete this folder?");
    EXPECT_SOON(folders.Titles(), {});
    EXPECT_SOON(FoldersOnServer(), Names{});
    // The deleted folder was the one in sight, so the window has to fall back to the inbox.
    EXPECT_SOON(Shown("caption_lab"), Said("Inbox_menu"));
}

// The server goes on listing it.
TEST_F(Folders, OneThatIsDeletedAboveOthersStaysAwayUntilItIsMadeAnew) {
    for (const char* name : {"Year", "Year/May"})
        CreateFolder(name);
    SignInAndUnfold();
    ZQ::Testing::Click(folders[L"Year"]);
    RightClick(folders[L"Year"]);
    PickAndConfirm("Delete folder", "Do you want to delete this folder?");
    EXPECT_SOON(folders.Titles(), {L"Year/May"});
    CreateFolder("Next");
    // The comma expression asks for new mail at each try and then reads the rows. Next proves that
    // a fresh listing has come in, and Year must not have returned with it.
    EXPECT_SOON((PluginNS::CEMailAllNewEMail::GetAllNewEMails(), folders.Titles()), {L"Next", L"Year/May"});

    RightClick(Control("btn_email_folder"));
    Pick("New folder");
    // Creating the folder by its old name must bring it back into view, beside the child that
    // stayed all along.
    Enter(L"Year");
    EXPECT_SOON(folders.Titles(), {L"Next", L"Year", L"Year/May"});
}

TEST_F(Folders, TheAnswerToANewNameLeavesTheKeyboardWhereItIs) {
    // The program connects through this line instead of straight to the server, so that answers
    // can be held up.
    Line slow(Server().GetTlsPort());
    SignIn(slow.GetPort());
    Click("btn_email_folder");
    // Set after signing in, so that the sign-in itself isn't slowed.
    slow.Delay(std::chrono::milliseconds(500));
    RightClick(Control("btn_email_folder"));
    Pick("New folder");
    Enter(L"New");
    form->SetForegroundWindow(); // the person goes on while the server is asked
    // The listener is added after the main window has come to the front and removed before its
    // notes are read. It covers the time in which the answer comes and the name window closes; a
    // "deactivated" in it would mean that the keyboard was taken away.
    const CMiniComPointerT<Diary> heard(new Diary);
    form->GetNativeWindow()->AddListener(heard.Get());
    EXPECT_SOON(folders.Titles(), {L"New"});
    EXPECT_SOON(FindInWindows("folder_name") == nullptr, true);
    form->GetNativeWindow()->RemoveListener(heard.Get());
    EXPECT_THAT(heard->events, testing::Not(testing::Contains("deactivated")));
    // The line is a local of this test and the account a member of the fixture, so without this
    // the account would outlive the line that it is connected through.
    account.reset();
}

TEST_F(Folders, ARefusedNameCanBeCorrected) {
    CreateFolder("Taken");
    SignInAndUnfold();
    RightClick(Control("email_tab"));
    // The inbox entry offers new folders in its menu, but not its own deletion.
    EXPECT_FALSE(MenuHas("Delete folder"));
    Pick("New folder");
    AnswerMessageBox(0);
    Enter(L"Taken");
    ExpectMessage("Create Folder Failed.");
    // The name window stays open with the refused text in it, so typing 2 without any backspace
    // makes Taken2.
    Enter(L"2");
    EXPECT_SOON(FoldersOnServer(), {"Taken", "Taken2"});
    EXPECT_SOON(folders.Titles().size(), 2u);
}

TEST_F(Folders, ARefusalTakesNoKeysFromAnotherWindow) {
    CreateFolder("Taken");
    CreateFolder("Other");
    SignInAndUnfold();
    RightClick(Control("btn_email_folder"));
    Pick("New folder");
    Settle();
    Type(L"Taken");
    // The change of window is queued before the key is pressed, so that the refusal finds the
    // person elsewhere.
    UILoop::Post([this] { form->SetForegroundWindow(); }); // before any answer can come
    PressKey(ZQ::Types::KeyReturn);
    ExpectToldAside("Create Folder Failed.");
    // A refused name leaves its window open for a correction, so the test has to close it before
    // going on with the menus of the list.
    FindInWindows("folder_name")->GetWindow()->Close(0);

    RightClick(folders[L"Other"]);
    Pick("Rename folder");
    Enter(L"Taken", 5);
    ExpectToldAside("Rename Folder Failed");

    // Deleted on the server behind the program's back, while the row is still there to be
    // right-clicked. The deletion that follows must therefore fail.
    Server().Admin({"mailbox", "delete", "-u", user, "Other"});
    RightClick(folders[L"Other"]);
    PickAndConfirm("Delete folder", "Do you want to delete this folder?");
    // The whole text is compared here, with the folder's name put in the place of %1%.
    EXPECT_SOON(told, AnyFormatString(Said("Delete Folder Failed:%1%").c_str(), L"Other"));
}

// It is too large to be fetched unasked.
TEST_F(Folders, OneThatWasNeverOpenedIsMarkedAsRead) {
    CreateFolder("Shops");
    Server().Fill(user + "/.Shops", 501,
                  [](int i) { return "Subject: " + std::to_string(i) + "\n\nText\n"; });
    SignInAndUnfold();
    // The folder isn't opened at any point, so the command has to reach mails that the program has
    // not listed.
    RightClick(folders[L"Shops"]);
    Pick("Mark all as read");
    EXPECT_SOON(OnServer("Shops", "UNSEEN"), {});
}

TEST_F(Folders, OneThatIsDeletedElsewhereGivesWayToTheInbox) {
    CreateFolder("Other");
    Put({.subject = "A", .folder = "Other"});
    Put({.subject = "B"});
    SignInAndUnfold();
    ZQ::Testing::Click(folders[L"Other"]);
    EXPECT_SOON(list.Titles(), {L"A"});
    // Not while the person is in the calendar, but then.
    UI::CMainUISwitchMonitor::Show(UI::view_outbox);
    Server().Admin({"mailbox", "delete", "-u", user, "Other"});
    PluginNS::CEMailAllNewEMail::GetAllNewEMails();
    // The row has to go even while another page is in sight.
    EXPECT_SOON(folders.Titles().size(), 0u);
    UI::CMainUISwitchMonitor::Show(UI::view_mail);
    // Changes the listing once more after the return to the mail page. By then the inbox with B
    // must have taken the place of the deleted folder with A.
    CreateFolder("Next");
    PluginNS::CEMailAllNewEMail::GetAllNewEMails();
    EXPECT_SOON(list.Titles(), {L"B"});
}

TEST_F(Folders, OneWithMailThatWasNeverFetchedIsNotDeleted) {
    CreateFolder("Full");
    Put({.folder = "Full"});
    SignInAndUnfold();
    // The folder has not been clicked before, so its mail isn't in any list yet. The refusal has
    // to rest on what the server knows.
    RightClick(folders[L"Full"]);
    PickAndConfirm("Delete folder", "Do you want to delete this folder?");
    ExpectToldAside("Still have email in folder on the server, can not delete.");
    EXPECT_SOON(OnServer("Full").size(), 1u);
}

TEST_F(Folders, TrashAndSpamAreEmptied) {
    Put({.subject = "Stays"});
    for (const char* folder : {"Trash", "Junk"})
        for (const char* subject : {"A", "B"})
            Put({.subject = subject, .folder = folder});
    SignIn();
    // Ties each entry to its menu item and to its folder on the server: delete goes with Trash,
    // and junk with Junk.
    for (const auto& [entry, item, folder] :
         {std::tuple{"delete", "Empty the trash", "Trash"}, {"junk", "Empty the spam folder", "Junk"}}) {
        Click(entry);
        EXPECT_SOON(list.Titles().size(), 2u);
        // Opens one of the two mails, so that emptying the folder also has to clear the mail in
        // sight and switch off the reply button.
        ZQ::Testing::Click(list[L"A"]);
        EXPECT_SOON(Control("tab_reply")->IsEnabled(), true);
        RightClick(Control(entry));
        AnswerMessageBox(kYes);
        Pick(item);
        EXPECT_SOON(OnServer(folder), {});
        EXPECT_SOON(list.Titles(), {});
        EXPECT_SOON(Control("tab_reply")->IsEnabled(), false); // the deleted mail is no longer shown
    }
    EXPECT_SOON(OnServer("INBOX"), Names{"Stays"});
}

TEST_F(Folders, TheTrashIsEmptiedAlsoOfWhatWasNotShownThere) {
    Put({.subject = "Old", .folder = "Trash"});
    Put({.subject = "New"});
    SignIn();
    RightClick(list[L"New"]);
    Pick("Move to Trash");
    // The move has to reach the server first. The trash list was never opened, so New is a mail
    // that it has not shown.
    EXPECT_SOON(OnServer("Trash").size(), 2u);
    RightClick(Control("delete"));
    PickAndConfirm("Empty the trash", "Do you want to delete those emails?");
    EXPECT_SOON(OnServer("Trash"), {});
}

// Nobody could take it back.
TEST_F(Folders, ATrashThatIsEmptiedWithoutALineKeepsWhatThePhoneThrowsAwayMeanwhile) {
    Put({.subject = "Old", .folder = "Trash"});
    Line line(Server().GetTlsPort());
    SignIn(line.GetPort());
    Click("delete");
    EXPECT_SOON(list.Titles(), {L"Old"});
    line.Cut();
    // The command is given once the program knows that the line is down, so that it is dealt with
    // as one given offline.
    EXPECT_TRUE(WaitFor([&] { return (*account)->NetworkSolution()->GetLine().IsDown(); }));
    RightClick(Control("delete"));
    PickAndConfirm("Empty the trash", "Do you want to delete those emails?");
    EXPECT_SOON(list.Titles(), {});
    // Goes straight to the server while the program is cut off. The emptying was asked for when
    // only Old was there, so it must spare this mail when it is carried out after the repair.
    Put({.subject = "Since", .folder = "Trash"});
    line.Repair();
    EXPECT_SOON(list.Titles(), {L"Since"});
    EXPECT_SOON(OnServer("Trash"), Names{"Since"});
    // A deletion could still come late, so the server is asked again after a second.
    Pause(1000);
    EXPECT_EQ(OnServer("Trash"), Names{"Since"});
}

TEST_F(Folders, ATrashThatWasEmptiedElsewhereIsShownEmpty) {
    Put({.subject = "Old", .folder = "Trash"});
    SignIn();
    Click("delete");
    EXPECT_SOON(list.Titles(), {L"Old"});
    // Nothing is left on the server to delete, yet the command has to end with an empty list as
    // well.
    Server().Admin({"expunge", "-u", user, "mailbox", "Trash", "all"});
    RightClick(Control("delete"));
    PickAndConfirm("Empty the trash", "Do you want to delete those emails?");
    EXPECT_SOON(list.Titles(), {});
}

TEST_F(Folders, KeysReachThemAndTheirMenus) {
    Put({.subject = "Spam", .folder = "Junk"});
    SignIn();
    EXPECT_TRUE(Control("email_list")->HasFocus());
    Control("btn_email_folder")->SetFocus();
    // Shift+Tab leads from the button into the entries, and the arrow key goes on from there. The
    // limit of ten ends the loop if junk is never reached, and the check of the list then fails.
    PressKey(ZQ::Types::KeyTab, Shift);
    for (int i = 0; i < 10 && !Control("junk")->HasFocus(); ++i)
        PressKey(ZQ::Types::KeyDown);
    // Neither a click nor the return key was used: reaching the entry with the arrow key has to
    // open it.
    EXPECT_SOON(list.Titles(), {L"Spam"});
    PressKey(KeyMenu);
    Pick("Mark all as read");
    EXPECT_SOON(OnServer("Junk", "SEEN"), {"Spam"});
}

TEST_F(Folders, TheStarredListNamesALargeOneThatIsNotKnownYet) {
    // A folder of this size isn't fetched unasked, so the starred list can't be complete and has
    // to name the folder that it lacks.
    Server().Fill(user + "/.Archive", 501,
                  [](int i) { return "Subject: " + std::to_string(i) + "\n\nText\n"; });
    SignIn();
    Click("star");
    EXPECT_SOON(Shown("list_action_msg_text"),
                AnyFormatString(Said("starred_lacks_folder").c_str(), Said("Archive_menu")));
}

TEST_F(Folders, StarredAndUnreadListsShowTheirOwn) {
    Put({.subject = "Starred", .read = true, .starred = true});
    Put({.subject = "Unread"});
    SignIn();
    EXPECT_SOON(list.Titles().size(), 2u);
    Click("star");
    EXPECT_SOON(list.Titles(), {L"Starred"});
    // The badge counts unread mail, so it shows one of the two, and a click on it opens the list
    // of just those.
    EXPECT_SOON(Shown("email_badge"), L"1");
    Click("email_badge");
    EXPECT_SOON(list.Titles(), {L"Unread"});
    EXPECT_SOON(Shown("caption_lab"), Said("Inbox unread"));

    Click("email_tab");
    EXPECT_SOON(list.Titles().size(), 2u);
    // The same way by keyboard: Tab goes from the inbox entry to its badge, and the space bar acts
    // as the click.
    Control("email_tab")->SetFocus();
    ZQ::Testing::PressKey(ZQ::Types::KeyTab);
    ASSERT_TRUE(Control("email_badge")->HasFocus());
    ZQ::Testing::PressKey(' ');
    EXPECT_SOON(list.Titles(), {L"Unread"});
}

TEST_F(Folders, TheStarredListFollowsTheStarsOfThePhone) {
    const auto mark = [this](const char* change, const char* subject) {
        Server().Admin({"flags", change, "-u", user, "\\Flagged", "mailbox", "INBOX", "subject", subject});
    };
    // The times count back from now, which fixes the order with the newest first: Offer, Map,
    // Tickets.
    const std::time_t now = std::time(nullptr);
    Put({.subject = "Tickets", .time = now - 3, .read = true, .starred = true});
    Put({.subject = "Map", .time = now - 2, .read = true});
    Put({.subject = "Offer", .time = now - 1, .read = true, .starred = true});
    SignIn();
    EXPECT_SOON(list.Titles().size(), 3u);
    Click("star");
    EXPECT_SOON(list.Titles(), {L"Offer", L"Tickets"});

    mark("remove", "Tickets");
    // A mail that loses its star keeps its row while the list is open; just the star goes out. Map
    // then has to come in between the two others, by its time.
    EXPECT_SOON(list[L"Tickets"]->FindChild("email_star")->IsSelected(), false);
    mark("add", "Map");
    EXPECT_SOON(list.Titles(), {L"Offer", L"Map", L"Tickets"});
    Put({.subject = "Hotel", .time = now, .read = true, .starred = true});
    EXPECT_SOON(list.Titles(), {L"Hotel", L"Offer", L"Map", L"Tickets"});
}

TEST_F(Folders, TheUnreadListFilesOnlyWhatLiesInTheInbox) {
    CreateFolder("Projects");
    // Each subject makes one conversation across two folders: a read mail in Projects and an
    // unread answer in the inbox, tied to it by the id. The unread list thus shows three rows that
    // also have a part elsewhere.
    for (const std::string subject : {"Offer", "Plan", "Tour"}) {
        Put({.subject = subject, .id = subject + "@x", .folder = "Projects", .read = true});
        Put({.from = "ben@example.org", .subject = "Re: " + subject, .answers = subject + "@x"});
    }
    SignInAndUnfold();
    ZQ::Testing::Click(folders[L"Projects"]);
    EXPECT_SOON(list.Titles().size(), 3u);
    EXPECT_SOON(Shown("email_badge"), L"3");
    Click("email_badge");
    EXPECT_SOON(Shown("caption_lab"), Said("Inbox unread"));
    EXPECT_SOON(list.Titles().size(), 3u);

    // Three ways to file a row are tried in turn: the context menu, the row's own menu button and
    // the toolbar.
    RightClick(list[list.Titles()[1]]);
    Pick("Move to Trash");
    EXPECT_SOON(list.Titles().size(), 2u);
    ZQ::UI::IUIObject* const row = list[list.Titles()[1]];
    const auto place = row->GetRect();
    MoveMouseTo(form->GetNativeWindow(), place.x + place.width / 2, place.y + place.height / 2);
    ZQ::Testing::Click(row->FindChild("menu_all"));
    Pick("Move to Trash");
    EXPECT_SOON(list.Titles().size(), 1u);
    ZQ::Testing::Click(list[list.Titles()[0]]);
    EXPECT_SOON(Control("tab_delete")->IsEnabled(), true);
    Click("tab_delete");
    EXPECT_SOON(OnServer("Trash"), {"Re: Offer", "Re: Plan", "Re: Tour"});
    // The older half of each conversation must not have gone along to the trash.
    EXPECT_EQ(OnServer("Projects"), (Names{"Offer", "Plan", "Tour"}));
}

TEST_F(Folders, EachAccountHasItsOwnEntriesAndCounts) {
    for (const char* folder : {"INBOX", "INBOX", "Junk"})
        Put({.folder = folder});
    SignIn();
    Click("junk");
    EXPECT_SOON(Shown("junk_badge"), L"[1]");
    EXPECT_SOON(Shown("email_badge"), L"2");

    const Dovecot plain; // without archive, spam and trash
    Letter{.subject = "For the other"}.PutInto(plain, "other@example.org");
    // Takes the focus out of the list of mails, so that the check below proves that the change of
    // account brings it back.
    Control("btn_theme")->SetFocus();
    const ServerAccount other(plain, "other@example.org");
    EXPECT_SOON(list.Titles(), {L"For the other"});
    EXPECT_TRUE(Control("email_list")->HasFocus());
    EXPECT_SOON(Shown("email_badge"), L"1");
    EXPECT_SOON(Shown("junk_badge"), L"");
    EXPECT_TRUE(Control("email_tab")->IsSelected());
    EXPECT_SOON(Control("sent")->GetParent()->GetVisible(), 1);
    // This server lacks the folders for these entries, so they are hidden, and the archive button
    // with them.
    for (ZQ::UI::IUIObject* missing :
         {Control("junk")->GetParent(), Control("allmail")->GetParent(), Control("tab_archive")})
        EXPECT_EQ(missing->GetVisible(), 0);
    // This entry can be opened although the account has no trash folder. The pause gives a wrong
    // list time to appear.
    Click("delete");
    Pause(300);
    EXPECT_EQ(list.Titles(), Texts{});

    // Arrives for the first account while the other one is in front, so its count must have gone
    // from 2 to 3 when it comes back.
    Server().Save(user, "INBOX", "From: ben@example.org\nSubject: Meanwhile\n\nText\n");
    G::ContextManager()->SetCurrentContext(account->GetContext());
    EXPECT_SOON(Shown("email_badge"), L"3");
    EXPECT_SOON(list.Titles().size(), 3u);
    EXPECT_SOON(Control("junk")->GetParent()->GetVisible(), 1);
}

} // namespace
