/*
 * Opens mails, conversations, correspondents, meetings and attachments in windows of their own and
 * checks what these show, which mails a delete means, when mail counts as read and that closing
 * loses no reply. A test stores or syncs its data, opens a window, takes it by its id and asks the
 * page in the control "email_content" by script until the expected answer comes. A frame in such a
 * page holds the body of a mail, so waiting for a frame means waiting for the mail. The tests of
 * the fixture write straight into a store, while those named MailWindow sync with an IMAP server
 * to see where mails end up.
 */
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/calendar/ui/EventForm.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/desktop/hotkey/FormHotkeyActions.h"
#include "Postwerk/desktop/hotkey/HotKeyMapping.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/page/PageAddress.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/ui/attachment/AttachmentDataProvider.h"
#include "Postwerk/email/ui/attachment/AttachmentDownloadForm.h"
#include "Postwerk/email/ui/correspondent/DialogaManager.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"
#include "Postwerk/email/ui/reading/SimpleChromeForm.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/json11/Json.h"
#include "platform/viewkit/TestingPresence.h"
#include "tests/Postwerk/reading/StoredMail.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/ViewkitBrowser/Renderers.h"
#include "tests/mailwire/servers/Dovecot.h"

#include <signal.h>

using namespace Varnu;
using namespace Varnu::PluginNS;
using testing::ElementsAre;

namespace {

// The window must exist at the time of the call, since it is looked up once and only its becoming
// visible is waited for. A failure is recorded but doesn't end the test.
CMiniComPointerT<ZQ::UI::INativeWindow> WaitForWindow(const std::string& id) {
    const auto window = WindowWithId(id);
    EXPECT_TRUE(window && WaitFor([&] { return window->GetShowState() != ZQ::UI::ShowHidden; }));
    return window;
}

class Windows : public StoredMailTest {
protected:
    PageProbe OpenInWindow(int mailId) const {
        DisplayEMailInForm(account.Context(), GroupOf(mailId), inbox);
        PageProbe page(WaitForWindow("email_form")->FindControl("email_content"));
        EXPECT_TRUE(page.Becomes("frames().length", "1"));
        return page;
    }

    // Clicks into the field for a reply, and does this before the page hears of the click.
    static PageProbe WhileItsPageStands(ZQ::UI::INativeWindow* window, int milliseconds,
                                        const std::function<void()>& act) {
        PageProbe page(window->FindControl("email_content"));
        EXPECT_TRUE(page.Becomes("frames().length", "1"));
        // The place of the field is asked for before the renderers are stopped, because a stopped
        // one couldn't answer. Clicks and keys that come after SIGSTOP wait until the page runs
        // again.
        const auto field = page.PlaceOf("$('textarea')");
        const auto signalAll = [renderers = OwnRenderers()](int signal) {
            for (const pid_t renderer : renderers)
                kill(renderer, signal);
        };
        signalAll(SIGSTOP);
        ClickAt(window, field.x, field.y);
        act();
        // The renderers go on from the UI loop and not after a sleep here, so the application
        // keeps running while its page stands. Even with 0 milliseconds that comes after act() has
        // returned. The process ids were copied, so those that were stopped are those that
        // continue.
        UILoop::DelayPost([=] { signalAll(SIGCONT); }, milliseconds);
        return page;
    }

    std::string KeptReply(int mailId) const {
        // A missing key reads as an empty string, so "" is the result when no reply is kept.
        return account.Services().EMailReplyManager()->FindKeptReply({mailId})["body"].string_value();
    }

    // Gives the mails that it means.
    std::vector<int> DeleteIn(ZQ::UI::INativeWindow* window) {
        account.Services().EMailFolderMapping()->SyncFromDb();
        std::vector<int> leaving;
        // The event is expected within the action itself: the list is returned without a wait, and
        // stays empty if no event came.
        const auto heard = account.Context()->UINotifyManager()->onEMailListViewSelectNext.Add(
            [&](const auto& mailIds) { leaving = mailIds; });
        UI::CallFormAction(static_cast<UI::CXmlForm*>(window->GetOwner()),
                           &UI::IMainFormHotkeyAction::DeleteMailInForm);
        return leaving;
    }

