/*
 * Searches mail by keyboard and mouse as a person would, against a test server. A typed text
 * becomes a token, the tokens together make a query that is announced through the global
 * notifications, and the result comes back later into the mail list. The tests watch both ends,
 * the query at once and the rows with waiting, and also where the keyboard focus goes and which
 * page a search leads back to. A search finds only what is already indexed, so the index is
 * awaited before a query relies on it.
 */
#include "tests/Postwerk/main/MainWindow.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/desktop/hotkey/FormHotkeyActions.h"
#include "Postwerk/desktop/hotkey/HotKeyMapping.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "tests/mailwire/servers/RefusingProxy.h"
#include "tests/sample/SampleMail.h"

#include <atomic>
#include <boost/algorithm/string/replace.hpp>

using namespace Varnu;
using namespace ZQ::Testing;
using namespace ZQ::Types;
using Query = UI::IGlobalNotificationManager::query_t;

namespace {

// Starts with three mails signed in, listed and indexed. "hall" stands in the text of two of them,
// and Ben is the sender of one but is merely mentioned in another, so that a search by sender can
// be told from one by word.
class Search : public MainWindow {
protected:
    Search() {
        Put({.from = "Ben Example <ben@example.org>", .subject = "Rooms", .text = "The large hall is ours."});
        Put({.subject = "会议记录", .text = "附上今天的预算报告。", .starred = true});
        Put({.subject = "Lunch",
             .text = "Ask Ben about the hall.",
             .files = {{"menu.pdf", "application/pdf", "%PDF"}}});
        SignIn();
        EXPECT_SOON(list.Titles().size(), 3u);
        // Rows appear before their summaries, so the count of rows alone does not show that the
        // texts have come.
        EXPECT_SOON(std::ranges::count(list.TextsOf("email_summary"), Said("loading...")), 0);
        AwaitIndex("hall", 2);
        AwaitIndex("预算", 1);
    }

    // Also used in the middle of a search, where it drops the tokens and starts afresh.
    void Begin() { UI::CallFormAction(form, &UI::IMainFormHotkeyAction::FocusToSearch); }
    // Goes down that many hints.
    static void Enter(const std::wstring& text, int hint = 0) {
        Type(text);
        for (int i = 0; i < hint; ++i)
            PressKey(KeyDown);
        PressKey(KeyReturn);
    }

