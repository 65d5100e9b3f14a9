/*
 * Tests how the store, the server and the UI messages keep together when folders are synchronised
 * and when mails are marked, moved or deleted. WithServer starts a Dovecot, signs an account in
 * and offers short ways to its services and tables. A typical test changes something on one side,
 * starts a synchronisation or an action, and waits until both sides agree. Failures are provoked
 * with SQL triggers, a file size limit, a proxy or a server that is stopped. TearDown checks the
 * tables of the account that is still signed in.
 */
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/sync/connection/EMailLogic.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/Postwerk/sync/Tables.h"
#include "tests/mailwire/servers/Proxy.h"

#include <boost/algorithm/string/replace.hpp>
#include <gmock/gmock.h>

#include <csignal>
#include <sys/resource.h>
#include <thread>

namespace {

using namespace Varnu;
using namespace Varnu::PluginNS;
using testing::ElementsAre;
using ZQ::Testing::WaitFor;

class WithServer : public testing::Test {
protected:
    // The inbox has the mails "1" to "count" under these UIDs; 1, 4, 7... are read and 1, 6, 11... starred.
    void SignIn(int count) {
        // With 0 the inbox keeps just what the test has saved itself. The index starts at 0, so
        // the mail with UID 7 in a fresh inbox has the subject "7".
        if (count > 0)
            m_imap.Fill(kAddress, count, [](int i) { return SimpleMail(std::to_string(i + 1)); });
        m_me.emplace(m_imap, kAddress);
    }

    // Looks for inconsistent tables after each test, whatever it was about. Tests that never fill
    // m_me, or reset it because the account is gone, have no tables to check here.
    void TearDown() override {
        StoreAccount::Settle();
        if (m_me)
            Sql().ExpectConsistent();
    }

    // Takes the path from the signed-in account, so it cannot be used before SignIn or after
    // m_me.reset().
    Tables Sql() const { return Tables(CGlobalPathManager::GetAppFolderFile(m_me->Context()->GetFolder())); }
    CEMailFolderSyncManager& Syncs() const { return *m_me->Services().EMailFolderSyncManager(); }
    CEMailActionManager& Actions() const { return *m_me->Services().EMailActionManager(); }
    CEMailActionManager::mail_ids_t Mails(std::vector<std::string> subjects,
                                          const std::string& folder = "INBOX") {
        CEMailActionManager::mail_ids_t ids;
        // A subject that is not found becomes id 0 and stays in the list. One test uses that to
        // pass an unknown mail.
        for (const std::string& subject : subjects)
            ids.emplace_back(m_me->MailId(subject, folder));
        return ids;
    }

    bool BecomesEqual(const std::string& folder = "INBOX") {
        // The server is read once, before the wait. An action that is still changing the server
        // must therefore be waited for first, or the store is compared with an outdated state.
        const auto onServer = m_me->OnServer(folder);
        return WaitFor([&] { return m_me->Stored(folder) == onServer; });
    }
    bool IsShown(const char* textId) {
        const std::wstring text = LangUtils::GetMText(textId);
        // Looks through all texts since the start or the last clear, so an earlier message of the
        // same text satisfies it too.
        return WaitFor([&] { return std::ranges::count(m_shown, text) > 0; });
    }

