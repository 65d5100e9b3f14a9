/*
 * Runs the program as a process of its own on an account whose first synchronisation has barely
 * begun, ends it four times by signal and then lets a last run finish. The constructor fills a
 * mail server, waits until the account has stored folders and stops it before the program is
 * started. From then on progress is read from the account's database files, and at the end the
 * stored mails are compared with the server's.
 */
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/Postwerk/sync/Tables.h"
#include "tests/mailwire/servers/WaitUntil.h"
#include "tests/support/Patience.h"

#include <gmock/gmock.h>

#include <csignal>
#include <random>

namespace {

// The program as a person starts it, with an account that has only just begun to fetch its mail.
class WholeProgram : public testing::Test {
protected:
    static constexpr int kCount = 8000;
    static constexpr const char* kAddress = "whole@example.org";

    WholeProgram() {
        // Three consecutive numbers share a reference: 3, 4 and 5 all name 1@thread and belong in
        // one group.
        m_imap.Fill(kAddress, kCount, [](int i) {
            return SimpleMail(std::to_string(i), "text",
                              "References: <" + std::to_string(i / 3) + "@thread>\r\n");
        });
        const std::string server = "127.0.0.1:" + std::to_string(m_imap.GetPort());
        m_account.emplace(Varnu::PluginNS::EMailDomainInfo{"", server, server, "", "", ""}, kAddress);
        StoreAccount::Settle();
        EXPECT_TRUE(ZQ::Testing::WaitFor(
            [&] { return !(*m_account)->AppRes()->EMailDatabaseManager()->GetFolderList().empty(); }));
        (*m_account)->Stop();
        m_folder = Varnu::CGlobalPathManager::GetAppFolderFile((*m_account)->GetFolder());
    }

    int Count(const std::string& from, const char* file = "emails.db") const {
        return std::stoi(Tables(m_folder, file)("select count(*) from " + from).at(0));
    }

    // It would end itself when it hasn't quit after 30 seconds, which a sanitizer's build may need.
    static Process Start() { return Process({"env", "--ignore-signal=ALRM", PROGRAM}); }

    // Lets it store more mails, then sends the signal a little later. Gives the exit code.
    int Interrupt(int signal, std::chrono::milliseconds delay) const {
        // Counted before the start, so that growth is the work of this run. Once all 8000 are
        // stored there is no growth to wait for.
        const int before = Count("emailContentBean_t");
        Process program = Start();
        EXPECT_TRUE(WaitUntil([&] { return before == kCount || Count("emailContentBean_t") > before; },
                              2 * Patience()));
        std::this_thread::sleep_for(delay);
        kill(program.GetId(), signal);
        return program.Wait();
    }

    void ExpectEverythingAfterTheNextStart() const {
        Process program = Start();
        EXPECT_TRUE(WaitUntil([&] { return Count("emailFolderBean_t where syncAll") == 1; }, 4 * Patience()));
        // The search index is in a file of its own, so its being complete is a second condition
        // for ending the program.
        EXPECT_TRUE(
            WaitUntil([&] { return Count("emailSearchBean_t_content", "ft.db") == kCount; }, 2 * Patience()));
        kill(program.GetId(), SIGTERM);
        EXPECT_EQ(program.Wait(), 0);

        const Tables sql(m_folder);
        Tables::Rows onServer;
        for (const auto& [uid, flags] : FlagsOnServer(m_imap, kAddress, "INBOX"))
            onServer.push_back(std::to_string(uid) + "|" + std::to_string(flags));
        // Compared by position: the rows come in the order of their UIDs, and FlagsOnServer must
        // list them likewise.
        EXPECT_TRUE(sql("select emailUID, m_flags from emailFolderLinkBean_t join emailContentBean_t "
                        "on contentid = emailRecordId order by 1") == onServer);
        // 8002 / 3 is 2667: 2666 groups of three mails and one of two.
        EXPECT_EQ(Count("emailGroupBean_t"), (kCount + 2) / 3);
        // Two addresses are each referred to once per mail, so a mail counted again after a kill
        // would give more than 8000.
        EXPECT_EQ(Count("emailPureAddressBean_t where m_refcount = " + std::to_string(kCount)), 2);
        sql.ExpectConsistent();
    }

    Dovecot m_imap{{.settings = "ssl = no"}};
    std::optional<ServerAccount> m_account;
    std::filesystem::path m_folder;
};

TEST_F(WholeProgram, KilledOrQuitInItsFirstSynchronisationItLosesAndDoublesNothing) {
    const unsigned seed = std::random_device()();
    // The delays are random; a failure names the seed that gives the same ones again.
    SCOPED_TRACE("seed " + std::to_string(seed));
    std::mt19937 random(seed);
    // SIGKILL leaves the program no chance to finish what it is writing, and Wait gives -1 for it.
    // SIGTERM must lead to an orderly exit with 0.
    for (const int signal : {SIGKILL, SIGTERM, SIGKILL, SIGKILL})
        EXPECT_EQ(Interrupt(signal, std::chrono::milliseconds(random() % 100)), signal == SIGTERM ? 0 : -1);
    ExpectEverythingAfterTheNextStart();
}

} // namespace