    std::vector<Query> asked;

private:
    // Declared after the list it fills: that list exists before the first query can arrive and
    // outlives this member.
    const UI::CTypedNotifyWrapper m_asked = G::GlobalNotificationManager()->onSearchEMail.Add(
        [this](const Query& query) { asked.push_back(query); });
};

// The hint picks the kind of token: none taken means a keyword, one down the subject, four down
// the sender for "ben", five down the attachment for "menu". The blanks around " hall " are
// dropped.
TEST_F(Search, FindsByEachKindOfToken) {
    const struct {
        const wchar_t* typed;
        int hint;
        Query query;
        Texts found;
    } cases[] = {
        {L" hall ", 0, {{"keyword", "hall"}}, {L"Lunch", L"Rooms"}},
        {L"预算", 0, {{"keyword", "预算"}}, {L"会议记录"}},
        {L"room", 1, {{"subject", "room"}}, {L"Rooms"}},
        {L"ben", 4, {{"from", "ben@example.org"}}, {L"Rooms"}},
        {L"menu", 5, {{"attachment", "menu"}}, {L"Lunch"}},
    };
    for (const auto& search : cases) {
        Begin();
        Enter(search.typed, search.hint);
        // Checked without waiting, because the query is announced while the key is being handled;
        // only the rows come later.
        EXPECT_EQ(asked.back(), search.query);
        EXPECT_SOON(list.Titles(), search.found);
    }
}

TEST_F(Search, TokensNarrowItAndTheLastOneLeadsBack) {
    // Only one mail has a star, and it does not contain "hall". The search therefore reaches
    // beyond the folder, and the way back can be seen by that one row.
    Click("star");
    Click("old_search_frame_layout");
    Enter(L"hall");
    Enter(L"large");
    // Two keywords are joined into one condition, and both must match: "Lunch" has the hall but
    // not "large".
    EXPECT_EQ(asked.back(), (Query{{"keyword", "hall large"}}));
    EXPECT_SOON(list.Titles(), {L"Rooms"});
    ZQ::Testing::Click(list[L"Rooms"]);
    // Time for a late move of the focus back to the search field, which must not happen.
    Pause(400);
    EXPECT_TRUE(Control("email_list")->HasFocus());

    Click("filter_edit");
    // In an empty field Backspace takes the last token, "large", so "hall" finds its two mails
    // again.
    PressKey(KeyBackspace);
    EXPECT_SOON(list.Titles(), {L"Lunch", L"Rooms"});
    // The button on the last token ends the search as well and brings back the starred mail.
    ZQ::Testing::Click(Control("search_token_list")->FindChild("btn"));
    EXPECT_SOON(list.Titles(), {L"会议记录"});
    EXPECT_SOON(Control("new_search_frame_layout")->GetVisible(), 0);

    Begin();
    Enter(L"large");
    EXPECT_SOON(list.Titles(), {L"Rooms"});
    // Starting again drops the old result at once, before anything is typed.
    Begin();
    EXPECT_SOON(list.Titles(), {L"会议记录"});
    EXPECT_TRUE(Control("filter_edit")->HasFocus());
}

TEST_F(Search, TheKeyboardStaysWhereItIsTakenJustAfterAToken) {
    // Posted, not called, so the focus moves just after the token has been handled, as if the
    // person had clicked at that moment.
    const auto heard = G::GlobalNotificationManager()->onSearchEMail.Add(
        [this](const Query&) { UILoop::Post([this] { Control("email_list")->SetFocus(); }); });
    Begin();
    Enter(L"hall");
    Pause(400);
    EXPECT_TRUE(Control("email_list")->HasFocus());
}

TEST_F(Search, GoesOnToTypeAfterTheLastTokenIsTakenBack) {
    Begin();
    Enter(L"hall");
    PressKey(KeyBackspace);
    EXPECT_SOON(list.Titles().size(), 3u);
    Pause(200);
    // No Begin here: the field must still have the keyboard for these letters to reach it.
    Enter(L"large");
    EXPECT_SOON(list.Titles(), {L"Rooms"});
}

TEST_F(Search, WhoLeavesItForAFolderHasTheKeyboardThere) {
    for (const char* const folder : {"star", "email_tab"}) {
        Begin();
        Enter(L"hall");
        EXPECT_SOON(list.Titles(), {L"Lunch", L"Rooms"});
        Click(folder);
        Pause(200);
        EXPECT_TRUE(Control("email_list")->HasFocus()) << folder;
    }
}

TEST_F(Search, MarksNothingMoreInTheMailsOfWhoHasLeftIt) {
    Query marked;
    // Keeps the conditions of the latest result. Leaving the search announces an empty set, and
    // does so within the click, so the check after it does not wait.
    const auto heard = G::GlobalNotificationManager()->onSearchEMailFinish.Add(
        [&](const auto& result) { marked = result.conditions; });
    for (const char* const place : {"star", "email_tab", "draft"}) {
        Begin();
        Enter(L"hall");
        EXPECT_SOON(marked.size(), 1u);
        Click(place);
        EXPECT_THAT(marked, testing::IsEmpty()) << place;
    }
}

TEST_F(Search, DownOpensTheFirstWhereNoneIsSelected) {
    Begin();
    PressKey(KeyDown);
    EXPECT_TRUE(Control("email_list")->HasFocus());
    // Nothing was selected before, so the first row is taken and not the one after it.
    EXPECT_EQ(list.Selected(), Texts{list.Titles().front()});
}

TEST_F(Search, DownLeadsIntoTheListAndIntoWhatWasFound) {
    const Texts rows = list.Titles();
    ZQ::Testing::Click(list[rows[0]]);
    Begin();
    PressKey(KeyDown);
    EXPECT_TRUE(Control("email_list")->HasFocus());
    EXPECT_EQ(list.Selected(), Texts{rows[0]}); // the next one would count as read
    Begin();
    Enter(L"hall");
    EXPECT_SOON(list.Titles(), {L"Lunch", L"Rooms"});
    // The first press enters the result at "Lunch", the second goes on to "Rooms".
    PressKey(KeyDown);
    PressKey(KeyDown);
    EXPECT_TRUE(Control("email_list")->HasFocus());
    EXPECT_SOON(list.Selected(), {L"Rooms"});
}

TEST_F(Search, ACorrectionThatReachesTheListDeletesNothing) {
    // Without the hotkeys the Delete key would do nothing, and the last check could not succeed.
    HotKeyNS::CHotKeyMapping::GetInstance()->Init();
    int deleted = 0;
    // Counts the mails named when the list moves its selection on, which is how the test notices a
    // deletion.
    const auto heard = (*account)->UINotifyManager()->onEMailListViewSelectNext.Add(
        [&](const auto& mailIds) { deleted += int(mailIds.size()); });
    Begin();
    Enter(L"hall");
    EXPECT_SOON(list.Titles(), {L"Lunch", L"Rooms"});
    PressKey(KeyDown);
    // The hit must be open first; otherwise Backspace might come too early to do any harm.
    EXPECT_SOON(Control("tab_reply")->IsEnabled(), true);
    PressKey(KeyBackspace);
    EXPECT_EQ(deleted, 0);
    PressKey(KeyDelete);
    EXPECT_EQ(deleted, 1);
}

TEST_F(Search, AHitThatIsDeletedSaysSoUntilItIsGoneForGood) {
    Begin();
    Enter(L"large");
    // A hit in the inbox names no folder; after the deletion the row stays and names the trash.
    EXPECT_SOON(list.TextsOf("email_contactgroup"), {L""});
    ZQ::Testing::Click(list[L"Rooms"]);
    EXPECT_SOON(Control("tab_reply")->IsEnabled(), true);
    UI::CallFormAction(form, &UI::IMainFormHotkeyAction::DeleteMailInForm);
    EXPECT_SOON(list.TextsOf("email_contactgroup"), {Said("EMailBoxTypeTrash")});
    ZQ::Testing::Click(list[L"Rooms"]);
    // The button changes its wording for a mail in the trash. Waiting for that makes sure that the
    // second deletion is the final one, which asks first.
    EXPECT_SOON(Shown("tab_delete"), Said("Delete Permanent"));
    AnswerMessageBox(kYes);
    UI::CallFormAction(form, &UI::IMainFormHotkeyAction::DeleteMailInForm);
    EXPECT_SOON(list.Titles(), Texts{});
    EXPECT_SOON(Control("tab_reply")->IsEnabled(), false);
}

TEST_F(Search, TakesAHitOutOfSpam) {
    Begin();
    Enter(L"large");
    RightClick(list[L"Rooms"]);
    Pick("Mark as spam");
    // The server is asked, because the row stays among the hits wherever its mail lies.
    EXPECT_SOON(OnServer("Junk"), {"Rooms"});
    RightClick(list[L"Rooms"]);
    EXPECT_FALSE(MenuHas("Mark as spam"));
    Pick("Not spam");
    EXPECT_SOON(OnServer("Junk"), {});
}

// Who has got a copy of a friend's mail can name it as the one that he answers.
TEST_F(Search, AStrangersHitThatIsThrownAwayTakesNoFriendsFiledMailAlong) {
    const auto put = [&](const char* folder, const std::string& head) {
        Server().Save(user, folder, head + "\n\nText\n");
    };
    // The person has written to both Priya and Eve, so having been written to does not tell the
    // friend from the stranger.
    put("Sent", "From: " + user + "\nTo: priya@example.org\nSubject: Hello");
    put("Sent",
        "From: " + user + "\nTo: eve@evil.example\nSubject: No, thanks\nIn-Reply-To: <offer@evil.example>");
    for (const std::string id : {"a", "b"})
        put("Archive", "From: priya@example.org\nSubject: Contract " + id + "\nMessage-ID: <" + id + "@x>");
    // Opening both folders brings their mails in before Eve's arrive, so that her references find
    // something to join.
    for (const auto& [folder, mails] : {std::pair("sent", 2u), {"allmail", 2u}}) {
        Click(folder);
        EXPECT_SOON(list.Titles().size(), mails);
    }
    // Each of Eve's mails refers to one of Priya's by its Message-ID, "a@x" or "b@x", and so
    // claims a place in that conversation.
    for (const std::string id : {"a", "b"})
        put("INBOX", "From: eve@evil.example\nSubject: Sneakers " + id + "\nReferences: <" + id + "@x>");
    Click("email_tab");
    // The three mails of the fixture and Eve's two.
    EXPECT_SOON(list.Titles().size(), 5u);
    AwaitIndex("sneakers", 2);
    Begin();
    Enter(L"sneakers");
    EXPECT_SOON(list.Titles(), {L"Sneakers b", L"Sneakers a"});
    // One mail goes by the menu and the other by the toolbar, as both ways must spare Priya's.
    RightClick(list[L"Sneakers a"]);
    Pick("Move to Trash");
    EXPECT_SOON(OnServer("Trash"), {"Sneakers a"});
    ZQ::Testing::Click(list[L"Sneakers b"]);
    EXPECT_SOON(Control("tab_reply")->IsEnabled(), true);
    Click("tab_delete");
    EXPECT_SOON(OnServer("Trash"), {"Sneakers a", "Sneakers b"});
    EXPECT_EQ(OnServer("Archive"), (std::vector<std::string>{"Contract a", "Contract b"}));
    EXPECT_SOON(list.Titles(), {L"Contract b", L"Contract a"}); // which another press would mean
}

TEST_F(Search, LeavesTheCalendarForTheMailThatItFindsAndComesBack) {
    // GetAction gives an untyped pointer, so the name asked for and the type of the cast have to
    // match.
    const auto isMarked = [&] {
        return static_cast<ZQ::UI::ICheckableAction*>(Control("btn_calendar")->GetAction("ICheckableAction"))
            ->IsChecked();
    };
    Click("btn_calendar");
    Begin();
    Enter(L"large");
    EXPECT_SOON(list.Titles(), {L"Rooms"});
    EXPECT_FALSE(isMarked());
    EXPECT_SOON(Shown("list_action_msg_text"), Said("search_finds_mail"));
    ZQ::Testing::Click(list[L"Rooms"]);
    EXPECT_EQ(Control("email_toolbar")->GetVisible(), 1);

    // Without tokens the search is over, and the page from which it was started returns at once.
    ZQ::Testing::Click(Control("search_token_list")->FindChild("btn"));
    EXPECT_EQ(UI::CMainUISwitchMonitor::GetShowingType(), UI::view_calendar);
    EXPECT_TRUE(isMarked());
}

// "Nothing here" alone would be taken for the truth. Nor does the hint go while somebody reads it.
TEST_F(Search, NamesALargeFolderThatItDoesNotKnowYet) {
    Server().Fill(user + "/.Archive", 501,
                  [](int i) { return "Subject: Filed " + std::to_string(i) + "\n\nA few words.\n"; });
    const std::wstring hint = AnyFormatString(Said("search_lacks_folder").c_str(), Said("Archive_menu"));
    const auto isHintedAt = [&] { return Shown("search_note") == hint; };
    // Searches anew in each round, for up to 5 seconds each and 60 in all, since an answer once
    // given may not change by itself.
    EXPECT_TRUE(WaitFor(
        [&] {
            Begin();
            Enter(L"filed");
            return WaitFor(isHintedAt, 5000); // a slow machine may have asked for the folders before
        },
        60'000));
    Pause(4000);
    EXPECT_EQ(Shown("search_note"), hint);
    // Opening the folder takes the hint away and gets its mails indexed, after which the same
    // search finds them with no hint.
    Click("allmail");
    EXPECT_EQ(Shown("search_note"), L"");
    AwaitIndex("filed", 501);
    Begin();
    Enter(L"filed");
    EXPECT_SOON(list.Titles().empty(), false);
    EXPECT_EQ(Shown("search_note"), L"");
}

// On a new computer, "Nothing here" would be taken for the loss of a mail of years ago.
TEST_F(MainWindow, ASearchSaysThatTheInboxIsStillComing) {
    Server().Fill(user, 501,
                  [](int i) { return "Subject: Filed " + std::to_string(i) + "\n\nA few words.\n"; });
    // Atomic, because the proxy may read it on another thread while the test clears it. It is
    // declared before the proxy that refers to it and so outlives it.
    std::atomic<bool> isBusy = true;
    // Hides the server's offer of encryption behind as many letters, eight for eight. The
    // connection stays in plain text, so the next proxy can read the commands.
    const Proxy plain(Server().GetPort(),
                      [](std::string& reply) { boost::replace_all(reply, "STARTTLS", "XXXXXXXX"); });
    // The program talks to this one, which talks to the plain one. While busy it refuses each
    // FETCH but lets the rest pass, so the folders become known and their mails do not.
    const RefusingProxy line(plain.GetPort(), "NO [INUSE] Locked", [&](const std::string& command) {
        return isBusy && command.find(" FETCH ") != command.npos;
    });
    PluginNS::EMailDomainInfo servers;
    servers.imapAddress = "127.0.0.1:" + std::to_string(line.GetPort());
    account.emplace(servers, user);
    // A known trash folder shows that the folders have arrived; without them the search would test
    // something else.
    ASSERT_TRUE(WaitFor([&] { return FolderId(PluginNS::folder_trash) != 0; }));
    const auto search = [&] {
        UI::CallFormAction(form, &UI::IMainFormHotkeyAction::FocusToSearch);
        Type(L"filed");
        PressKey(KeyReturn);
    };
    search();
    EXPECT_SOON(Shown("search_note"), Said("search_lacks_older"));
    // From here on the mails come through, and the same search finds them without the note.
    isBusy = false;
    AwaitIndex("filed", 501);
    search();
    EXPECT_SOON(list.Titles().empty(), false);
    EXPECT_EQ(Shown("search_note"), L"");
}

TEST_F(Search, KeepsItsWordsWhenTheOpenMailIsMovedElsewhere) {
    ZQ::Testing::Click(list[L"Rooms"]);
    EXPECT_SOON(Control("tab_reply")->IsEnabled(), true);
    Click("old_search_frame_layout");
    // Typed but not entered, so it is no token yet and would be lost if the field were cleared.
    Type(L"lunch with");
    const auto mails = (*account)->AppRes()->EMailInfoManager();
    int id = 1;
    // Ids are tried upwards from 1. The loop ends because the fixture has put a mail with this
    // subject.
    while (mails->GetEMail(id)->GetSubject() != L"Rooms")
        ++id;
    (*account)->AppRes()->EMailActionManager()->MoveToTypedFolder( // without a word to the list
        PluginNS::folder_allmail, FolderId(PluginNS::folder_inbox), {PluginNS::CEMailContentBeanID(id)});
    EXPECT_SOON(list.Titles().size(), 2u);
    EXPECT_SOON(Control("tab_reply")->IsEnabled(), false);
    EXPECT_STREQ(Control("filter_edit")->GetText(), L"lunch with");
}

TEST_F(Search, ShowsEveryHitOfManyPages) {
    PutFillerMail(Server(), user, 130);
    list[L"Note 130 on the schedule"];
    AwaitIndex("note", 130);
    Begin();
    Enter(L"note");
    ZQ::Testing::Click(list[L"Note 130 on the schedule"]);
    // The list grows page by page, so End has to be pressed again as rows arrive. The oldest note
    // must then be there exactly once.
    EXPECT_TRUE(WaitFor([&] {
        PressKey(ZQ::Testing::KeyEnd);
        return std::ranges::count(list.Titles(), L"Note 1 about the order") == 1;
    }));
}

TEST_F(Search, ALateResultLeavesAnotherFolderAlone) {
    bool finished = false;
    const auto heard =
        G::GlobalNotificationManager()->onSearchEMailFinish.Add([&](const auto&) { finished = true; });
    // Announced directly, without the field, so that nothing else runs between the query and the
    // change of page.
    G::GlobalNotificationManager()->onSearchEMail.Fire({{"keyword", "hall"}});
    UI::CMainUISwitchMonitor::Show(UI::view_outbox); // before any task can bring the result
    Click("email_tab");
    Pause(500);
    // All three mails of the inbox, not the two hits for "hall"; the result is dropped and not
    // even announced.
    EXPECT_EQ(list.Titles().size(), 3u);
    EXPECT_FALSE(finished);
}

TEST_F(Search, OnTheAddressBookPageItAsksTheAddressBook) {
    Query query;
    const auto heard =
        G::GlobalNotificationManager()->onSearchAddrBook.Add([&](const Query& q) { query = q; });
    UI::CMainUISwitchMonitor::Show(UI::view_addrbook);
    EXPECT_FALSE(UI::CMainUISwitchMonitor::IsShowEmail());
    Begin();
    Enter(L"ann");
    // Typed without Begin, so "ann" stays as a token and the query holds both.
    Type(L"team");
    // Up from the field goes to the last hint, which here is the label.
    PressKey(KeyUp);
    PressKey(KeyReturn);
    EXPECT_EQ(query, (Query{{"person", "ann"}, {"label", "team"}}));
    EXPECT_THAT(asked, testing::IsEmpty());
}

} // namespace