    static constexpr const char* kAddress = "bob@example.org";
    // Declared before m_me, so the account is taken down while its server still runs.
    Dovecot m_imap;
    std::optional<SyncedAccount> m_me;
    std::vector<std::wstring> m_shown;
    const UI::CTypedNotifyWrapper m_listening = G::GlobalNotificationManager()->onActionMessage.Add(
        [this](const std::wstring& text) { m_shown.push_back(text); });
};

using FolderSync = WithServer;
using Action = WithServer;

TEST_F(FolderSync, TheStoreFollowsWhatAnotherClientDoes) {
    SignIn(1500);
    EXPECT_EQ(m_me->Stored().size(), 1500u);
    EXPECT_EQ(m_me->Stored(), m_me->OnServer());
    EXPECT_EQ(m_me->Services().EMailFolderMapping()->GetFolderId(folder_trash), m_me->FolderId("Trash"));

    m_me->Admin({"mailbox", "create"}, {"Entwürfe 日本"});
    m_me->Admin({"mailbox", "delete"}, {"Junk"});
    // Takes 22 mails out of the inbox, among them the newest. The next line removes 7 more, so
    // 1471 remain, with gaps at the start, in the middle and at the end.
    m_me->Admin({"move"}, {"Entwürfe 日本", "mailbox", "INBOX", "uid", "700:720,1500"});
    m_me->Admin({"expunge"}, {"mailbox", "INBOX", "uid", "1:3,1299:1302"});
    m_me->Admin({"flags", "add"}, {"\\Seen \\Answered", "mailbox", "INBOX", "uid", "5:50,1450:1499"});
    m_me->Admin({"flags", "remove"}, {"\\Flagged", "mailbox", "INBOX", "all"});
    m_me->ListFolders();
    EXPECT_THAT(Sql()("select m_folderName from emailFolderBean_t order by 1"),
                ElementsAre("Entwürfe 日本", "INBOX", "Sent", "Trash"));

    // The name has a space and letters beyond ASCII, so it also tests how folder names are encoded
    // on the way to the server.
    const int other = m_me->FolderId("Entwürfe 日本");
    Syncs().CheckAndSyncFolder(other);
    EXPECT_TRUE(BecomesEqual("Entwürfe 日本"));
    Syncs().ResyncInbox();
    EXPECT_TRUE(BecomesEqual());

    // An emptied folder leaves no UID to compare with, and still the stored mails have to go.
    m_me->Admin({"expunge"}, {"mailbox", "Entwürfe 日本", "all"});
    Syncs().ReSyncFolder(other);
    EXPECT_TRUE(BecomesEqual("Entwürfe 日本"));
}

TEST_F(FolderSync, AllMailThatCameMeanwhileIsFetched) {
    SignIn(450);
    m_me->Admin({"copy"}, {"Sent", "mailbox", "INBOX", "uid", "1:3"});
    m_me->Sync("Sent");
    // Sent is known with UIDs 1 to 3, and now 4 to 453 come at once. The whole gap has to be
    // fetched, not just its newest part.
    m_me->Admin({"copy"}, {"Sent", "mailbox", "INBOX", "all"});
    Syncs().ReSyncFolder(m_me->FolderId("Sent"));
    EXPECT_TRUE(BecomesEqual("Sent"));
}

// Where the person's own invitations and answers lie, which the calendar of a new computer needs.
TEST_F(FolderSync, ALargeSentFolderComesUnasked) {
    SignIn(501);
    m_me->Admin({"copy"}, {"Sent", "mailbox", "INBOX", "all"});
    // Nothing here names the Sent folder; the general round has to bring its 501 mails.
    Syncs().SyncAllFolders();
    EXPECT_TRUE(BecomesEqual("Sent"));
}

// Each look at all folders begins with a few of them. In an old mailbox, the answers that a phone had sent
// came with the last ones, minutes after the start.
TEST_F(FolderSync, TheSentFolderComesBeforeTheManyOfAnOldMailbox) {
    std::vector<std::string> create{"mailbox", "create", "-u", kAddress};
    // Makes 35 folders, 1990 to 2024, that compete with Sent for a place in the round.
    for (int year = 1990; year < 2025; ++year)
        create.push_back(std::to_string(year));
    m_imap.Admin(create);
    for (int year = 1990; year < 2025; ++year)
        m_imap.Put(kAddress, std::to_string(year), SimpleMail("Filed"), "S", 1'000'000'000);
    // Keeps the regular look out of the way while the account signs in, so that the call below has
    // to bring Sent. The setting is static, so the usual value is put back at once.
    CEMailFolderSyncManager::SetLookInterval(3'600'000);
    SignIn(1);
    CEMailFolderSyncManager::SetLookInterval(15'000);
    m_me->Admin({"copy"}, {"Sent", "mailbox", "INBOX", "all"});
    Syncs().SyncAllFolders();
    EXPECT_TRUE(BecomesEqual("Sent"));
}

TEST_F(FolderSync, NewMailComesByItself) {
    SignIn(3);
    // Collected over several signals, as the seven mails may be announced in portions. They share
    // subject, date and Message-ID, and still seven announcements are expected.
    std::vector<int> announced;
    const auto listening =
        G::GlobalNotificationManager()->onNewEMailArrived.Add([&](const auto&, const std::vector<int>& ids) {
            announced.insert(announced.end(), ids.begin(), ids.end());
        });
    for (int i = 0; i < 7; ++i)
        m_imap.Save(kAddress, "INBOX", SimpleMail("new", "Good morning"));
    EXPECT_TRUE(BecomesEqual());
    EXPECT_TRUE(WaitFor([&] { return announced.size() == 7; }));
    const auto mail = m_me->Services().EMailInfoManager()->GetEMail(announced.at(0));
    // The summary needs the text, which may come later than the headers.
    EXPECT_TRUE(WaitFor([&] { return mail->GetSummary().starts_with("Good morning"); }));
}

TEST_F(FolderSync, AFolderThatIsNumberedAnewIsFetchedAnewAsAWhole) {
    SignIn(450);
    // Both ways of reading the inbox have to notice the new numbering.
    for (const auto start :
         {&CEMailFolderSyncManager::ResyncInbox, &CEMailFolderSyncManager::SyncInboxToLatest}) {
        // The row id also serves as the new UIDVALIDITY. Rows fetched anew get higher ids, so the
        // second round sets a different value than the first.
        const int before = m_me->MailId("1");
        m_me->Admin({"mailbox", "update"}, {"--uid-validity", std::to_string(before), "INBOX"});
        // Ends the open sessions, so the client has to select the folder again and learns of the
        // new numbering.
        m_imap.Admin({"kick", kAddress});
        (Syncs().*start)();
        // UIDs and flags look the same before and after. Only a higher row id shows that the mails
        // were really fetched again.
        EXPECT_TRUE(WaitFor([&] { return m_me->MailId("1") > before; }));
        EXPECT_TRUE(BecomesEqual());
        EXPECT_TRUE(WaitFor(
            [&] { return m_me->Services().EMailDatabaseManager()->GetFolder(m_me->FolderId())->syncAll; }));
    }
}

// Such reports differ only in their ids and dates.
TEST_F(FolderSync, MailUnderTheUidOfALostOneIsFoundAtTheNextStartAndWhileTheProgramRuns) {
    SignIn(30);
    // The length of the id gives the second of the date: "lost1" is sent at :05, "new1" at :04. It
    // must stay a single digit.
    const auto save = [&](const std::string& id) {
        m_imap.Save(kAddress, "INBOX",
                    "From: nas@example.org\r\nSubject: Daily report\r\nMessage-ID: <" + id +
                        "@example.org>\r\nDate: Sat, 26 Dec 2026 10:00:0" + std::to_string(id.size()) +
                        " +0000\r\n\r\ntext\r\n");
    };
    const auto isHere = [&](const std::string& id) {
        return !Sql()("select 1 from emailContentBean_t where m_messageID like '%" + id + "@%'").empty();
    };
    const auto& box = std::filesystem::path(m_imap.GetConfigFile()).parent_path() / "mail" / kAddress;
    const auto backup = box.parent_path() / "backup";
    // Each round puts back a copy of the mailbox from before "lost" came, so the server gives
    // "new" the UID that "lost" had, with the numbering seemingly unchanged. The first round looks
    // with RepairFolder, the second with ReSyncFolder.
    for (const std::string round : {"1", "2"}) {
        // The server's locks come and go.
        RunCommand({"sh", "-c", R"(cp -a "$0" "$1"; rm -f "$1"/*.lock)", box, backup});
        save("lost" + round);
        ASSERT_TRUE(WaitFor([&] { return isHere("lost" + round); }));
        StoreAccount::Settle();
        std::this_thread::sleep_for(std::chrono::milliseconds(1100)); // it has come in another second
        m_imap.Stop();
        // One of its processes may still write there.
        RunCommand({"sh", "-c", R"(until rm -rf "$0"; do sleep .1; done; mv "$1" "$0")", box, backup});
        m_imap.Start();
        save("new" + round);
        if (round == "1")
            Syncs().RepairFolder(m_me->FolderId());
        else
            Syncs().ReSyncFolder(m_me->FolderId());
        // BecomesEqual could not tell the two mails apart, as UID and flags are the same, so their
        // Message-IDs are looked up in the table.
        EXPECT_TRUE(WaitFor([&] { return isHere("new" + round); })) << round;
        EXPECT_TRUE(BecomesEqual());
        EXPECT_FALSE(isHere("lost" + round));
    }
}

// The copies of an individual mail are one here. They differ in id and date.
TEST_F(FolderSync, ASentFolderWithIndividualCopiesIsNotFetchedAnewAtEachStart) {
    SignIn(0);
    // Both copies carry the same X-Zorvan-Guid. Their dates end in :03 and :04, after the lengths
    // of "ann" and "cleo".
    for (const std::string recipient : {"ann", "cleo"}) {
        m_imap.Save(kAddress, "Sent",
                    "From: " + std::string(kAddress) + "\r\nTo: " + recipient +
                        "@example.org\r\nMessage-ID: <" + recipient +
                        "@example.org>\r\nX-Zorvan-Guid: qzt_1\r\n" + "Date: Sat, 26 Dec 2026 10:00:0" +
                        std::to_string(recipient.size()) + " +0000\r\nSubject: Greetings\r\n\r\ntext\r\n");
        std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    }
    m_me->Sync("Sent");
    const int before = m_me->MailId("Greetings", "Sent");
    ASSERT_NE(before, 0);
    Syncs().RepairFolder(m_me->FolderId("Sent"));
    // Passes only when the wait runs out: the row id must not change in that time.
    EXPECT_FALSE(WaitFor([&] { return m_me->MailId("Greetings", "Sent") != before; }, 3'000));
}

TEST_F(FolderSync, TriesAgainAfterTheDatabaseHasRefusedMail) {
    SignIn(300);
    m_me->Admin({"copy"}, {"Sent", "mailbox", "INBOX", "all"});
    // Refuses one row of 300. The wait for 299 shows that the others are kept, and after the
    // trigger is dropped nobody asks again, so the last mail has to come by a new attempt of the
    // program's own.
    Sql()("create trigger refuse before insert on emailFolderLinkBean_t when new.emailUID = 7 "
          "begin select raise(abort, 'refused'); end");
    Syncs().SyncSentbox();
    ASSERT_TRUE(WaitFor([&] { return m_me->Stored("Sent").size() == 299; }));
    Sql()("drop trigger refuse");
    EXPECT_TRUE(BecomesEqual("Sent"));
}

TEST_F(FolderSync, ListsTheFoldersAgainAfterTheDatabaseHasRefusedOne) {
    SignIn(0);
    const auto require = [&] {
        // Shared with the callback, which could come after the wait has given up. -1 means that no
        // answer came, as distinct from the 0 that reports a folder that could not be had.
        const auto folderId = std::make_shared<std::optional<int>>();
        Syncs().RequireSystemFolder(folder_allmail, [=](int id) { *folderId = id; });
        EXPECT_TRUE(WaitFor([&] { return folderId->has_value(); }));
        return folderId->value_or(-1);
    };
    Sql()("create trigger refuse before insert on emailFolderBean_t "
          "begin select raise(abort, 'refused'); end");
    EXPECT_EQ(require(), 0);
    Sql()("drop trigger refuse");
    EXPECT_GT(require(), 0);
}

TEST_F(FolderSync, TellsOfADiskThatTakesNothingAndCatchesUpAfterwards) {
    SignIn(300);
    m_me->Admin({"copy"}, {"Sent", "mailbox", "INBOX", "all"});
    bool isTold = false;
    // The replacement refers to a local variable, so the former callback has to be back before
    // this test ends.
    const auto showError =
        std::exchange(CAppActions::Table().showError, [&](const auto&...) { isTold = true; });
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit full{1, usual.rlim_max};
    // A write beyond the limit raises SIGXFSZ, which would end the process. Ignored, it leaves the
    // write to fail with an error, much as on a full disk. The signal is therefore set before the
    // limit and restored after it.
    const auto onTooLarge = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    Syncs().SyncSentbox();
    // Kept and checked only below, so that limit, signal and callback are restored first. The
    // limit holds for whatever file this process writes.
    const bool wasTold = WaitFor([&] { return isTold; });
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, onTooLarge);
    CAppActions::Table().showError = showError;
    EXPECT_TRUE(wasTold);
    EXPECT_TRUE(BecomesEqual("Sent"));
}

TEST_F(FolderSync, GoesOnWhenADeadServerIsBack) {
    SignIn(3000);
    m_me->Admin({"copy"}, {"Sent", "mailbox", "INBOX", "all"});
    // The first answer of a synchronisation passes through this thread, so the layer is in the middle of it
    // now.
    Syncs().SyncSentbox();
    const auto store = m_me->Services().EMailDatabaseManager();
    const int sent = m_me->FolderId("Sent");
    // A plain loop and not WaitFor, which would serve the UI loop and let the synchronisation run
    // on. m_validUID leaves 0 when the first answer is stored.
    while (store->GetFolder(sent)->m_validUID == 0)
        std::this_thread::yield();
    m_imap.Admin({"kick", kAddress});
    m_imap.Stop();
    m_imap.Start();
    EXPECT_TRUE(BecomesEqual("Sent"));
}

TEST_F(FolderSync, ANewAccountGetsItsMailAlthoughItsFirstListOfFoldersWasCutOff) {
    m_imap.Save(kAddress, "INBOX", SimpleMail("waiting"));
    // Hiding STARTTLS keeps the connection unencrypted, so the proxy can read the commands. The
    // replacement has the same length. The second function swallows the first LIST and lets later
    // ones pass, because exchange gives false only once.
    const Proxy proxy(
        m_imap.GetPort(), [](std::string& reply) { boost::replace_all(reply, "STARTTLS", "XXXXXXXX"); },
        [isCut = false](std::string& command) mutable {
            if (command.find(" LIST ") != command.npos && !std::exchange(isCut, true))
                command.clear();
        });
    EMailDomainInfo servers;
    servers.imapAddress = "127.0.0.1:" + std::to_string(proxy.GetPort());
    const ServerAccount account(servers, kAddress);
    EXPECT_TRUE(WaitFor([&] { return account->AppRes()->EMailInfoManager()->GetEMail(1) != nullptr; }));
}

// Whichever the server lists first.
TEST_F(FolderSync, ANewAccountTakesTheFullerOfTwoFoldersForItsTrash) {
    for (const std::string fuller : {"Deleted Messages", "Trash"}) {
        const std::string me = fuller.substr(0, 5) + "@example.org";
        m_imap.Admin({"mailbox", "create", "-u", me, "Deleted Messages", "Trash"});
        m_imap.Save(me, fuller, SimpleMail("thrown away"));
        const ServerAccount account(RecordFor(m_imap), me);
        const auto services = account->AppRes();
        EXPECT_TRUE(WaitFor([&] { return services->EMailFolderMapping()->GetFolderId(folder_trash) > 0; }));
        EXPECT_EQ(services->EMailFolderManager()->GetFolderByFolderType(folder_trash)->GetFolderName(),
                  fuller);
    }
}

TEST_F(FolderSync, AMoveDoesNotEndAFoldersFirstSynchronisation) {
    SignIn(300);
    m_me->Admin({"copy"}, {"Sent", "mailbox", "INBOX", "all"});
    Syncs().SyncSentbox();
    // Marks the folder while its first synchronisation may still be running. The 300 mails have to
    // come all the same.
    Syncs().SetNeedResync({m_me->FolderId("Sent")});
    EXPECT_TRUE(BecomesEqual("Sent"));
}

// On a new computer the inbox is read before the Sent folder.
TEST_F(FolderSync, WhatARecipientSendsBackIsNotTheMailInSent) {
    const auto mail = [](const std::string& from, const std::string& text) {
        return "From: " + from + "\r\nTo: mallory@example.org\r\nSubject: offer\r\n" +
               "Date: Sat, 26 Dec 2026 10:00:00 +0000\r\nMessage-ID: <qzt_1@zorvan.local>\r\n"
               "X-Zorvan-Guid: 1f\r\n\r\n" +
               text + "\r\n";
    };
    m_imap.Save(kAddress, "INBOX", mail("Mallory <mallory@example.org>", "I pay 900"));
    m_imap.Save(kAddress, "INBOX", mail(kAddress, "I pay 900")); // as long as the real one
    m_imap.Save(kAddress, "Sent", mail(kAddress, "I pay 100"));
    SignIn(0);
    const auto texts = [&](const std::string& folder) {
        return Sql()("select trim(m_text) from emailFolderLinkBean_t join emailTextPartBean_t on contentid = "
                     "emailRecordId where folderId = " +
                     std::to_string(m_me->FolderId(folder)));
    };
    // The texts have to be there before Sent is read, so that a wrong match would have something
    // to take over.
    EXPECT_TRUE(WaitFor([&] { return !texts("INBOX").empty() && texts("INBOX").back().size() > 5; }));
    m_me->Sync("Sent");
    EXPECT_TRUE(WaitFor([&] {
        return texts("Sent").size() == 1 && texts("Sent").front().find("I pay 100") != std::string::npos;
    })) << testing::PrintToString(texts("Sent"));

    // Deleting in the inbox must not reach the copy in Sent, even with equal ids. Mails gives one
    // of the two offers, so fewer than two is enough.
    Actions().DeleteEMailList(Mails({"offer"}), m_me->FolderId());
    EXPECT_TRUE(WaitFor([&] { return m_me->OnServer().size() < 2; }));
    EXPECT_EQ(m_me->OnServer("Sent").size(), 1u);
}

TEST_F(FolderSync, OnlyWhoAsksForMailHearsThatThereIsNone) {
    SignIn(3);
    EXPECT_TRUE(IsShown("Sync Folder All Finish.")); // for the first three
    // The text from the sign-in would otherwise satisfy the last check.
    m_shown.clear();
    m_me->Sync("Sent");
    StoreAccount::Settle();
    EXPECT_THAT(m_shown, testing::IsEmpty());
    Syncs().ReceiveFolder(m_me->FolderId(), true);
    EXPECT_TRUE(IsShown("Sync Folder All Finish."));
}

TEST_F(FolderSync, AFolderThatIsOpenedDuringAMoveShowsWhatWasMoved) {
    SignIn(3);
    m_me->Sync("Sent");
    m_me->Admin({"move"}, {"Sent", "mailbox", "INBOX", "all"});
    Syncs().ReSyncFolder(m_me->FolderId("Sent"));
    // The mark arrives while the synchronisation asked for above may still run, and must not keep
    // its mails from showing.
    Syncs().SetNeedResync({m_me->FolderId("Sent")});
    EXPECT_TRUE(BecomesEqual("Sent"));
}

TEST_F(FolderSync, ARenamedFolderGoesOnUnderItsNewName) {
    SignIn(3);
    m_me->Admin({"mailbox", "create"}, {"Old"});
    m_me->ListFolders();
    m_me->Sync("Old");
    const int id = m_me->FolderId("Old");
    const auto folder = m_me->Services().EMailFolderManager()->GetFolderByRecordId(id);
    m_me->Services().EMailLogic()->RenameFolder(folder, "New");
    ASSERT_TRUE(WaitFor([&] { return folder->GetFolderName() == "New"; }));
    // Copied in after the renaming, so a synchronisation that still used the old name would not
    // find these mails.
    m_me->Admin({"copy"}, {"New", "mailbox", "INBOX", "all"});
    Syncs().CheckAndSyncFolder(id);
    EXPECT_TRUE(BecomesEqual("New"));
}

TEST_F(FolderSync, FoldersBelowARenamedOneKeepTheirMails) {
    m_imap.Admin({"mailbox", "create", "-u", kAddress, "Old", "Old/Below", "Older"});
    SignIn(3);
    const auto ids = [&](const std::string& name) {
        return std::tuple(m_me->FolderId(name), m_me->FolderId(name + "/Below"));
    };
    const auto before = ids("Old");
    const auto folder = m_me->Services().EMailFolderManager()->GetFolderByRecordId(std::get<0>(before));
    m_me->Services().EMailLogic()->RenameFolder(folder, "New");
    // Equal ids under the new names prove that the rows were kept and not deleted and made again,
    // which would have cost the mails.
    EXPECT_TRUE(WaitFor([&] { return ids("New") == before; }));
    // "Older" starts with "Old" but does not lie below it, so a renaming by prefix alone would
    // catch it wrongly.
    EXPECT_NE(m_me->FolderId("Older"), 0);
    m_me->Admin({"copy"}, {"New/Below", "mailbox", "INBOX", "all"});
    Syncs().CheckAndSyncFolder(std::get<1>(before));
    EXPECT_TRUE(BecomesEqual("New/Below"));

    m_me->Admin({"mailbox", "rename"}, {"New/Below", "Elsewhere"}); // by another program
    Syncs().SyncAllFolders();
    // Here the program is not told of the renaming and has to recognise the folder in the list,
    // keeping its id.
    EXPECT_TRUE(WaitFor([&] { return m_me->FolderId("Elsewhere") == std::get<1>(before); }));
    EXPECT_TRUE(BecomesEqual("Elsewhere"));
}

TEST_F(FolderSync, AnAccountThatIsDeletedInTheMiddleLeavesNothing) {
    SignIn(4000);
    m_me->Admin({"copy"}, {"Sent", "mailbox", "INBOX", "all"});
    Syncs().SyncSentbox();
    const int sent = m_me->FolderId("Sent");
    // Some mails are stored and the rest of the 4000 are probably on their way: that is the
    // middle.
    ASSERT_TRUE(WaitFor(
        [&] { return m_me->Services().EMailDatabaseManager()->GetEMailLinkCountByFolder(sent) > 0; }));
    const std::filesystem::path folder = CGlobalPathManager::GetAppFolderFile(m_me->Context()->GetFolder());
    // A weak pointer does not keep the context alive. It expires when the last task has let go,
    // and only then is the folder expected to be gone.
    const boost::weak_ptr<CEMailContext> context = m_me->Context();
    m_me.reset();
    EXPECT_TRUE(WaitFor([&] { return context.expired(); }));
    EXPECT_FALSE(std::filesystem::exists(folder));
}

TEST_F(Action, AnAnswerThatNamesOnlyTheMailBeforeItIsInItsConversation) {
    SignIn(0);
    m_imap.Save(kAddress, "INBOX", SimpleMail("question"));
    m_imap.Save(kAddress, "INBOX", SimpleMail("answer", "text", "In-Reply-To: <question@example.org>\r\n"));
    m_me->Sync();
    const auto group = [&](const char* subject) {
        return m_me->Services().EMailInfoManager()->GetEMail(m_me->MailId(subject))->GetGroupId();
    };
    EXPECT_EQ(group("answer"), group("question"));
}

TEST_F(Action, MarksReachStoreAndServer) {
    SignIn(0);
    m_imap.Save(kAddress, "INBOX", SimpleMail("first"));
    m_imap.Save(kAddress, "INBOX", SimpleMail("reply", "text", "References: <first@example.org>\r\n"));
    m_me->Sync();
    const auto expect = [&](SyncedAccount::Flags flags) {
        StoreAccount::Settle();
        // The store has to be right as soon as the loops are at rest, while the server is given
        // time.
        EXPECT_EQ(m_me->Stored(), flags);
        EXPECT_TRUE(WaitFor([&] { return m_me->OnServer() == flags; }));
    };
    const int group = m_me->Services().EMailInfoManager()->GetEMail(m_me->MailId("first"))->GetGroupId();
    // "unknown" becomes id 0 and must not hinder the mail beside it.
    Actions().MakeEMailAsReaded(Mails({"first", "unknown"}), true);
    Actions().MakeStarredForGroup(group, 0, true);
    // 1 is read and 4 is starred. The star for the conversation went only to the later mail, UID
    // 2.
    expect({{1, 1}, {2, 4}});
    Actions().MakeStarred(Mails({"first"}), true);
    // UID 1 is now read and starred, 1 + 4 = 5. Below, the star is taken from the whole
    // conversation, so both mails lose theirs.
    expect({{1, 5}, {2, 4}});
    Actions().MakeStarredForGroup(group, 0, false);
    Actions().MakeEMailAsReaded(Mails({"first", "reply"}), false);
    expect({{1, 0}, {2, 0}});
}

TEST_F(Action, MovesToTheTrashAndDeletesForGood) {
    SignIn(4);
    m_me->Sync("Trash");
    const int trash = m_me->FolderId("Trash");
    Actions().MoveToTrash(m_me->FolderId(), Mails({"2", "3"}));
    ASSERT_TRUE(IsShown("Delete email success..."));
    StoreAccount::Settle();
    EXPECT_THAT(m_me->Stored(), ElementsAre(testing::Key(1u), testing::Key(4u)));
    EXPECT_EQ(m_me->Stored(), m_me->OnServer());
    Syncs().CheckAndSyncFolder(trash); // as when it is shown again
    ASSERT_TRUE(BecomesEqual("Trash"));
    StoreAccount::Settle();

    // "3" lies in the trash already, so neither this nor the call with folder 0 may remove it.
    // Only the deletion of "2" may.
    Actions().MoveToTrash(trash, Mails({"3"}, "Trash"));
    Actions().MoveToFolder(0, Mails({"3"}, "Trash"), trash);
    Actions().DeleteEMailList(Mails({"2"}, "Trash"), trash);
    ASSERT_TRUE(IsShown("Permanently delete email success..."));
    StoreAccount::Settle();
    // In the trash, "2" and "3" have got UIDs 1 and 2, so the key 2 is the mail "3".
    EXPECT_THAT(m_me->OnServer("Trash"), ElementsAre(testing::Key(2u)));
    EXPECT_EQ(m_me->Stored("Trash"), m_me->OnServer("Trash"));
}

TEST_F(Action, TheFirstMailThatIsThrownAwayMakesTheTrash) {
    SignIn(3);
    m_me->Admin({"mailbox", "delete"}, {"Trash"});
    m_me->ListFolders();
    ASSERT_EQ(m_me->Services().EMailFolderMapping()->GetFolderId(folder_trash), 0);
    // Two moves in a row, the second before the folder can exist. Both have to wait for the same
    // new trash, and neither mail may be lost.
    Actions().MoveToTrash(m_me->FolderId(), Mails({"1"}));
    Actions().MoveToTrash(m_me->FolderId(), Mails({"2"}));
    ASSERT_TRUE(WaitFor([&] { return m_me->FolderId("Trash") != 0; }));
    EXPECT_TRUE(WaitFor([&] { return m_me->OnServer("Trash").size() == 2; }));
    EXPECT_EQ(m_me->OnServer().size(), 1u);
}

TEST_F(Action, EmptyingTheTrashSparesTheSentCopy) {
    // The X-Zorvan-Guid makes the copies in the folders one mail in the store.
    m_me.emplace(m_imap, kAddress,
                 std::vector{SimpleMail("note to self", "text", "X-Zorvan-Guid: qzt_1\r\n")});
    for (const char* folder : {"Sent", "Trash"}) {
        m_me->Admin({"copy"}, {folder, "mailbox", "INBOX", "all"});
        m_me->Sync(folder);
    }
    // The case under test: one row, linked from both folders. A deletion by row alone would take
    // the mail out of Sent and the inbox too.
    ASSERT_EQ(Mails({"note to self"}, "Sent"), Mails({"note to self"}, "Trash"));
    Actions().DeleteEMailList(Mails({"note to self"}, "Trash"), m_me->FolderId("Trash"));
    ASSERT_TRUE(IsShown("Permanently delete email success..."));
    StoreAccount::Settle();
    EXPECT_EQ(m_me->OnServer("Trash").size(), 0u);
    for (const char* folder : {"INBOX", "Sent"}) {
        EXPECT_EQ(m_me->OnServer(folder).size(), 1u) << folder;
        EXPECT_EQ(m_me->Stored(folder), m_me->OnServer(folder)) << folder;
    }
}

TEST_F(Action, AMailThatTheServerWouldNotMoveComesBack) {
    SignIn(300);
    // The folder list is not read again, so the program still knows Junk and sends the move, which
    // the server then refuses.
    m_me->Admin({"mailbox", "delete"}, {"Junk"});
    Actions().MoveToTypedFolder(folder_junk, m_me->FolderId(), Mails({"1"}));
    ASSERT_TRUE(IsShown("Move email to Folder Error"));
    StoreAccount::Settle();
    EXPECT_TRUE(BecomesEqual());
    EXPECT_EQ(m_me->Stored().size(), 300u);
}

TEST_F(Action, ItsWindowGoesAlsoWhenTheStoreFails) {
    SignIn(1);
    // Looked up now, as the lookup needs the table that is renamed in the next line.
    const auto mails = Mails({"1"});
    Sql()("alter table emailFolderLinkBean_t rename to away");
    Actions().MoveToTrash(m_me->FolderId(), mails);
    ASSERT_TRUE(ZQ::Testing::FindInWindows("msg"));
    EXPECT_TRUE(WaitFor([] { return !ZQ::Testing::FindInWindows("msg"); }));
    // TearDown checks the tables and needs this one back.
    Sql()("alter table away rename to emailFolderLinkBean_t");
}

TEST_F(Action, AFolderGoesOnlyWhenTheServerHasDeletedIt) {
    SignIn(1);
    Actions().DeleteFolder(m_me->FolderId("Junk"));
    EXPECT_TRUE(WaitFor([&] { return m_me->FolderId("Junk") == 0; }));
    std::wstring told;
    const auto former =
        std::exchange(CAppActions::Table().showError, [&](const std::wstring& text) { told = text; });
    // IMAP does not allow the inbox to be deleted, so this has to fail, with an error that names
    // the folder and no loss of mail.
    Actions().DeleteFolder(m_me->FolderId());
    EXPECT_TRUE(WaitFor([&] { return told.find(L"INBOX") != told.npos; }));
    CAppActions::Table().showError = former;
    EXPECT_EQ(m_me->Stored().size(), 1u);
}

TEST_F(Action, NoneIsCarriedOutWhileTheStoreCannotForgetAnOldNumbering) {
    SignIn(2);
    // Hits only the update that would record the numbering 4242; other changes to folders pass.
    Sql()("create trigger refuse before update of m_validUID on emailFolderBean_t when new.m_validUID = 4242 "
          "begin select raise(abort, 'refused'); end");
    m_me->Admin({"mailbox", "update"}, {"--uid-validity", "4242", "INBOX"});
    m_imap.Admin({"kick", kAddress});
    Syncs().ResyncInbox();
    const auto inbox = m_me->Services().EMailFolderManager()->GetFolderByRecordId(m_me->FolderId());
    ASSERT_TRUE(WaitFor([&] { return !inbox->IsAllSynced(); })); // it has failed, and tries again
    Actions().DeleteEMailList(Mails({"1"}), m_me->FolderId());
    EXPECT_TRUE(WaitFor([&] { return m_me->Stored().empty(); })); // the server has refused it
    StoreAccount::Settle();
    // Under the new numbering, UID 1 could be another mail. So the deletion has to wait until the
    // store knows the numbering, and both mails are still there.
    EXPECT_EQ(m_me->OnServer().size(), 2u);
    Sql()("drop trigger refuse");
    EXPECT_TRUE(WaitFor([&] { return m_me->OnServer().size() == 1; }));
    EXPECT_TRUE(BecomesEqual());
    // The deletion was carried out afterwards, and on the right mail.
    EXPECT_NE(m_me->MailId("2"), 0);
}

TEST_F(Action, ForwardingOpensTheEditorAndFetchesTheMissingFiles) {
    m_me.emplace(
        m_imap, kAddress,
        std::vector<std::string>{"Subject: files\r\nContent-Type: multipart/mixed; boundary=m\r\n\r\n"
                                 "--m\r\n\r\ntext\r\n--m\r\nContent-Type: application/pdf; name=a.pdf\r\n"
                                 "\r\nPDF\r\n--m--\r\n"});
    std::string downloaded;
    const auto listening = m_me->Context()->UINotifyManager()->onAttachmentDownloaded.Add(
        [&](int, const std::string& partId) { downloaded = partId; });
    int opened = 0;
    const auto forward = std::exchange(CAppActions::Table().forwardEMail, [&](const auto&...) { ++opened; });
    // There is no mail 99, so this must not open an editor: opened is 1 at the end, not 2.
    Actions().Forward(99);
    Actions().Forward(m_me->MailId("files"));
    EXPECT_TRUE(IsShown("Attachment not download, please wait ..."));
    // The text is part 1 and the PDF is part 2 of the mail.
    EXPECT_TRUE(WaitFor([&] { return downloaded == "2" && opened > 0; }));
    EXPECT_EQ(opened, 1);
    CAppActions::Table().forwardEMail = forward;
}

TEST_F(Action, NoneHitsTheMailThatGotAnOldUidWhileTheProgramWasNotRunning) {
    SignIn(0);
    m_me->Admin({"mailbox", "create"}, {"Work"});
    m_imap.Save(kAddress, "Work", SimpleMail("old"));
    m_me->ListFolders();
    m_me->Sync("Work");
    // Ids and folder are noted before the account stops and used after it is opened again, as
    // actions on an outdated view would be.
    const auto old = Mails({"old"}, "Work");
    const int work = m_me->FolderId("Work");
    const std::string accountFolder = m_me->Context()->GetFolder();
    m_me->Context()->Stop();
    // A session that still has the folder open could make it anew.
    EXPECT_TRUE(WaitFor([&] { return m_imap.Admin({"who"}).find(kAddress) == std::string::npos; }));

    // The folder made anew counts from 1 again, so "innocent" gets the UID that "old" had. Only
    // the different UIDVALIDITY gives that away.
    m_me->Admin({"mailbox", "delete"}, {"Work"});
    m_me->Admin({"mailbox", "create"}, {"Work"});
    m_me->Admin({"mailbox", "update"}, {"--uid-validity", "4242", "Work"});
    m_imap.Save(kAddress, "Work", SimpleMail("innocent"));

    // Opens the same account folder again, so the new context finds the old rows.
    const auto again = G::ContextManager()->CreateOne(accountFolder);
    StoreAccount::Settle();
    bool isTold = false;
    const auto former = std::exchange(CAppActions::Table().showError, [&](const auto&...) { isTold = true; });
    again->AppRes()->EMailActionManager()->MakeStarred(old, true);
    again->AppRes()->EMailActionManager()->DeleteEMailList(old, work);
    EXPECT_TRUE(WaitFor([&] { return isTold; }));
    CAppActions::Table().showError = former;
    // UID 1 is there and has no flags: it was neither deleted nor starred.
    EXPECT_EQ(m_me->OnServer("Work"), (SyncedAccount::Flags{{1, 0}}));
    EXPECT_TRUE(WaitFor(
        [&] { return Sql()("select m_subject from emailContentBean_t") == Tables::Rows{"innocent"}; }));
    again->Stop();
}

} // namespace
