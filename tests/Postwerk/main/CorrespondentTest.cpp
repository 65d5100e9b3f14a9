/*
 * Checks the list of the people who have written: its order and headings, VIPs, hidden senders,
 * categories that stand as one row, and the windows opened from it. A test puts its mails on the
 * server, calls Begin with their number and switches to the list it needs. Changes then come from
 * the window, from the categories or address book directly, or from the server, and the lists have
 * to follow each time. They follow with a delay, so most checks wait for the expected state.
 */
#include "tests/Postwerk/main/Correspondents.h"

#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/ui/correspondent/DialogaManager.h"
#include "tests/Postwerk/addrbook/Book.h"

using namespace Varnu;
using namespace ZQ::Testing;
using namespace ZQ::Types;
using Subjects = std::vector<std::string>;

namespace {

const std::string kBen = "Ben Example <ben@example.org>";

TEST_F(Correspondents, StandByTheirLatestMailWithCategoriesAsOneRow) {
    // Forty days back, 40 * 86400 seconds, so that these mails do not fall under the same heading
    // as Ben's of today.
    const std::time_t now = std::time(nullptr), longAgo = now - 40 * 86400;
    Put({.subject = "Old", .time = longAgo, .read = true});
    // Each is a second later than the one before, so S4 is the latest and comes first in the row's
    // text. Only the first is read, which leaves 3 for the badge.
    for (int i = 1; i <= 4; ++i)
        Put({.from = "S" + std::to_string(i) + " <s" + std::to_string(i) + "@linkedin.com>",
             .subject = "Social " + std::to_string(i),
             .time = longAgo + i,
             .read = i == 1});
    Put({.from = kBen, .subject = "First", .time = now - 1});
    Put({.from = kBen, .subject = "", .time = now});
    Begin(7);
    Click("btn_contact_list");

    // Seven mails from six senders make three rows, since the four from the social network share
    // the one of their category.
    EXPECT_SOON(people.Titles(), {L"Ben Example", Said("Category Social"), L"Ann Example"});
    EXPECT_SOON(people.TextsOf("subject"), {Said("No Subject"), L"S4 , S3 , S2 ...", L"Old"});
    EXPECT_SOON(people.TextsOf("day"), (Texts{Said("Today"), Said("Earlier"), Said("mayknow")}));
    EXPECT_SOON(people.TextsOf("badge"), (Texts{L"2", L"3", L""}));
    EXPECT_SOON(Shown("caption_lab"), Said("Dialoga"));
    EXPECT_SOON(Control("dialoga_badge")->GetVisible(), 1);

    ZQ::Testing::Click(people[L"Ben Example"]);
    // Five seconds later than Ben's last mail, this moves Ann from the bottom to the top. The
    // selection has to stay with Ben and not with the row number.
    Put({.subject = "News", .time = now + 5});
    EXPECT_SOON(people.Titles(), {L"Ann Example", L"Ben Example", Said("Category Social")});
    EXPECT_SOON(people.Selected(), Texts{L"Ben Example"});
}

TEST_F(Correspondents, AVipIsOnTopUntilTheMailIsRead) {
    Put({.subject = "Important"});
    Put({.from = kBen, .subject = "Later", .read = true});
    Begin(2);
    Categories()->ChangeAddressInGroup(Categories()->GetVip()->GetRecordId(),
                                       {Address("ann@example.org")->GetRecordId()});
    Click("btn_contact_list");
    // Ben's mail is the later one, so Ann is on top only because hers is from a VIP and unread.
    EXPECT_SOON(people.Titles(), {L"Ann Example", L"Ben Example"});
    EXPECT_SOON(people.TextsOf("day").front(), Said("VIP Unread"));
    EXPECT_SOON(Control("vip_badge")->GetVisible(), 1);

    RightClick(people[L"Ann Example"]);
    // A VIP can be neither hidden nor moved to a category from here.
    EXPECT_FALSE(MenuHas("Hide this sender") || MenuHas("Move to a category"));
    Pick("Mark all as read");
    EXPECT_SOON(OnServer("INBOX", "UNSEEN"), {});
    // With nothing unread left the order goes by time alone, and Ben comes first again.
    EXPECT_SOON(people.Titles(), {L"Ben Example", L"Ann Example"});
    // A badge that is not shown answers 2 here and not 0, so testing for anything but zero would
    // not do.
    EXPECT_SOON(Control("vip_badge")->GetVisible(), 2);
    EXPECT_SOON(Control("dialoga_badge")->GetVisible(), 2);

    Click("btn_important_list");
    EXPECT_SOON(people.Titles(), {L"Ann Example"});
    EXPECT_SOON(Shown("caption_lab"), Said("VIP"));
}

TEST_F(Correspondents, TakeNameAndVipFromTheAddressBook) {
    Put({.subject = "Important"});
    // Ann only gets a copy of this mail. It must not count as mail from a VIP, although it is the
    // later one.
    Put({.from = kBen, .cc = "ann@example.org", .subject = "Later"});
    Begin(2);
    const Book book(account->GetContext());
    book.Add("Annie", {"ann@example.org"});
    // The address is made a VIP in the address book alone, and the mail list has to take that
    // over.
    book.data->MoveAddress("ann@example.org", book.groups->GetVip()->GetGroupId());
    EXPECT_SOON(list.Titles(), {L"Important", L"Later"});
    EXPECT_SOON(list.TextsOf("day").front(), Said("VIP Unread"));
    EXPECT_SOON(Control("vip_badge")->GetVisible(), 1);

    Click("btn_contact_list");
    EXPECT_SOON(people.Titles(), {L"Annie", L"Ben Example"});
    EXPECT_SOON(people[L"Annie"]->FindChild("user_vip")->GetVisible(), 1);
    EXPECT_SOON(people[L"Ben Example"]->FindChild("user_vip")->GetVisible(), 2);
    Click("btn_important_list");
    EXPECT_SOON(people.Titles(), {L"Annie"});

    ZQ::Testing::Click(people[L"Annie"]->FindChild("avatar"));
    // Clearing the tick has to empty the VIP list that is on show at this moment.
    ZQ::Testing::Click(Opened("chxVIP"));
    EXPECT_SOON(people.Titles(), {});
    EXPECT_SOON(Control("vip_badge")->GetVisible(), 2);
}

TEST_F(Correspondents, DownLeadsFromOneUnreadMailOfAVipToTheNext) {
    for (const char* subject : {"C", "B", "A"})
        Put({.subject = subject});
    Put({.from = kBen, .subject = "Another", .read = true});
    Begin(4);
    const Book book(account->GetContext());
    book.Add("Annie", {"ann@example.org"});
    book.data->MoveAddress("ann@example.org", book.groups->GetVip()->GetGroupId());
    EXPECT_SOON(list.Titles(), {L"A", L"B", L"C", L"Another"});
    ZQ::Testing::Click(list[L"A"]);
    for (const std::string read : {"A", "B", "C"}) {
        EXPECT_EQ(list.Selected(), Texts{std::wstring(read.begin(), read.end())});
        // Read on the server and not in the window, the mail leaves the unread ones on top while
        // it is still selected. Down must go on to the next unread one all the same, and not from
        // the row to which the mail has moved.
        Server().Admin({"flags", "add", "-u", user, "\\Seen", "mailbox", "INBOX", "subject", read});
        // Three are unread at first, as Ben's is read already, so 2 and 1 are left and then no
        // badge at all.
        EXPECT_SOON(Shown("email_badge"), read == "A" ? L"2" : read == "B" ? L"1" : L"");
        Pause(300);
        PressKey(KeyDown);
    }
    EXPECT_SOON(list.TextsOf("day").size(), 1u); // nothing is left among the unread
}

TEST_F(Correspondents, HiddenOnesWaitInAFoldedSection) {
    Put({.subject = "One"});
    Put({.from = kBen, .subject = "Two"});
    Begin(2);
    Click("btn_contact_list");
    RightClick(people[L"Ben Example"]);
    Pick("Hide this sender");
    EXPECT_SOON(people.Titles(), {L"Ann Example"});
    // The section has its heading, but while it is folded nobody in it is listed.
    ASSERT_EQ(people.TextsOf("day").back(), Said("hidden"));

    // The heading is the last row in sight, and a click on it unfolds the section.
    ZQ::Testing::Click(people.InSight().back());
    EXPECT_SOON(people.Titles(), (Texts{L"Ann Example", L"Ben Example"}));
    form->SetForegroundWindow();
    Control("contact_listview")->SetFocus();
    EXPECT_SOON(Control("contact_listview")->HasFocus(), true);
    // Left folds the section in which the selection is, and Right opens it again.
    PressKey(KeyLeft);
    EXPECT_SOON(people.Titles(), Texts{L"Ann Example"});
    PressKey(KeyRight);
    // Ben is the last row now, so End goes to him and the menu key opens his menu.
    PressKey(KeyEnd);
    PressKey(KeyMenu);
    EXPECT_FALSE(MenuHas("Move to a category"));
    Pick("Show this sender again");
    EXPECT_SOON(people.Titles().front(), L"Ben Example");
}

TEST_F(Correspondents, AMenuLeavesTheSelectionOnWhoseMailIsShown) {
    Put({.subject = "Shown"});
    Put({.from = kBen, .subject = "Unread"});
    Begin(2);
    Click("btn_contact_list");
    ZQ::Testing::Click(people[L"Ann Example"]);
    EXPECT_SOON(people.Selected(), Texts{L"Ann Example"});
    // The right click selects Ben for as long as his menu is open, so that one sees whom it is
    // about. Afterwards the selection returns to Ann, whose mail is still shown.
    RightClick(people[L"Ben Example"]);
    EXPECT_EQ(people.Selected(), Texts{L"Ben Example"});
    Pick("Mark all as read");
    EXPECT_SOON(people.Selected(), Texts{L"Ann Example"});
}

TEST_F(Correspondents, TheirMailIsDeletedOnlyAfterAYes) {
    Put({.subject = "Stays"});
    for (const char* subject : {"A", "B"})
        Put({.from = kBen, .subject = subject});
    Begin(3);
    Click("btn_contact_list");
    for (const int answer : {kNo, kYes}) {
        // In the second round this shows that the No has left all three mails where they were.
        EXPECT_SOON(OnServer("INBOX").size(), 3u);
        RightClick(people[L"Ben Example"]);
        AnswerMessageBox(answer);
        Pick("Delete all mail from this sender");
        Pause(300);
        // The question has to name the address, and it must be asked just once.
        EXPECT_THAT(TakeMessages(), testing::ElementsAre(testing::HasSubstr(L"ben@example.org")));
    }
    EXPECT_SOON(OnServer("Trash"), {"A", "B"});
    EXPECT_SOON(OnServer("INBOX"), {"Stays"});
    EXPECT_SOON(people.Titles(), {L"Ann Example"});
}

TEST_F(Correspondents, AreMovedIntoACategoryAndOutAgain) {
    Put({});
    Begin(1);
    Click("btn_contact_list");
    RightClick(people[L"Ann Example"]);
    Pick("Move to a category");
    Pick("Category Travel");
    // Her own row gives way to the one of the category, which counts her in its badge.
    EXPECT_SOON(people.Titles(), {Said("Category Travel")});
    EXPECT_SOON(categories.TextsOf("emailcontact_group_badge"), {L"", L"", L"[1]", L"", L""});

    ZQ::Testing::Click(categories[Said("Category Travel")]);
    EXPECT_SOON(Shown("caption_lab"), Said("Category Travel"));
    EXPECT_FALSE(Control("btn_contact_list")->IsSelected());
    RightClick(members[L"Ann Example"]);
    // The fourth entry takes her out of the category again, so a new entry above it would break
    // this.
    EXPECT_TRUE(PickFromMenu(MenuTitles().at(3)));
    EXPECT_SOON(members.Titles(), {});
    EXPECT_SOON(categories.TextsOf("emailcontact_group_badge").at(2), L"");
}

TEST_F(Correspondents, EachHasOneWindowWhichEndsWithTheAccount) {
    Put({.subject = "One"});
    Put({.from = kBen, .subject = "Two"});
    Begin(2);
    const auto newest = [] { return FindInWindows("account_info"); };
    const auto manager = (*account)->AppRes()->DialogaManager();
    // Nobody has written from this address, so there is nobody to show and the inbox stays.
    manager->StartChat("nobody@example.org", true);
    EXPECT_SOON(Shown("caption_lab"), Said("Inbox_menu"));
    manager->StartChat("ben@example.org", false);
    EXPECT_TRUE(Control("btn_contact_list")->IsSelected());

    DoubleClick(people[L"Ben Example"]);
    ASSERT_TRUE(WaitFor(newest));
    ZQ::UI::IUIObject* const bens = newest();
    EXPECT_THAT(bens->GetText(), testing::EndsWith(L"<" + std::wstring(user.begin(), user.end()) + L">"));
    const int benId = Address("ben@example.org")->GetRecordId();
    // Asked for by number, and by an address with a capital letter, Ben's window has to be raised
    // and no second one made.
    for (const std::function<void()>& ask : {std::function<void()>([&] { manager->popupSingleChat(benId); }),
                                             {[&] { manager->popupOneChat("Ben@example.org"); }}}) {
        // The main window goes in front first, or the check after the call would hold without
        // anything having been raised.
        form->SetForegroundWindow();
        Settle();
        EXPECT_FALSE(bens->GetWindow()->IsForeground());
        ask();
        Settle();
        EXPECT_TRUE(bens->GetWindow()->IsForeground()); // at once, or it could cover another one
        EXPECT_EQ(newest(), bens);
    }
    manager->popupOneChat("ann@example.org");
    EXPECT_SOON(newest() != bens, true);

    Click("btn_email_report");
    ZQ::UI::IUIObject* const report = FindInWindows("email_statistic");
    ASSERT_TRUE(report);
    // The report, too, has one window, which a second click finds again.
    Click("btn_email_report");
    EXPECT_EQ(FindInWindows("email_statistic"), report);

    // Ben's window, Ann's and the report are all open here and have to close with the account.
    account.reset();
    EXPECT_SOON(newest() || FindInWindows("email_statistic"), false);
}

TEST_F(Correspondents, AnotherAccountShowsItsOwn) {
    Put({.from = "Mine <mine@booking.com>"});
    Begin(1);
    ZQ::Testing::Click(categories[Said("Category Travel")]);
    EXPECT_SOON(members.Titles(), {L"Mine"});

    // The letter is put in before the account starts, so that it is there when the mail is first
    // fetched.
    Letter{.from = "Theirs <theirs@booking.com>"}.PutInto(Server(), "second." + user);
    const ServerAccount other(Server(), "second." + user);
    // The change of account puts the members of the first one's category away, so Travel has to be
    // opened anew and must not show Mine.
    EXPECT_SOON(Control("email_contactgroup_listview_part")->GetVisible(), 0);
    Click("cbx_dialoga_group");
    ZQ::Testing::Click(categories[Said("Category Travel")]);
    EXPECT_SOON(members.Titles(), {L"Theirs"});
}

} // namespace
