/*
 * Checks what happens to waiting actions and known UIDs when an account is given another server.
 * Two Dovecot mailboxes stand for the former and the new server; MoveTo writes the address of the
 * second into the account of the first and quits, so that the next start meets the new one. Both
 * inboxes get the same validity but number their mails differently, so an old UID points to
 * another mail without any sign of it.
 */
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/account/EMailDomainInfo.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/sync/Tables.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

// The person gives the account the other server, and quits.
void MoveTo(CMailbox& me, CMailbox& other) {
    const auto account = me.Context()->EMailAccountManager();
    const auto servers = account->GetDomainInfo();
    // The port of the other mailbox's line, so a test can keep the new server away by cutting that
    // line.
    servers->imapAddress = "localhost:" + std::to_string(other.GetLine().GetPort());
    account->SetIMapInfo(servers);
    account->Save();
    me.Quit();
}

// A provider has moved the mails to another machine, which gives them other UIDs under the same numbering.
TEST(ANewServer, GetsWhatWasStillToBeDoneAndLosesNoOtherMail) {
    CDovecotMailbox me, moved;
    for (CDovecotMailbox* box : {&me, &moved})
        box->GetServer().Admin({"mailbox", "update", "-u", box->kAddress, "--uid-validity", "1", "INBOX"});
    // It takes UID 1, so the others lie one higher here: "deleted" has 1 at the former server and
    // 2 at this one. A deletion by the old number would hit "newer".
    moved.Save("INBOX", "newer");
    for (const char* subject : {"deleted", "starred", "filed", "kept"}) {
        me.Save("INBOX", subject);
        std::this_thread::sleep_for(std::chrono::milliseconds(1100)); // so it may be another mail
        moved.Save("INBOX", subject);
    }
    me.Start();
    me.GetLine().Cut();
    me.Do("INBOX", "deleted", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    me.Do("INBOX", "starred", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    me.Do("INBOX", "filed",
          [to = me.FolderId("Work")](Actions& a, const Ids& ids, int id) { a.MoveToFolder(id, ids, to); });
    StoreAccount::Settle();

    MoveTo(me, moved);
    // The new server stays away during the start, so "kept" is deleted while the program still has
    // only the former one's numbers.
    moved.GetLine().Cut();
    me.StartAgain();
    me.Do("INBOX", "kept", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    StoreAccount::Settle();
    moved.GetLine().Repair();
    // What was waiting before the move is done to the right mails. "kept", deleted after it, has
    // to be there again, in the store as well.
    const mailbox_t wanted{"INBOX/newer", "INBOX/starred starred", "INBOX/kept", "Work/filed"};
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return moved.OnServer() == wanted; }))
        << testing::PrintToString(moved.OnServer());
    EXPECT_TRUE(me.BecomesInStore(wanted)) << testing::PrintToString(me.InStore());
}

// Its mails would be taken for those that had their numbers at the former one.
TEST(ANewServer, IsNotMetWhileTheFormerOnesNumbersCantBeForgotten) {
    CDovecotMailbox me, moved;
    for (CDovecotMailbox* box : {&me, &moved})
        box->GetServer().Admin({"mailbox", "update", "-u", box->kAddress, "--uid-validity", "1", "INBOX"});
    moved.Save("INBOX", "newer");
    for (CDovecotMailbox* box : {&me, &moved})
        box->Save("INBOX", "deleted");
    me.Start();
    const Tables store(Varnu::CGlobalPathManager::GetAppFolderFile(me.Context()->GetFolder()));
    // Makes SQLite abort each update of that column, so the store can't give up the former
    // server's numbering.
    store("create trigger refuse before update of m_validUID on emailFolderBean_t begin "
          "select raise(abort, 'refused'); end");
    MoveTo(me, moved);
    me.StartAgain();
    // It had UID 1 at the former server, which is "newer" at this one.
    me.Do("INBOX", "deleted", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    StoreAccount::Settle();
    store("drop trigger refuse");
    // The new mail may show up once the trigger is gone; the server is asked afterwards whether it
    // still has it.
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return me.InStore().contains("INBOX/newer"); }));
    EXPECT_TRUE(moved.OnServer().contains("INBOX/newer"));
}

} // namespace
