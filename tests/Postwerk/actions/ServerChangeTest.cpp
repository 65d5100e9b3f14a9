#include "Postwerk/account/EMailDomainInfo.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gtest/gtest.h>

namespace {

using Actions = Varnu::PluginNS::CEMailActionManager;
using Ids = Actions::mail_ids_t;

// A provider has moved the mails to another machine, which gives them other UIDs under the same numbering.
TEST(ANewServer, GetsWhatWasStillToBeDoneAndLosesNoOtherMail) {
    CDovecotMailbox me, moved;
    for (CDovecotMailbox* box : {&me, &moved})
        box->GetServer().Admin({"mailbox", "update", "-u", box->kAddress, "--uid-validity", "1", "INBOX"});
    moved.Save("INBOX", "newer");
    for (const char* subject : {"deleted", "starred", "filed", "kept"}) {
        me.Save("INBOX", subject);
        moved.Save("INBOX", subject);
    }
    me.Start();
    me.GetLine().Cut();
    me.Do("INBOX", "deleted", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    me.Do("INBOX", "starred", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    me.Do("INBOX", "filed",
          [to = me.FolderId("Work")](Actions& a, const Ids& ids, int id) { a.MoveToFolder(id, ids, to); });
    StoreAccount::Settle();

    const auto account = me.Context()->EMailAccountManager();
    const auto servers = account->GetDomainInfo();
    servers->imapAddress = "localhost:" + std::to_string(moved.GetLine().GetPort());
    account->SetIMapInfo(servers);
    account->Save();
    me.Quit();
    moved.GetLine().Cut();
    me.StartAgain();
    me.Do("INBOX", "kept", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    StoreAccount::Settle();
    moved.GetLine().Repair();
    const mailbox_t wanted{"INBOX/newer", "INBOX/starred starred", "INBOX/kept", "Work/filed"};
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return moved.OnServer() == wanted; }))
        << testing::PrintToString(moved.OnServer());
    EXPECT_TRUE(me.BecomesInStore(wanted)) << testing::PrintToString(me.InStore());
}

} // namespace
