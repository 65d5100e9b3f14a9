/*
 * Drives the conversation list of the main window end to end: mail is put on a test server, an
 * account signs in, and the rows, their texts and the server's flags are compared with what a
 * person should see. The fixture counts how many conversations have been opened, so a test can
 * also show that a click or a key opened nothing. Mail put before the sign-in is there from the
 * start, while mail put later has to arrive as new. EXPECT_SOON stands where the result comes from
 * background work, EXPECT_EQ and EXPECT_TRUE where it must hold at once. Some tests put a proxy
 * between program and server to cut, alter or hold back the traffic.
 */
#include "tests/Postwerk/main/MainWindow.h"

#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/model/RecordIds.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/notify/TipMessagePanel.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/mailwire/servers/Proxy.h"
#include "tests/sample/SampleMail.h"

#include <boost/algorithm/string/replace.hpp>
#include <fstream>

using namespace Varnu;
using namespace ZQ::Testing;
using Subjects = std::vector<std::string>;

namespace {

class List : public MainWindow {
protected:
    // Moves the list as a side effect, so a test that cares about the position has to scroll back
    // afterwards. A row past the end yields no cell and thus false, which lets tests find the
    // length of the list: with 60 mails row 59 exists and row 60 does not.
    bool HasRow(int row) { // brings it into sight
        list.table.MakeItemShowFully({0, row});
        return list.table.GetVisibleCellByIndex({0, row});
    }