    // Types a reply in this window and closes it, while its page stands.
    void ExpectLastKeys(const char* windowId, int mailId, int busy) const {
        const auto window = WaitForWindow(windowId);
        WhileItsPageStands(window.Get(), busy, [&] {
            Type(L"last words");
            window->Close(0);
        });
        // The window has to outlast Close(0) until the page runs again and has told it the text,
        // so the reply is looked up only after the window has gone.
        EXPECT_TRUE(WaitFor([&] { return CountWindows(windowId) == 0; }));
        EXPECT_EQ(KeptReply(mailId), "last words");
    }
};

// The first text of each row in sight.
std::vector<std::wstring> RowNames(ZQ::UI::INativeWindow* window) {
    Settle();
    std::vector<std::wstring> names;
    for (const std::wstring& name : AccessibleNames(window))
        if (name.starts_with(L"row: "))
            names.push_back(name.substr(5, name.find_first_of(L" ,", 5) - 5));
    return names;
}

} // namespace

TEST_F(Windows, AConversationAndEachOfItsMailsHaveOneWindowEach) {
    const auto ids = AddConversation(3);
    account.Context()->EMailAccountManager()->SetExtraInfo("Sam");
    DisplayEMailInForm(account.Context(), GroupOf(ids[0]), inbox);
    // Folder 0 with a list of mails still means the same conversation, so no further window may
    // open. Neither may one open for the id 999 below, which no mail here has.
    DisplayEMailInFormEx(account.Context(), GroupOf(ids[0]), 0, {ids[0]});
    const auto whole = WaitForWindow("email_form");
    DisplaySingleEMailInForm(account.Context(), ids[0]);
    DisplaySingleEMailInForm(account.Context(), 999);
    const auto single = WaitForWindow("email_form");
    EXPECT_EQ(CountWindows("email_form"), 2);
    EXPECT_TRUE(single->IsForeground());
    DisplayEMailInForm(account.Context(), GroupOf(ids[0]), inbox);
    Settle();
    EXPECT_TRUE(whole->IsForeground()); // at once, or it could cover what the person opens next
    EXPECT_STREQ(whole->GetTitle(), L"Re: Subject");
    EXPECT_STREQ(single->GetTitle(), L"Subject");
    // The address is made from the test's own name in lower case, hence "aconv".
    EXPECT_THAT(std::wstring(whole->FindControl("account_info")->GetText()),
                testing::StartsWith(L"Sam <aconv"));

    // Joins the number of mails, that of headings and counters, and the texts of the bodies that
    // are open. "3 2 mail 3" is three mails under a heading with a counter, with only the newest
    // unfolded. A mail alone has no counter, hence "1 1 mail 1".
    const std::string shown = "[$$('.mail').length, $$('h1, .count').length, ...frames().map(frame => "
                              "frame.body.innerText)].join(' ')";
    const PageProbe page(whole->FindControl("email_content"));
    EXPECT_TRUE(page.Becomes(shown, "3 2 mail 3"));
    page.SavePictures("window");
    EXPECT_TRUE(PageProbe(single->FindControl("email_content")).Becomes(shown, "1 1 mail 1"));

    // Takes away the window of this one mail, while the conversation still has two mails and keeps
    // its own until the account's context is deleted.
    account.Write([&](StoreAccount::Store& store) { store.GetEMailContent(ids[0]).Delete(); });
    EXPECT_TRUE(WaitFor([] { return CountWindows("email_form") == 1; }));
    G::GlobalNotificationManager()->onContextDeleted.Fire(account.Context()->GetContextId());
    EXPECT_TRUE(WaitFor([] { return CountWindows("email_form") == 0; }));
}

