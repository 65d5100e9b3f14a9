// What was done offline to mails that have other numbers when the server can be asked again.
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gmock/gmock.h>

namespace {

using Varnu::CAppActions;
using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

class Renumbered : public testing::Test {
protected:
    // The body runs before the members are destroyed, so nothing that m_me does while it is taken
    // down can reach m_errors.
    ~Renumbered() override { CAppActions::Table().showError = m_showError; }

    // Two mails look alike to whoever doesn't ask when they came.
    void ActOffline() {
        // Saved in this order they get the UIDs 1 to 5: "read" has 1, "deleted" 3, "filed" 4 and
        // "kept" 5.
        for (const std::string subject : {"read", "starred", "deleted", "filed", "kept"})
            m_me.m_provider.Ask("account.save('" + subject + "', ago=5000, id='<" + subject +
                                "@example.org>')");
        m_me.Start();
        m_me.GetLine().Cut();
        // The cut has to be noticed first, so that the actions below are really done offline.
        ASSERT_TRUE(WaitFor([&] { return m_me.Context()->NetworkSolution()->IsServerAway(); }));
        m_me.Do("INBOX", "read", [](Actions& a, const Ids& ids, int) { a.MakeEMailAsReaded(ids, true); });
        m_me.Do("INBOX", "starred", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
        m_me.Do("INBOX", "deleted", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
        // The id handed to the action is that of the folder the mails lie in, so the target is
        // looked up beforehand.
        m_me.Do("INBOX", "filed", [work = m_me.FolderId("Work")](Actions& a, const Ids& ids, int id) {
            a.MoveToFolder(id, ids, work);
        });
        StoreAccount::Settle();
        // It has the subject and the message id of the deleted mail, and differs by its date, as
        // it is saved without ago. It gets UID 6, unseen by the program.
        m_me.m_provider.Ask("account.save('deleted', id='<deleted@example.org>')");
        // 9 - uid turns the order round: 3 becomes 6, 4 becomes 5, 5 becomes 4 and 6 becomes 3.
        // Whoever still went by the old numbers would delete the look-alike, now 3, and file
        // "kept", now 4. The new validity says that the old numbers no longer hold, and the next
        // UID, 20, lies above all that are in use.
        m_me.m_provider.Ask("[(setattr(f, 'mails', {9 - uid: m for uid, m in f.mails.items()}), "
                            "setattr(f, 'next', 20), setattr(f, 'validity', 99)) "
                            "for f in [account.folders['INBOX']]]");
    }
    void ExpectBoth(const mailbox_t& expected) {
        EXPECT_TRUE(m_me.BecomesOnServer(expected)) << testing::PrintToString(m_me.OnServer());
        EXPECT_TRUE(m_me.BecomesInStore(expected)) << testing::PrintToString(m_me.InStore());
    }

    CProviderMailbox m_me{CProviderMailbox::kPlainFolders};
    std::vector<std::wstring> m_errors;
    const boost::function<void(const std::wstring&)> m_showError = std::exchange(
        CAppActions::Table().showError, [this](const std::wstring& text) { m_errors.push_back(text); });
};

TEST_F(Renumbered, MailsGetWhatThePersonWantedOfThem) {
    ActOffline();
    m_me.GetLine().Repair();
    // One "deleted" remains, the look-alike that came later. The multiset would show it if both
    // were left.
    ExpectBoth({"INBOX/read read", "INBOX/starred starred", "INBOX/deleted", "INBOX/kept", "Work/filed"});
    EXPECT_THAT(m_errors, testing::IsEmpty());
}

TEST_F(Renumbered, MailsThatMayBeOthersAreLeftAloneAndThePersonIsTold) {
    ActOffline();
    // With all dates shifted, no mail can be recognised by subject, id and date together, though
    // its subject and id still fit.
    m_me.m_provider.Ask("[setattr(m, 'date', m.date + 60) for m in account.folders['INBOX'].mails.values()]");
    m_me.GetLine().Repair();
    EXPECT_TRUE(WaitFor([&] { return !m_errors.empty(); }));
    // None of the four actions is carried out, and the store has to take back what it showed
    // offline. Both mails called "deleted" are there.
    ExpectBoth(
        {"INBOX/read", "INBOX/starred", "INBOX/deleted", "INBOX/deleted", "INBOX/kept", "INBOX/filed"});
    // Four actions were given up, but the person gets a single message.
    EXPECT_EQ(m_errors.size(), 1);
}

TEST(RenumberedByAServerThatCountsItsChanges, MailsAreMovedAndDeletedAllTheSame) {
    CDovecotMailbox me;
    for (const char* subject : {"first", "second", "third"})
        me.Save("INBOX", subject);
    me.Start();
    me.GetLine().Cut();
    me.Do("INBOX", "first", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    me.Do("INBOX", "second", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
    // The mails themselves aren't touched here; a new validity alone makes the numbers noted
    // offline void.
    me.GetServer().Admin({"mailbox", "update", "-u", me.kAddress, "--uid-validity", "4242", "INBOX"});
    me.GetLine().Repair();
    const mailbox_t wanted{"INBOX/third", "Trash/second"};
    EXPECT_TRUE(me.BecomesOnServer(wanted)) << testing::PrintToString(me.OnServer());
    EXPECT_TRUE(me.BecomesInStore(wanted)) << testing::PrintToString(me.InStore());
}

// The server has lost its newest mail, and gives its UID to the next one.
class RestoredFromABackup : public testing::Test {
protected:
    // The interval is static, so it holds for later tests too unless the destructor puts it back.
    RestoredFromABackup() { CEMailFolderSyncManager::SetLookInterval(500); }
    ~RestoredFromABackup() override { CEMailFolderSyncManager::SetLookInterval(15'000); }

    void Start() {
        // "old" gets UID 1 and "lost" UID 2, which is the number that Restore frees.
        m_me.m_provider.Ask("account.save('old', ago=5000)");
        m_me.m_provider.Ask("account.save('lost', ago=3000)");
        m_me.Start();
    }
    void GoOffline() {
        m_me.GetLine().Cut();
        ASSERT_TRUE(WaitFor([&] { return m_me.Context()->NetworkSolution()->IsServerAway(); }));
    }
    void Restore() {
        // Without "lost" and with 2 as the next UID, the next mail saved takes its number. The
        // validity stays as it was, so it gives no hint that UID 2 now means another mail.
        m_me.m_provider.Ask("[(f.mails.pop(2), setattr(f, 'next', 2)) for f in [account.folders['INBOX']]]");
    }
    void ExpectNewMail() {
        // "lost" has to leave the store as well, and "new" must not be taken for it.
        const mailbox_t expected{"INBOX/old", "INBOX/new"};
        EXPECT_TRUE(m_me.BecomesInStore(expected)) << testing::PrintToString(m_me.InStore());
        EXPECT_TRUE(m_me.BecomesOnServer(expected)) << testing::PrintToString(m_me.OnServer());
    }

    CProviderMailbox m_me{CProviderMailbox::kPlainFolders};
};

TEST_F(RestoredFromABackup, MailThatComesAfterTheProgramHasLookedIsShown) {
    Start();
    GoOffline();
    Restore();
    m_me.GetLine().Repair();
    // Counts the STATUS commands for the inbox that the server has been sent so far.
    const auto countLooks = [&] {
        return std::stoi(m_me.m_provider.Ask("len(account.said('STATUS', 'INBOX'))"));
    };
    const int before = countLooks();
    // At least four more looks, for example from 2 to 6, so the program has seen the folder
    // without "lost" before UID 2 is given out again.
    ASSERT_TRUE(WaitFor([&] { return countLooks() > before + 3; }));
    m_me.m_provider.Ask("account.save('new')");
    ExpectNewMail();
}

TEST_F(RestoredFromABackup, MailThatComesAfterTheNextStartIsShown) {
    Start();
    // The store on the disk still has "lost" under UID 2, and the cut line keeps the program from
    // seeing the restored folder before it starts again.
    m_me.KillAndLeaveTheLineCut();
    Restore();
    m_me.GetLine().Repair();
    m_me.StartAgain();
    m_me.m_provider.Ask("account.save('new')");
    ExpectNewMail();
}

// The base is a testing::Test already, so only the parameter interface is added; TestWithParam
// would bring in a second Test.
class DeletionOfALostMail : public RestoredFromABackup, public testing::WithParamInterface<int> {};

TEST_P(DeletionOfALostMail, SparesTheNewOne) {
    Start();
    GoOffline();
    m_me.Do("INBOX", "lost", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    StoreAccount::Settle();
    Restore();
    // "new" takes UID 2 while the deletion of the former UID 2 is still waiting. Carried out by
    // number alone, it would hit this mail.
    m_me.m_provider.Ask("account.save('new')");
    // Moves the program's clock on before the line is back, so the waiting deletion is 0 or 120
    // seconds older when it can be sent.
    Varnu::TimeHelper::SetNow(Varnu::TimeHelper::Now() + GetParam());
    m_me.GetLine().Repair();
    ExpectNewMail();
    Varnu::TimeHelper::SetNow(0);
}

INSTANTIATE_TEST_SUITE_P(SecondsAgo, DeletionOfALostMail, testing::Values(0, 120));

} // namespace