    int opened = 0;

private:
    // Declared after the counter that its callback increases, so the counter exists before the
    // first call and is destroyed after this member.
    const UI::CTypedNotifyWrapper m_opened =
        G::GlobalNotificationManager()->onEMailGroupClicked.Add([this](int) { ++opened; });
};

TEST_F(List, ShowsConversationsByDayWithTheirMarks) {
    const std::time_t now = std::time(nullptr);
    // Forty days back, far enough to fall under "Earlier" and not under a nearer day.
    Put({.subject = "Old", .text = "Long ago", .time = now - 40 * 86400, .read = true, .starred = true});
    Put({.from = "Ben Example <ben@example.org>", .subject = "Plan", .id = "plan@x", .time = now - 86400});
    // The answer is from now and the mail it answers from a day ago. The conversation takes its
    // day from the newest mail and its title from the first, hence "Plan" under "Today".
    Put({.subject = "Re: Plan",
         .text = "Line one\nline two",
         .files = {{"a.pdf", "application/pdf", "%PDF"}},
         .answers = "plan@x",
         .time = now});
    SignIn();

    EXPECT_SOON(list.Titles(), {L"Plan", L"Old"});
    EXPECT_SOON(list.TextsOf("day"), (Texts{Said("Today"), Said("Earlier")}));
    // Several senders stand with short names, the newest first; a single sender stands in full.
    EXPECT_SOON(list.TextsOf("email_from"), (Texts{L"Ann, Ben", L"Ann Example"}));
    EXPECT_SOON(list.TextsOf("budge"), (Texts{L"2", L""}));
    EXPECT_SOON(list.TextsOf("email_summary").back(), L"Long ago");
    for (const char* mark : {"email_flag", "attachment_flag"}) {
        SCOPED_TRACE(mark);
        EXPECT_SOON(list[L"Plan"]->FindChild(mark)->GetVisible(), 1);
        EXPECT_SOON(list[L"Old"]->FindChild(mark)->GetVisible(), 0);
    }
    EXPECT_TRUE(list[L"Old"]->FindChild("email_star")->IsSelected());
    // Two day headings and two conversations make four rows.
    EXPECT_SOON(list.InSight().size(), 4u); // no loading row

    // The namespace is spelled out because the plain Click used elsewhere here takes the name of a
    // control, not a control.
    ZQ::Testing::Click(list[L"Plan"]->FindChild("email_star"));
    // "Plan" is missing from the expected subjects: starring the conversation flags its newest
    // mail, not each of them. "Old" was flagged from the start.
    EXPECT_SOON(OnServer("INBOX", "FLAGGED"), {"Old", "Re: Plan"});
    // Checked after the server has the flag, so the click on the star has surely been handled by
    // then.
    EXPECT_EQ(opened, 0);
}

TEST_F(List, ADraftOfAnotherProgramCountsAsNoAnswer) {
    CreateFolder("Drafts");
    Put({.subject = "Question", .id = "question@x"});
    Put({.from = user, .subject = "Re: Question", .answers = "question@x", .folder = "Drafts"});
    SignIn();
    // The draft raises the count to 2, but its writer is not listed among the senders. That leaves
    // one name, which therefore stands in full.
    EXPECT_SOON(list.TextsOf("budge"), Texts{L"2"});
    EXPECT_SOON(list.TextsOf("email_from"), Texts{L"Ann Example"});
}

// They only have to name the friend's mail as the one that they answer.
TEST_F(List, NamesAFriendWhoseMailManyStrangersHaveAnswered) {
    const std::string priya = "Priya Demo <priya@example.org>";
    // Having been written to is what makes Priya a friend here.
    Put({.from = user, .to = priya, .subject = "Hello", .folder = "Sent"});
    for (const std::string id : {"a", "b"})
        Put({.from = priya, .subject = "Door code " + id, .id = id + "@x"});
    for (const char* name : {"Wim", "Xenia", "Yann", "Zed"})
        Put({.from = std::string(name) + " Sly <" + name + "@evil.example>",
             .subject = "Pills",
             .answers = "a@x"});
    Put({.from = "Watches-from-the-largest-house-in-town <eve@evil.example>",
         .subject = "Watches",
         .answers = "b@x"});
    // Put last, this brings the first conversation to the top of the list and the user to the
    // front of its names.
    Put({.from = user, .subject = "Re: Pills", .answers = "a@x"});
    SignIn();
    // The names in the inbox depend on the mail sent to Priya, so the test waits until Sent shows
    // it before it looks at them.
    Click("sent");
    EXPECT_SOON(list.Titles(), {L"Hello"});
    Click("email_tab");
    // Newest first would give me, Zed, Yann and so on, with Priya last. As a friend she comes
    // before the strangers, and the dots stand for the rest. In the second row the long name is
    // cut after ten characters, so that Priya still fits beside it.
    EXPECT_SOON(list.TextsOf("email_from"),
                (Texts{Said("me") + L", Priya, Zed, ...", L"Watches-fr\u2026, Priya"}));
}

// Above the words stands "To: Ann Example, Bob Example".
TEST_F(List, ShowsInSentWhatWasSent) {
    Put({.from = user,
         .to = "Ann Example <ann@example.org>",
         .subject = "Party",
         .id = "party@x",
         .folder = "Sent"});
    Put({.subject = "I cancel the party", .answers = "party@x"});
    SignIn();
    EXPECT_SOON(list.Titles(), {L"I cancel the party"});
    Click("sent");
    EXPECT_SOON(list.Titles(), {L"Party"});
    // Both folders show the same conversation of two mails, but each titles it by the mail that
    // lies in that folder.
    EXPECT_SOON(list.TextsOf("budge"), Texts{L"2"});
}

// The first words of the mail stand there, too. A colleague writes through a service in full name each day.
TEST_F(List, ShowsBesideTheNameHowTheAddressOfAFriendsNamesakeEnds) {
    Put({.from = user, .to = "Priya Demo <priya@example.org>", .subject = "Hello", .folder = "Sent"});
    // Four ways to resemble Priya: her bare name, her address as the beginning of a longer domain,
    // her name with words added, and her name as the local part of an address.
    for (const char* sender :
         {"Priya Demo <p@v.example>", "Priya Demo <priya@example.org.letters.evil.example>",
          "Priya Demo - my new address since today <p2@evil.example>", "priya.demo@evil.example"})
        Put({.from = sender, .subject = "My new number"});
    Put({.from = "Priya Demo <priya@example.org>", .subject = "Invoice", .id = "invoice@x"});
    Put({.from = "Priya Demo <p3@evil.example>", .subject = "Re: Invoice", .answers = "invoice@x"});
    Put({.from = "Priya Demo <p4@v.example>", .subject = "Lunch", .id = "lunch@x"});
    // Eleven answers by one sender still make one name, so the namesake who began the conversation
    // stays in the row, and the end of her address with her.
    for (int i = 0; i < 11; ++i)
        Put({.from = "Zed <zed@shop.example>", .subject = "Re: Lunch", .answers = "lunch@x"});
    Put({.from = "Priya Demo <priya@pay-example.org>", .subject = "Rent"}); // no end that a friend's has, too
    // A From line with two senders is shown by its addresses, not by the name that the first one
    // claims.
    Put({.from = "P. D. <priya@example.org>, x@evil.example", .subject = "Two senders"});
    Put({.from = "Tom Ott <tom@school.example>", .subject = "Exam", .id = "exam@x"});
    Put({.from = "Priya Demo <priya@the-largest-house.example>", .subject = "Re: Exam", .answers = "exam@x"});
    SignIn();
    Click("sent");
    EXPECT_SOON(list.Titles(), {L"Hello"});
    Click("email_tab");
    // Newest first, so this runs backwards through the mails put above: Exam, Two senders, Rent,
    // Lunch, Invoice, then the four lookalikes.
    EXPECT_SOON(list.TextsOf("email_from"),
                (Texts{L"Priy\u2026, Tom", L"priya@example.org, x@evil.example", L"Priya Demo",
                       L"Zed, Priya Demo", L"Priy\u2026, Priya", L"priya.demo",
                       L"Priya Demo - my new address since today", L"Priya Demo", L"Priya Demo"}));
    EXPECT_SOON(list.TextsOf("email_origin"),
                (Texts{L"\u2026t-house.example", L"\u2026@evil.example", L"\u2026@pay-example.org",
                       L"p4@v.example", L"\u2026@evil.example", L"\u2026@evil.example",
                       L"\u2026@evil.example", L"\u2026rg.letters.evil.example", L"p@v.example"}));
}

TEST_F(List, SaysThatAMailNamesNoSender) {
    // An empty address offers neither a name nor an address to show, so a fixed text takes their
    // place.
    Put({.from = "<>", .subject = "Pills"});
    SignIn();
    EXPECT_SOON(list.TextsOf("email_from"), Texts{Said("unknown sender")});
}

TEST_F(List, SentMailNamesItsRecipients) {
    Put({.from = user,
         .to = "Ben Example <ben@example.org>",
         .cc = "Cleo Demo <cleo@example.org>",
         .folder = "Sent"});
    // Written from another address than the account's, yet it lies in Sent and so is named by its
    // recipient like the others.
    Put({.from = "former@example.org", .to = "Ben Example <ben@example.org>", .folder = "Sent"});
    // The line break inside the value starts a header line of its own, which gives the mail a Bcc
    // with two recipients while To names nobody.
    Put({.from = user,
         .to = "undisclosed-recipients:;\nBcc: Dan Demo <dan@example.org>, Eva Demo <eva@example.org>",
         .folder = "Sent"});
    SignIn();
    Click("sent");
    EXPECT_SOON(list.Titles().size(), 3u);
    // Only the ends are compared, because a word for "To" stands before the names. Two recipients
    // get short names, a single one the full name.
    EXPECT_THAT(list.TextsOf("email_from"),
                testing::ElementsAre(testing::EndsWith(L"Dan, Eva"), testing::EndsWith(L"Ben Example"),
                                     testing::EndsWith(L"Ben, Cleo")));
    EXPECT_SOON(Shown("caption_lab"), Said("Sent_menu"));
}

TEST_F(List, AnAnswerAmongThoseSentLeavesThePictureOfTheirRecipient) {
    Put({.from = user, .to = "Ben Example <ben@example.org>", .id = "question@x", .folder = "Sent"});
    Put({.from = "Ben Example <ben@example.org>", .subject = "Re: Subject", .answers = "question@x"});
    SignIn();
    Click("sent");
    EXPECT_SOON(list.TextsOf("budge"), Texts{L"2"});
    ZQ::Testing::Click(list[L"Subject"]->FindChild("user_avatar"));
    // Searches all windows anew at each call, since the card gets its window only after the click.
    const auto card = [] { return ZQ::Testing::FindInWindows("nickname_edt_panel"); };
    ASSERT_TRUE(WaitFor([&] { return card() != nullptr; }));
    EXPECT_STREQ(card()->GetWindow()->FindControl("address")->GetText(), L"ben@example.org");
}

TEST_F(List, WhatIsToldOverItsFootLetsClicksThrough) {
    // Enough mail to fill the list down to its foot, so that a row lies beneath the message.
    PutFillerMail(Server(), user, 25);
    SignIn();
    // The row itself is not needed; looking it up serves to wait until the mail has come.
    list[L"Note 25 on the schedule"];
    G::TipMessagePanel()->ShowMessage(L"Sending", 50);
    Click("app_msg");
    EXPECT_SOON(list.Selected().size(), 1u);
}

TEST_F(List, HasFiveHundredMailsEachOnceAndEndLeadsToTheLast) {
    PutFillerMail(Server(), user, 500);
    SignIn();
    list[L"Note 500 on the schedule"];
    // Each try scrolls to the last row again, which makes the list load further until all 500 are
    // there. That takes long, hence the limit of its own.
    ASSERT_TRUE(WaitFor([&] { return HasRow(499); }, 120'000));
    list.table.ScrollTo({0, 0});
    Control("email_list")->SetFocus();
    PressKey(KeyEnd);
    EXPECT_EQ(list.Titles().back(), L"Note 1 about the order");
    EXPECT_EQ(list.Selected(), Texts{L"Note 1 about the order"});
    EXPECT_SOON(opened, 1);

    // The newest mail has the highest number, so row 0 must be Note 500 and row 499 Note 1. A mail
    // missing or listed twice would shift all numbers after it. The space at the end keeps "Note
    // 1" from matching "Note 10".
    for (int row = 0; row < 500; ++row) {
        list.table.MakeItemShowFully({0, row});
        const std::wstring subject =
            list.table.GetVisibleCellByIndex({0, row})->FindChild("email_title")->GetText();
        ASSERT_THAT(subject, testing::StartsWith(L"Note " + std::to_wstring(500 - row) + L" "));
    }
}

TEST_F(List, FollowsChangesFarDown) {
    PutFillerMail(Server(), user, 60);
    SignIn();
    EXPECT_SOON(HasRow(59), true);
    RightClick(list.table.GetVisibleCellByIndex({0, 57})); // above the bar that tells what the program does
    Pick("Move to Trash");
    // Sixty mails fill rows 0 to 59. After this removal row 58 is the last, and after the one on
    // the server below row 57.
    EXPECT_SOON(HasRow(59), false);

    list.table.ScrollTo({0, 0});
    Server().Admin({"expunge", "-u", user, "mailbox", "INBOX", "subject", "Note 20 "}); // never in sight
    EXPECT_SOON(HasRow(58), false);
    EXPECT_TRUE(HasRow(57));
}

TEST_F(List, NewMailMovesNeitherRowsNorSelectionNorFocus) {
    PutFillerMail(Server(), user, 25);
    SignIn();
    list[L"Note 25 on the schedule"];
    list.table.ScrollTo({0, 8});
    ZQ::Testing::Click(list[L"Note 15 on the schedule"]);
    EXPECT_SOON(opened, 1);
    const Texts before = list.Titles();
    // The position of the topmost visible row, as section and row. Both are compared because a new
    // mail either moves the rows of its section, from 8 to 9 for instance, or opens a new day and
    // so moves the section.
    const auto above = [this] {
        ZQ::UI::index_path_t first{};
        list.table.GetFirstVisibleItem(&first);
        return std::pair(first.section, first.row);
    };
    const auto formerly = above();

    Server().Save(user, "INBOX", "From: ben@example.org\nSubject: New\n\nText\n");
    // The visible titles are meant to stay the same, so they can't tell when the mail has arrived;
    // the changed index can.
    ASSERT_TRUE(WaitFor([&] { return above() != formerly; })); // the new row has its place
    EXPECT_EQ(list.Titles(), before);
    EXPECT_EQ(list.Selected(), Texts{L"Note 15 on the schedule"});
    EXPECT_TRUE(Control("email_list")->HasFocus());
    EXPECT_EQ(opened, 1);
    list.table.ScrollTo({0, -1});
    EXPECT_EQ(list.Titles().front(), L"New");
}

TEST_F(List, KeysOpenOneConversationAfterTheOther) {
    for (const char* subject : {"C", "B", "A"})
        Put({.subject = subject, .read = true});
    SignIn();
    ZQ::Testing::Click(list[L"A"]);
    EXPECT_SOON(opened, 1);
    PressKey(ZQ::Types::KeyDown);
    EXPECT_SOON(opened, 2);
    PressKey(ZQ::Types::KeyDown);
    EXPECT_SOON(opened, 3);
    EXPECT_SOON(list.Selected(), Texts{L"C"});

    // Extends the selection from C to B. The command must then reach both mails, and selecting
    // several must not open anything, so the counter stays at 3.
    PressKey(ZQ::Types::KeyUp, Shift);
    PressKey(KeyMenu);
    Pick("Mark as unread");
    EXPECT_SOON(OnServer("INBOX", "UNSEEN"), {"B", "C"});
    EXPECT_EQ(opened, 3);
}

TEST_F(List, OpensNothingThatThePersonHasLeftAtOnce) {
    Put({.subject = "A"});
    SignIn();
    // Looked up before the task is posted, because waiting for a row may run the loop and with it
    // the click on the other folder too early.
    ZQ::UI::IUIObject* const row = list[L"A"];
    UILoop::Post([this] { Click("star"); }); // as when both clicks have waited for a busy program
    ZQ::Testing::Click(row);
    // That something does not happen can't be waited for, so a delayed opening is given time to
    // show itself.
    Pause(300);
    EXPECT_EQ(opened, 0);
}

TEST_F(List, OpensNothingBehindTheCalendar) {
    for (const char* subject : {"B", "A"})
        Put({.subject = subject});
    SignIn();
    ZQ::Testing::Click(list[L"A"]);
    EXPECT_SOON(opened, 1);
    UI::CMainUISwitchMonitor::Show(UI::view_calendar);
    // The newest mail is A, the open one. Telling the list to select what follows would lead to B,
    // which must not open while the calendar is in front.
    const auto newest = (*account)->AppRes()->EMailInfoManager()->GetEMailLatestNInboxList(1);
    (*account)->UINotifyManager()->onEMailListViewSelectNext.Fire(PluginNS::RecordIdsOf(newest)); // deleted
    Pause(400);
    EXPECT_EQ(opened, 1);
}

TEST_F(List, ThePersonComesBackToTheOpenMailWithTheKeyboard) {
    for (const char* subject : {"C", "B", "A"})
        Put({.subject = subject, .read = true});
    SignIn();
    ZQ::Testing::Click(list[L"A"]);
    EXPECT_SOON(opened, 1);
    // Each view has to give the keyboard to its own table at once, and the way back has to return
    // it to the mail list with A still selected. The table's name in the message tells which view
    // has failed.
    for (const auto& [view, table] : std::initializer_list<std::pair<int, const char*>>{
             {UI::view_addrbook, "addrbook_listview"},
             {UI::view_calendar, "calendar"},
             {UI::view_outbox, "email_sent_list"},
             {UI::view_contact_list, "contact_listview"},
         }) {
        UI::CMainUISwitchMonitor::Show(view);
        EXPECT_TRUE(Control(table)->HasFocus()) << table;
        Click("email_tab");
        EXPECT_TRUE(Control("email_list")->HasFocus()) << table;
        EXPECT_EQ(list.Selected(), Texts{L"A"}) << table;
        EXPECT_SOON(Control("tab_reply")->IsEnabled(), true);
        // Leaves a delayed opening the time to be counted before the next view takes over.
        Pause(400);
    }
    EXPECT_EQ(opened, 3); // again after the two that need the pane
}

TEST_F(List, TheDesktopsMessageAboutNewMailLeadsToIt) {
    CreateFolder("a");
    // Each mail is a second older than the one before, so "Mail 0" is the newest although it was
    // put first.
    for (int i = 0; i < 20; ++i)
        Put({.subject = "Mail " + std::to_string(i), .time = 1'700'000'000 - i});
    SignIn();
    // Starts from the inbox, from the calendar and from another folder. Each round ends in the
    // inbox, where the next one expects its mail.
    for (const char* const shown : {"email_tab", "btn_calendar", "delete"}) {
        EXPECT_SOON(list.Titles().size() > 5, true);
        Click(shown);
        list.table.ScrollTo({0, 9});
        G::GlobalNotificationManager()->onAppNeedBringTop.Fire();
        EXPECT_TRUE(UI::CMainUISwitchMonitor::IsShowEmail()) << shown;
        EXPECT_EQ(Shown("caption_lab"), Said("Inbox_menu")) << shown;
        // The list may be empty for a moment while the folder changes, and front() of an empty
        // list is undefined.
        EXPECT_SOON(list.Titles().empty() ? L"" : list.Titles().front(), std::wstring(L"Mail 0"));
    }
}

TEST_F(List, UnreadMailThatComesJoinsThoseThatAreShown) {
    Put({.subject = "A"});
    Put({.subject = "Read", .read = true});
    SignIn();
    EXPECT_SOON(Shown("email_badge"), L"1");
    // Narrows the list to unread mail, so "Read" disappears.
    Click("email_badge");
    EXPECT_SOON(list.Titles(), {L"A"});
    RightClick(list[L"A"]);
    Pick("Mark as read");
    EXPECT_SOON(OnServer("INBOX", "UNSEEN"), Subjects{});
    Server().Save(user, "INBOX", "From: ben@example.org\nSubject: B\n\nText\n");
    EXPECT_SOON(list.Titles(), {L"B", L"A"}); // the person may be reading A
}

TEST_F(List, YesterdaysMailLeavesToday) {
    Put({.subject = "A", .time = std::time(nullptr) - 6 * 3600});
    SignIn();
    EXPECT_SOON(list.TextsOf("day"), {Said("Today")});
    // Copied into a string, because setenv may invalidate what getenv has returned.
    const std::string zone = getenv("TZ"); // where it is midday
    // In TZ a smaller number lies further east, so 12 less puts the clock 12 hours ahead. Midday
    // becomes midnight of the next day, and the mail from six in the morning now stands at six in
    // the evening of the day before.
    setenv("TZ", ("NXT" + std::to_string(std::stoi(zone.substr(3)) - 12)).c_str(), 1);
    tzset();
    EXPECT_SOON(list.TextsOf("day"), {Said("Yesterday")});
    // The zone belongs to the whole process and would otherwise carry over into the tests that
    // follow.
    setenv("TZ", zone.c_str(), 1);
    tzset();
}

TEST_F(List, ShowsTheTimesOfWhereOneHasTravelled) {
    const std::time_t time = std::time(nullptr) - 600;
    Put({.subject = "A", .time = time});
    SignIn();
    EXPECT_SOON(list.TextsOf("email_time"), {TimeHelper::TimeToFormatedTime(int(time), "%H:%M")});
    const std::string zone = getenv("TZ"); // where it is midday
    setenv("TZ", ("EST" + std::to_string(std::stoi(zone.substr(3)) - 1)).c_str(), 1);
    tzset();
    // The same expression as above gives another text here, since it is worked out after the
    // change of zone. No mail has changed, so the list has to notice the zone itself.
    EXPECT_SOON(list.TextsOf("email_time"), {TimeHelper::TimeToFormatedTime(int(time), "%H:%M")});
    setenv("TZ", zone.c_str(), 1);
    tzset();
}

TEST_F(List, LeadsFromTheMailThatWasAnsweredToTheOneBelow) {
    const std::time_t now = std::time(nullptr);
    // '@' comes right before 'A', which makes A 900 seconds old, B 1800 and C 2700.
    for (const std::string subject : {"C", "B", "A"})
        Put({.subject = subject, .id = subject + "@x", .time = now - 900 * (subject[0] - '@')});
    SignIn();
    EXPECT_SOON(list.Titles(), {L"A", L"B", L"C"});
    ZQ::Testing::Click(list[L"B"]);

    Put({.from = user, .subject = "Re: B", .answers = "B@x", .time = now - 60, .folder = "Sent"});
    (*account)->AppRes()->EMailFolderSyncManager()->CheckAndSyncFolder(FolderId(PluginNS::folder_sent));
    // B has the newest mail now but keeps its place while it is selected. Otherwise the next key
    // down would lead to A instead of C.
    EXPECT_SOON(list.TextsOf("budge"), {L"", L"2", L""});
    PressKey(ZQ::Types::KeyDown);
    EXPECT_EQ(list.Selected(), Texts{L"C"});
    // With the selection gone from B, the row takes the place that its answer gives it.
    EXPECT_SOON(list.Titles(), {L"B", L"A", L"C"});

    Put({.subject = "Re: C", .answers = "C@x", .time = now}); // somebody else's is new mail
    EXPECT_SOON(list.Titles(), {L"C", L"B", L"A"});
}

TEST_F(List, ShowsAtTheTopOfSentMailWhatHasJustGoneOut) {
    const std::time_t now = std::time(nullptr);
    Put({.from = user, .subject = "A", .time = now - 600, .folder = "Sent"});
    Put({.from = user, .subject = "B", .id = "B@x", .time = now - 900, .folder = "Sent"});
    SignIn();
    Click("sent");
    EXPECT_SOON(list.Titles(), {L"A", L"B"});
    ZQ::Testing::Click(list[L"B"]);
    Put({.from = user, .subject = "Re: B", .answers = "B@x", .time = now, .folder = "Sent"});
    (*account)->AppRes()->EMailFolderSyncManager()->CheckAndSyncFolder(FolderId(PluginNS::folder_sent));
    // Unlike in the inbox, the selected row moves up at once here.
    EXPECT_SOON(list.Titles(), {L"B", L"A"});
}

TEST_F(List, DropsAConversationThatStoodByItsSentMail) {
    const std::time_t now = std::time(nullptr);
    Put({.subject = "Question", .id = "q@x", .time = now - 9000});
    Put({.subject = "Other", .time = now - 5000});
    Put({.from = user, .subject = "Re: Question", .answers = "q@x", .time = now, .folder = "Sent"});
    SignIn();
    Click("sent");
    list[L"Question"];
    Click("email_tab");
    // The question is older than "Other" by 4000 seconds, so it stands first only through the
    // answer in Sent. Sent was visited before to have that answer loaded.
    EXPECT_SOON(list.Titles(), {L"Question", L"Other"});

    RightClick(list[L"Question"]);
    Pick("Move to Trash");
    EXPECT_SOON(list.Titles(), {L"Other"});
    EXPECT_SOON(list.Selected(), Texts{L"Other"});
    // Moving the conversation from the inbox leaves the user's own answer where it was.
    EXPECT_SOON(OnServer("Sent"), Subjects{"Re: Question"});
}

TEST_F(List, EmptyFolderAndAbsentServerLookDifferent) {
    // An optional, so that the connection can be cut in the middle of the test by destroying the
    // proxy.
    std::optional<Proxy> line(std::in_place, Server().GetTlsPort(), nullptr);
    account.emplace(
        PluginNS::EMailDomainInfo{"", "localhost:" + std::to_string(line->GetPort()), "", "ssl", "ssl", ""},
        user);
    ASSERT_TRUE(WaitFor([&] { return Control("junk")->GetParent()->GetVisible() == 1; }));
    Pause(300);
    EXPECT_SOON(list.InSight().size(), 0u);

    line.reset();
    Click("junk");
    EXPECT_SOON(list.TextsOf("state"), {Said("The server can't be reached.")});
    EXPECT_SOON(Shown("list_action_msg_text"), Said("The server can't be reached."));

    ASSERT_TRUE(WaitFor([&] { return (*account)->NetworkSolution()->IsServerAway(); }));
    EXPECT_SOON(Control("offline_state")->GetVisible(), 1); // and stays, whatever the bar below says
    Click("email_tab");
    // The inbox was found empty while the server could be reached, so it goes on looking empty
    // instead of reporting an error.
    EXPECT_SOON(list.InSight().size(), 0u);
    Click("delete");
    // Waits for whatever row comes first, so that the check below would catch a loading row shown
    // before the message.
    ASSERT_TRUE(WaitFor([&] { return !list.InSight().empty(); }));
    EXPECT_EQ(list.TextsOf("state"), Texts{Said("The server can't be reached.")}); // at once
}

// It may be damaged, or belong to somebody who has taken the right away.
TEST_F(List, AFolderThatTheServerDoesNotOpenSaysSo) {
    const Proxy line(
        Server().GetPort(), [](std::string& reply) { boost::replace_all(reply, "STARTTLS", "XXXXXXXX"); },
        [](std::string& command) {
            // Just the command that opens the folder is changed. The folder is still listed, and
            // the server is asked for a name that was not created here.
            if (command.find(" SELECT ") != command.npos)
                boost::replace_all(command, "Junk", "Gone");
        });
    PluginNS::EMailDomainInfo servers;
    servers.imapAddress = "127.0.0.1:" + std::to_string(line.GetPort());
    account.emplace(servers, user);
    ASSERT_TRUE(WaitFor([&] { return Control("junk")->GetParent()->GetVisible() == 1; }));
    Click("junk");
    EXPECT_SOON(list.TextsOf("state"), {Said("The mail server refuses to open this folder.")});
}

TEST_F(List, OneMailThatTheServerWithholdsDoesNotMakeItRefuseTheFolder) {
    for (const char* subject : {"Withheld", "B"})
        Put({.subject = subject});
    const Proxy line(
        Server().GetPort(), [](std::string& reply) { boost::replace_all(reply, "STARTTLS", "XXXXXXXX"); },
        [](std::string& command) { boost::replace_all(command, "UID FETCH 1", "UID FETCHNONE 1"); });
    PluginNS::EMailDomainInfo servers;
    servers.imapAddress = "127.0.0.1:" + std::to_string(line.GetPort());
    account.emplace(servers, user);
    EXPECT_SOON(list.Titles(), {L"B"});
    (*account)->UINotifyManager()->onEMailInFolderSyncFinished.Fire(FolderId(PluginNS::folder_inbox),
                                                                    PluginNS::kFolderRefused);
    Pause(300);
    // Although a refusal has just been reported, the list already shows a mail of this folder, so
    // the row at its foot keeps saying that more is loading.
    EXPECT_SOON(list.TextsOf("state"), {Said("Loading more")});
}

TEST_F(List, ALineThatHasFallenSilentIsToldOfSoon) {
    Put({.subject = "A"});
    // Both values are used by the proxy's callback and are declared before the proxy, so they
    // outlive it.
    std::atomic<bool> silent = false;
    std::atomic<int> replies = 0;
    const Proxy line(Server().GetTlsPort(), [&](std::string&) {
        ++replies;
        // Blocks while the value is true. The connection stays open but no reply gets through,
        // unlike a server that closes it.
        silent.wait(true);
    });
    account.emplace(
        PluginNS::EMailDomainInfo{"", "localhost:" + std::to_string(line.GetPort()), "", "ssl", "ssl", ""},
        user);
    EXPECT_SOON(list.Titles(), {L"A"});
    // Goes on until a whole pause has passed without a new reply. With 5 replies, for instance,
    // the loop notes 5, pauses, and ends if there are still 5.
    for (int before = 0; before != replies; Pause(1000))
        before = replies; // a command that is under way has a minute for its answer
    silent = true;
    Click("tab_collect");
    // Not an ASSERT, which would leave the test here with the proxy's callback still blocked.
    EXPECT_TRUE(WaitFor([&] { return Control("offline_state")->GetVisible() == 1; }, 30'000));
    silent = false;
    // The value has to change before the call, since a waiter that wakes up and still finds true
    // goes on waiting.
    silent.notify_all();
    EXPECT_SOON(Shown("offline_state"), Said("online_again"));
    EXPECT_SOON(Control("offline_state")->GetVisible(), 0);
}

TEST_F(List, AServerThatRefusesThePasswordIsNotCalledAway) {
    SignIn();
    (*account)->NetworkSolution()->SetLine(account_line_t::Refused, L"");
    EXPECT_SOON(Shown("list_action_msg_text"), Said("You are signed out."));
}

TEST_F(List, ANewAccountWaitsForAServerThatIsAway) {
    Put({.subject = "At last"});
    std::atomic<bool> away = true;
    const Proxy line(Server().GetTlsPort(), [&](std::string& bytes) {
        // The length is given because the fourth byte is zero; without it the string would end
        // after three.
        if (away)
            bytes = std::string("\x15\3\3\0\2\2\x28", 7); // TLS: the handshake has failed
    });
    account.emplace(
        PluginNS::EMailDomainInfo{"", "localhost:" + std::to_string(line.GetPort()), "", "ssl", "ssl", ""},
        user);
    EXPECT_SOON(list.TextsOf("state"), {Said("The server can't be reached.")});
    EXPECT_SOON(Shown("offline_state"), (*account)->NetworkSolution()->GetLine().GetText());
    // A failed handshake gives the line a state of its own, yet the server counts as away all the
    // same, as is checked below.
    EXPECT_EQ((*account)->NetworkSolution()->GetLine().state, account_line_t::Insecure);

    // Who comes back to the account is told at once, not only by the next attempt that fails.
    Letter{.subject = "Meanwhile"}.PutInto(Server(), "other." + user);
    // Signing in to a second account brings its mail into the list and takes the first account's
    // message out of it.
    const ServerAccount other(Server(), "other." + user);
    EXPECT_SOON(list.Titles(), {L"Meanwhile"});
    EXPECT_SOON(list.TextsOf("state"), Texts{});
    G::ContextManager()->SetCurrentContext(account->GetContext());
    EXPECT_TRUE((*account)->NetworkSolution()->IsServerAway());
    EXPECT_SOON(list.TextsOf("state"), {Said("The server can't be reached.")});
    // The proxy has been there all along, so the next attempt reaches the server without a new
    // sign-in.
    away = false;
    EXPECT_SOON(list.Titles(), {L"At last"});
    EXPECT_SOON(Shown("offline_state"), L"");
    EXPECT_FALSE((*account)->NetworkSolution()->IsServerAway());
}

TEST_F(List, SaysSoWhenTheStoreCannotBeOpened) {
    // Replaces the handler that reports errors by one that does nothing and keeps the old one. The
    // table is shared, so the handler is put back at the end.
    const auto showError = std::exchange(CAppActions::Table().showError, [](const auto&) {});
    const StoreAccount broken("broken@example.org", [](const std::filesystem::path& folder) {
        std::ofstream(folder / "emails.db") << std::string(5000, 'x');
    });
    EXPECT_SOON(list.TextsOf("state"), {Said("The mail of this account can't be opened.")});
    CAppActions::Table().showError = showError;
}

TEST_F(List, StrangersTextsStayInTheirRow) {
    Put({.from = "\"<b>Eve</b>\" <eve@example.org>", .subject = "<h1>Big</h1>", .text = "one\ntwo"});
    Put({.from = "=?utf-8?q?Two=0Alines?= <two@example.org>", .subject = std::string(10'000, 'W')});
    SignIn();
    // The encoded line break in the name becomes a space, and tags are shown as text instead of
    // being applied.
    EXPECT_SOON(list.TextsOf("email_from"), {L"Two lines", L"<b>Eve</b>"});
    EXPECT_SOON(list.Titles().back(), L"<h1>Big</h1>");
    // Row 0 is the day heading, so the newest mail with its 10,000 letters is row 1 and the other
    // row 2.
    const auto plain = list.InSight().at(2), longest = list.InSight().at(1);
    for (const char* name : {"email_time", "email_star"}) {
        const auto usual = plain->FindChild(name)->GetRect(), squeezed = longest->FindChild(name)->GetRect();
        // Compares the right edges and not x, because the width may differ with the text. A long
        // subject must not push the time or the star out of place.
        EXPECT_EQ(squeezed.x + squeezed.width, usual.x + usual.width) << name;
        EXPECT_EQ(squeezed.height, usual.height) << name;
    }
}

} // namespace