// As an invitation that is opened from the calendar, and a guest's answer in its conversation.
TEST_F(Windows, AMailAloneStandsUnderItsOwnSubject) {
    const int invitation = Add("Come at noon.", "Lunch");
    // In the same group, but with another subject, so a heading taken from this latest mail would
    // read "Declined: Lunch".
    account.AddMail({inbox, "Declined: Lunch", "ben@example.org", 1, GroupOf(invitation), "No."});
    DisplaySingleEMailInForm(account.Context(), invitation);
    const auto window = WaitForWindow("email_form");
    EXPECT_TRUE(PageProbe(window->FindControl("email_content")).Becomes("$('h1').innerText", "Lunch"));
    window->Close(1);
}

TEST_F(Windows, DeleteMeansWhatLiesInTheFolderThatThePersonComesFrom) {
    const int question = Add("Which day?"), group = GroupOf(question), sent = account.AddFolder("Sent", 2);
    const int answer = account.AddMail({.folderId = sent, .flags = 1, .groupId = group, .text = "Monday"});
    account.Services().EMailFolderMapping()->SyncFromDb();
    std::vector<int> leaving;
    const auto heard = account.Context()->UINotifyManager()->onEMailListViewSelectNext.Add(
        [&](const auto& mailIds) { leaving = mailIds; });
    DisplayEMailInForm(account.Context(), group, sent);
    const auto window = WaitForWindow("email_form");
    const PageProbe page(window->FindControl("email_content"));
    EXPECT_TRUE(page.Becomes("$$('.mail').length", "2"));
    auto* const form = static_cast<UI::CXmlForm*>(window->GetOwner());
    // One window serves all three rounds, and opening it again only tells it another folder: from
    // the inbox the question is meant, from "Sent" the answer, and with 0 both.
    for (const auto& [folder, mails] :
         {std::pair(inbox, std::vector{question}), std::pair(0, std::vector{answer, question}),
          std::pair(sent, std::vector{answer})}) {
        DisplayEMailInForm(account.Context(), group, folder);
        UI::CallFormAction(form, &UI::IMainFormHotkeyAction::DeleteMailInForm);
        // The exchange empties the list, so a round in which no event comes fails instead of
        // passing with the ids of the one before.
        EXPECT_THAT(std::exchange(leaving, {}), testing::UnorderedElementsAreArray(mails)) << folder;
    }
    window->Close(1);
}

TEST_F(Windows, DeleteAsksInTheTrash) {
    const int trash = account.AddFolder("Trash", 4);
    const int mail = account.AddMail({.folderId = trash, .flags = 1, .text = "mail"});
    account.Services().EMailFolderMapping()->SyncFromDb();
    DisplayEMailInForm(account.Context(), GroupOf(mail), trash);
    const auto window = WaitForWindow("email_form");
    // Set before the action, because the question comes up during it. 1 refuses here, whereas 0
    // confirms in the test that deletes with Shift, so the window must stay.
    AnswerMessageBox(1);
    UI::CallFormAction(static_cast<UI::CXmlForm*>(window->GetOwner()),
                       &UI::IMainFormHotkeyAction::DeleteMailInForm);
    EXPECT_TRUE(WaitFor([] { return !TakeMessages().empty(); }));
    EXPECT_EQ(CountWindows("email_form"), 1);
    window->Close(1);
}

TEST_F(Windows, MailThatComesBehindAnotherWindowOrToAnEmptyDeskIsReadLater) {
    const int first = Add("first");
    const PageProbe page = OpenInWindow(first);
    const auto window = WindowWithId("email_form");
    UI::IAttachmentDownloadFormAction::ShowBigDownloadForm(account.Context());
    const auto other = WaitForWindow("attachment_manager");
    int latest = AddAnswer(first, "second", "cleo@example.org", 0);
    EXPECT_TRUE(page.Becomes("frames().length", "2"));
    // The id is captured by reference, so the same check asks about the third mail once that has
    // been added.
    const auto isRead = [&] { return account.Services().EMailInfoManager()->GetEMail(latest)->IsReaded(); };
    // This wait is meant to run out: for two seconds the mail must stay unread, although the page
    // already shows it.
    EXPECT_FALSE(WaitFor(isRead, 2'000));
    LeaveTheDesk(); // for another program
    other->Close(1);
    window->SetForeground();
    EXPECT_TRUE(WaitFor(isRead));

    LeaveTheDesk();
    latest = AddAnswer(first, "third", "cleo@example.org", 0);
    EXPECT_TRUE(page.Becomes("frames().length", "3"));
    EXPECT_FALSE(WaitFor(isRead, 2'000));
    // No other window covers this one now, so what was missing is a person, and the moving mouse
    // shows that one is back.
    MoveMouseTo(window.Get(), 20, 20);
    EXPECT_TRUE(WaitFor(isRead));
    window->Close(1);
}

TEST_F(Windows, DeleteMeansAnAnswerThatWasInSightWhileAnotherProgramWasUsed) {
    const int question = Add("question");
    const PageProbe page = OpenInWindow(question);
    const auto window = WindowWithId("email_form");
    LeaveTheDesk();
    const int answer = AddAnswer(question, "answer", "cleo@example.org", 0);
    // The placeholder names the person whom a reply would go to, so it shows that the page has
    // taken in the answer. The mail must still be unread after that, or the test would show
    // nothing about unread mail.
    EXPECT_TRUE(page.Becomes("$('textarea').placeholder.includes('cleo')", "true")); // it has been in sight
    EXPECT_FALSE(account.Services().EMailInfoManager()->GetEMail(answer)->IsReaded());
    EXPECT_THAT(DeleteIn(window.Get()), testing::UnorderedElementsAre(question, answer));
    window->Close(1);
}

TEST_F(Windows, DeleteMeansAnAnswerThatWasReadOnThePhoneAndMarkedAsUnread) {
    // The empty lines push the answer below the visible part, so it doesn't become read by being
    // seen.
    const int question = Add(std::string(200, '\n') + "question");
    const PageProbe page = OpenInWindow(question);
    const auto window = WindowWithId("email_form");
    const int answer = AddAnswer(question, "answer", "cleo@example.org", 0);
    EXPECT_TRUE(page.Becomes("document.body.innerText.includes('cleo')", "true"));
    // Sets the mail to read and then to unread. Each state is awaited, or the second could replace
    // the first before the manager had seen it.
    for (const int flags : {1, 0}) {
        account.Write([&](StoreAccount::Store& store) {
            auto mail = store.GetEMailContent(answer);
            mail->SetFlags(flags);
            mail.Update();
        });
        EXPECT_TRUE(WaitFor([&] {
            return account.Services().EMailInfoManager()->GetEMail(answer)->IsReaded() == (flags == 1);
        }));
    }
    EXPECT_THAT(DeleteIn(window.Get()), testing::UnorderedElementsAre(question, answer));
    window->Close(1);
}

TEST_F(Windows, ClosesWithTheLastKeysOfAReplyHoweverBusyItsPageIs) {
    // The keys and the closing race each other, so the short case is repeated, and in the last
    // round the page stands for three seconds. Each round has a mail of its own, so that a reply
    // kept in an earlier one can't satisfy the check.
    for (const int busy : {0, 0, 0, 3000}) { // milliseconds
        const int mail = Add("question");
        DisplayEMailInForm(account.Context(), GroupOf(mail), inbox);
        ExpectLastKeys("email_form", mail, busy);
    }
}

// It was kept as a draft, and nobody got it.
TEST_F(Windows, CloseOnceTheReplyHasGoneThatWasSentJustBefore) {
    const int mail = Add(Html("question<style>i{color:red}</style>"));
    DisplayEMailInForm(account.Context(), GroupOf(mail), inbox);
    const auto window = WaitForWindow("email_form");
    WhileItsPageStands(window.Get(), 0, [&] {
        // Typing, sending and closing all happen before the page gets the first key, so the window
        // has to wait until the page has dealt with them in this order.
        Type(L"Fine");
        PressKey(ZQ::Types::KeyReturn, Ctrl);
        window->Close(0);
    });
    EXPECT_TRUE(WaitFor([] { return CountWindows("email_form") == 0; }));
    // A reply that was sent must not be kept as well.
    EXPECT_EQ(KeptReply(mail), "");
}

TEST_F(Windows, CloseAtOnceWhenTheirPageEndsMeanwhile) {
    for (const std::string& text : {std::string("question"), Html("<p style=\"color:red\">question</p>")}) {
        OpenInWindow(Add(text));
        const auto window = WindowWithId("email_form");
        const auto signalAll = [renderers = OwnRenderers()](int signal) {
            for (const pid_t renderer : renderers)
                kill(renderer, signal);
        };
        // Stopped first, the page can't answer the closing window; killed 100 milliseconds later,
        // it never will. So the window is already waiting when it has to notice that its page has
        // ended.
        signalAll(SIGSTOP);
        window->Close(0);
        UILoop::DelayPost([=] { signalAll(SIGKILL); }, 100);
        bool isLate = false;
        // The window must go within eight seconds, however long WaitFor itself would be patient.
        // The scope is declared after the flag that its post writes to, and so is destroyed before
        // it.
        const UIPostScope patience(UILoop::DelayPost([&] { isLate = true; }, 8'000));
        EXPECT_TRUE(WaitFor([] { return CountWindows("email_form") == 0; }));
        EXPECT_FALSE(isLate) << text;
    }
}

TEST_F(Windows, OfACorrespondentClosesWithTheLastKeysOfAReply) {
    const int mail = Add("question");
    // The window is opened by an address, yet its reply is kept under the id of the mail that it
    // shows.
    account.Services().DialogaManager()->popupOneChat("ann@example.org");
    ExpectLastKeys("dialoga_form", mail, 0);
}

// Whoever puts a quit off may ask for it again, and is heard only when the first question is over.
TEST_F(Windows, LetNothingHappenWhileAQuitIsPutOff) {
    const int mail = Add("question");
    DisplayEMailInForm(account.Context(), GroupOf(mail), inbox);
    account.Services().DialogaManager()->popupOneChat("ann@example.org");
    for (const char* id : {"email_form", "dialoga_form"})
        EXPECT_TRUE(
            PageProbe(WaitForWindow(id)->FindControl("email_content")).Becomes("frames().length", "1"));
    bool isPutOff = true, isAskedAgain = false;
    // Queued before the query is fired, so it would run at once if a listener turned the UI loop
    // while waiting for its page. It must still be pending when Fire returns, and run afterwards.
    UILoop::Post([&] { isAskedAgain = true; });
    G::GlobalNotificationManager()->onAppCloseQuery.Fire(&isPutOff);
    EXPECT_FALSE(isAskedAgain);
    EXPECT_TRUE(WaitFor([&] { return isAskedAgain; }));
    for (const char* id : {"email_form", "dialoga_form"})
        WindowWithId(id)->Close(0);
    EXPECT_TRUE(WaitFor([] { return CountWindows("email_form") + CountWindows("dialoga_form") == 0; }));
}

TEST_F(Windows, CloseByEscapeOnceTheReplyIsLeft) {
    HotKeyNS::CHotKeyMapping::GetInstancePtr()->Init();
    const int mail = Add("question");
    for (const char* id : {"email_form", "dialoga_form"}) {
        // Compared as a string, since == between two char pointers would compare addresses and not
        // letters.
        if (id == std::string("email_form"))
            DisplayEMailInForm(account.Context(), GroupOf(mail), inbox);
        else
            account.Services().DialogaManager()->popupOneChat("ann@example.org");
        const PageProbe page(WaitForWindow(id)->FindControl("email_content"));
        EXPECT_TRUE(page.Becomes("frames().length", "1"));
        page.Click("$('textarea')");
        EXPECT_TRUE(page.Becomes("document.activeElement.localName", "textarea"));
        // The first Escape only takes the focus from the field to the body, and the second closes
        // the window.
        PressKey(ZQ::Types::KeyEscape);
        EXPECT_TRUE(page.Becomes("document.activeElement.localName", "body"));
        PressKey(ZQ::Types::KeyEscape);
        EXPECT_TRUE(WaitFor([&] { return CountWindows(id) == 0; })) << id;
        WaitFor([] { return false; }, 500); // the next Escape would pass for a second press
    }
}

// The view doesn't know yet that the person types.
TEST_F(Windows, DeletesNoMailByAKeyThatCorrectsAReplyInABusyPage) {
    HotKeyNS::CHotKeyMapping::GetInstancePtr()->Init();
    bool isDeleted = false;
    const auto heard = account.Context()->UINotifyManager()->onEMailListViewSelectNext.Add(
        [&](const auto&) { isDeleted = true; });
    const int mail = Add("question");
    DisplayEMailInForm(account.Context(), GroupOf(mail), inbox);
    const auto window = WaitForWindow("email_form");
    const PageProbe page = WhileItsPageStands(window.Get(), 0, [] {
        Type(L"ab");
        PressKey(ZQ::Types::KeyBackspace);
    });
    EXPECT_TRUE(page.Becomes("$('textarea').value", "a"));
    // The first press removes the "a" and the second finds the field empty, which must not turn it
    // into the key that deletes the mail.
    PressKey(ZQ::Types::KeyBackspace);
    PressKey(ZQ::Types::KeyBackspace); // there is nothing left
    EXPECT_TRUE(page.Becomes("$('textarea').value", ""));
    EXPECT_FALSE(isDeleted);
    // Outside the field the same key does delete, which proves that the hotkeys were at work
    // during the checks above.
    page.Click("$('h1')");
    PressKey(ZQ::Types::KeyBackspace);
    EXPECT_TRUE(WaitFor([&] { return isDeleted; }));
    window->Close(1);
}

// The subject must be that of a mail that has been synced, and its conversation must show one
// body. The folder is the one that the window is opened from, and 0 names none.
PageProbe OpenInOwnWindow(const SyncedAccount& me, const std::string& subject, int folderId) {
    const auto mail = me.Services().EMailInfoManager()->GetEMail(me.MailId(subject));
    DisplayEMailInForm(me.Context(), mail->GetGroupId(), folderId);
    const PageProbe page(WaitForWindow("email_form")->FindControl("email_content"));
    EXPECT_TRUE(page.Becomes("frames().length", "1"));
    return page;
}

TEST(MailWindow, DeletesItsMailsByKeyButNotWhileAReplyIsTyped) {
    HotKeyNS::CHotKeyMapping::GetInstancePtr()->Init();
    const Dovecot imap;
    const SyncedAccount me(imap, "keys@example.org", {SimpleMail("one"), SimpleMail("two")});
    const PageProbe page = OpenInOwnWindow(me, "one", me.FolderId());
    page.Click("$('textarea')");
    Type(L"ab");
    // An ASSERT, because the Backspace that follows would mean the mail and not the text if the
    // field didn't have the focus.
    ASSERT_TRUE(page.Becomes("$('textarea').value", "ab"));
    PressKey(ZQ::Types::KeyBackspace);
    ASSERT_TRUE(page.Becomes("$('textarea').value", "a"));
    page.Click("$('h1')");
    // 0 confirms the question that Shift+Delete brings up. The mail is then gone for good: one of
    // the two is left on the server and the trash stays empty. Delete alone, further down, moves
    // the other one to the trash.
    AnswerMessageBox(0);
    PressKey(ZQ::Types::KeyDelete, Shift);
    EXPECT_TRUE(WaitFor([&] { return CountWindows("email_form") == 0 && me.OnServer().size() == 1; }));
    EXPECT_EQ(me.OnServer("Trash").size(), 0u);

    OpenInOwnWindow(me, "two", me.FolderId());
    PressKey(ZQ::Types::KeyDelete);
    EXPECT_TRUE(WaitFor([&] { return me.OnServer().empty() && me.OnServer("Trash").size() == 1; }));
    EXPECT_TRUE(WaitFor([] { return CountWindows("email_form") == 0; }));
}

TEST(MailWindow, StaysUnderAReplyWhoseMailIsFiledMeanwhile) {
    const Dovecot imap;
    const SyncedAccount me(imap, "filing@example.org", {SimpleMail("one")});
    const PageProbe page = OpenInOwnWindow(me, "one", me.FolderId());
    const auto window = WindowWithId("email_form");
    page.Click("$('textarea')");
    Type(L"Paid today,");
    ASSERT_TRUE(page.Becomes("$('textarea').value", "Paid today,"));
    Click(window->FindControl("tab_spam")); // as "Archive" does
    EXPECT_TRUE(WaitFor([&] { return me.OnServer().empty(); }));
    // Gives the window the chance to close by mistake before it is counted.
    Settle();
    EXPECT_EQ(CountWindows("email_form"), 1);
    EXPECT_EQ(page.Eval("$('textarea').value"), "Paid today,");
    // An editing command fires the input event, which setting the value by script would not, so
    // the page learns that the reply is empty. With no reply left to protect, the window closes by
    // itself.
    page.Eval("$('textarea').select(), document.execCommand('delete')");
    EXPECT_TRUE(WaitFor([] { return CountWindows("email_form") == 0; }));
}

TEST(MailWindow, StaysUnderAReplyThoughAnotherProgramMovesItsMail) {
    const Dovecot imap;
    const SyncedAccount me(imap, "phone@example.org", {SimpleMail("one")});
    // Shows the mail in a pane as well as in its window, so both have it open when it goes.
    const Pane pane(me.Context());
    pane.ShowMail(me.MailId("one"));
    const PageProbe page = OpenInOwnWindow(me, "one", 0);
    const auto window = WindowWithId("email_form");
    page.Click("$('textarea')");
    Type(L"Dear Ann");
    ASSERT_TRUE(page.Becomes("$('textarea').value", "Dear Ann"));
    // Moves the mail on the server, past the application. After the sync its subject leads to the
    // id 0, which tells the test that the mail has gone here too.
    me.Admin({"move"}, {"Trash", "mailbox", "INBOX", "all"});
    me.Sync();
    ASSERT_TRUE(WaitFor([&] { return me.MailId("one") == 0; }));
    Settle();
    // Typed without another click, so the field must have kept its focus as well as its text.
    Type(L", thank you");
    EXPECT_TRUE(page.Becomes("$('textarea').value", "Dear Ann, thank you"));
    window->Close(1);
}

TEST_F(Windows, ASimpleWindowIsKnownByItsId) {
    const std::wstring page = UI::CPageAddress("event").Add("eventId", "none").AddLocale().Get();
    PopupChromeForm(account.Context(), 7, page, L"First");
    // The id 7 already has a window, so neither a second one nor the new title may appear. The
    // call without a context opens none either, and the count stays at 1.
    PopupChromeForm(account.Context(), 7, page, L"Second");
    PopupChromeForm(nullptr, 8, page, L"");
    const auto window = WaitForWindow("simple_chrome_form");
    EXPECT_EQ(CountWindows("simple_chrome_form"), 1);
    EXPECT_STREQ(window->GetTitle(), L"First");
    CallChromeJS(account.Context(), 7, "window.told = 'yes'");
    // The script sent above sets the variable, and the page has an .empty element as there is no
    // such event, so "yes" and true join to "yestrue".
    EXPECT_TRUE(PageProbe(window->FindControl("email_content")).Becomes("told + !!$('.empty')", "yestrue"));

    CloseChromePopedForm(account.Context(), 7);
    // Once the window is closed, a call for its id must do nothing. The id is then free for a new
    // window, whose empty title is replaced by the default one.
    CallChromeJS(account.Context(), 7, "nothing");
    Settle();
    PopupChromeForm(account.Context(), 7, page, L"");
    EXPECT_STREQ(WaitForWindow("simple_chrome_form")->GetTitle(), L"Zorvan");
}

// Where the invitation's mail is gone, nothing else tells it.
TEST_F(Windows, TheWindowOfAMeetingShowsTheAnswerThatWasGivenThere) {
    // Only the meeting is stored, without a mail. The person's own attendance starts as
    // NEEDS-ACTION, so none of the three buttons is pressed, and the click below takes the first
    // of them.
    AddMeeting("planning");
    UI::PopupEventForm(account.Context(), "planning", L"Planning");
    const PageProbe page(WaitForWindow("simple_chrome_form")->FindControl("email_content"));
    constexpr char kGiven[] = "$$('.buttons button').map(button => button.ariaPressed)";
    ASSERT_TRUE(page.Becomes(kGiven, "false,false,false"));
    page.Click("$('.buttons button')");
    EXPECT_TRUE(page.Becomes(kGiven, "true,false,false"));
}

TEST_F(Windows, AttachmentsComeInPagesOfThirty) {
    const int mail = Add("text");
    const auto load = [&](int page) {
        std::string result;
        // The callback must come within the call, since the result is returned without a wait. The
        // "+" after the number of parts stands for hasMore.
        account.Services().AttachmentDataProvider()->AsyncLoad(
            {page, "", 0}, [&](bool hasMore, const auto& parts) {
                result = std::to_string(parts.size()) + (hasMore ? "+" : "");
            });
        return result;
    };
    for (int i = 1; i <= 30; ++i)
        AddPart(mail, std::to_string(i) + ".txt", "");
    EXPECT_EQ(load(0), "30+");
    EXPECT_EQ(load(1), "30");
}

TEST_F(Windows, TheAttachmentManagerFiltersAndOpens) {
    // The name holds a right-to-left override, which would turn round the display of what follows
    // it. The row must show the name without it.
    AddPart(Add("text", "Budget review"), "Bud\u202eget.xlsx", "figures");
    AddPart(Add("text", "Photos from the studio visit"), "Studio.JPEG", Picture());
    // Neither this inline picture nor the part in the junk folder below may be listed, so two of
    // the first four parts remain.
    AddPart(Add("text", "Inline"), "logo.png", Picture(), true);
    const int junk = account.AddFolder("Junk", 5);
    AddPart(account.AddMail({.folderId = junk, .subject = "What a filter held back"}), "Invoice.pdf", "spam");
    const Opened opened;
    UI::IAttachmentDownloadFormAction::ShowBigDownloadForm(account.Context());
    const auto window = WaitForWindow("attachment_manager");
    // Added while the window is open. Showing the manager again must use the same window and list
    // the new part first, above the older ones.
    AddPart(Add("text", "Spring workshop: rooms and agenda"), "Agenda.pdf", std::string(188'600, 'a'));
    UI::IAttachmentDownloadFormAction::ShowBigDownloadForm(account.Context());
    Settle();
    EXPECT_EQ(CountWindows("attachment_manager"), 1);
    EXPECT_THAT(RowNames(window.Get()), ElementsAre(L"Agenda.pdf", L"Studio.JPEG", L"Budget.xlsx"));
    if (const char* folder = std::getenv("PICTURES"))
        SavePicture(window.Get(), folder + std::string("/attachments.png"));

    Click(window->FindControl("doc_files"));
    EXPECT_THAT(RowNames(window.Get()), ElementsAre(L"Agenda.pdf", L"Budget.xlsx"));
    // Found through the mail's subject "Budget review", whatever the case, as the file name has no
    // such word.
    window->FindControl("filter_edit")->SetText(L"REVIEW");
    EXPECT_THAT(RowNames(window.Get()), ElementsAre(L"Budget.xlsx"));
    window->FindControl("filter_edit")->SetFocus();
    PressKey(ZQ::Types::KeyDown);
    EXPECT_TRUE(window->FindControl("download_list")->HasFocus());
    // Choosing another kind must drop the words typed before, since neither the name nor the
    // subject of this picture contains "REVIEW". The helper stored the same MIME type for it as
    // for the documents, so that can't be what tells the kinds apart.
    Click(window->FindControl("pic_files"));
    EXPECT_THAT(RowNames(window.Get()), ElementsAre(L"Studio.JPEG"));
    // The point lies in the only row that is left. The path of the file that gets opened is then
    // found in opened.all.
    DoubleClickAt(window.Get(), 300, 100);
    ASSERT_TRUE(WaitFor([&] { return !opened.all.empty(); }));
    EXPECT_THAT(opened.all, ElementsAre(testing::HasSubstr("/Studio")));
    PressKey(ZQ::Types::KeyEscape);
    EXPECT_TRUE(WaitFor([] { return CountWindows("attachment_manager") == 0; }));
}
