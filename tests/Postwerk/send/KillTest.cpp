/*
 * Checks that a mail whose program is killed while sending is afterwards either in its database or
 * at its recipient. The test binary starts itself as a child, which gets its servers, recipient
 * and delay by environment variables. The child kills itself that delay after the draft and its
 * attachment can be read back from the database.
 */
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "tests/Postwerk/send/Sender.h"
#include "tests/mailwire/servers/Proxy.h"

#include <boost/algorithm/string/replace.hpp>

#include <csignal>
#include <filesystem>
#include <thread>

using namespace Varnu;
using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

namespace {

// The program that KilledSendTest starts: sends a mail, and dies a while after it was saved.
TEST(KilledProgram, DISABLED_Sends) {
    EMailDomainInfo servers;
    servers.imapAddress = std::getenv("TEST_IMAP");
    servers.smtpAddress = std::getenv("TEST_SMTP");
    const ServerAccount account(servers, "ann@example.org");
    const auto draft =
        Drafts::Make(account.GetContext(), "ann@example.org", {std::getenv("TEST_TO")}, "Hello");
    draft->SetAttachmentList({Drafts::File("large.bin", "1")});
    const auto services = account->AppRes();
    services->EMailDraftManager()->SyncDraft(draft);
    services->EMailSendLoop()->SendEMail(draft);
    WaitFor([&] {
        return services->EMailDatabaseManager()->GetEmailDraft(draft->GetEMailId()).IsValid() &&
               !services->EMailDatabaseManager()->GetAttachmentList(draft->GetEMailId()).empty();
    });
    // SIGKILL can't be caught, so nothing is flushed or closed in order.
    std::thread([] {
        std::this_thread::sleep_for(std::chrono::milliseconds(std::atoi(std::getenv("TEST_DELAY"))));
        raise(SIGKILL);
    }).detach();
    // Never true: it holds the test open until the signal comes.
    WaitFor([] { return false; });
}

using KilledSendTest = SenderTest;

TEST_F(KilledSendTest, TheMailIsInTheOutboxOrDelivered) {
    FileContentHelper::Save("large.bin", std::string(2'000'000, 'x'));
    // Both words have eight letters, so lengths announced in a reply stay right.
    const auto withoutTls = [](std::string& reply) { boost::replace_all(reply, "STARTTLS", "XXXXXXXX"); };
    const Proxy plainImap(imap.GetPort(), withoutTls), plainSmtp(smtp.GetPort(), withoutTls);
    for (const int delay : {0, 20, 50, 100, 200, 400, 1000}) {
        // Each round has its own recipient, so a mail of an earlier round can't pass for this one.
        const std::string to = "after" + std::to_string(delay) + "@example.org";
        const auto data = std::filesystem::absolute("killed");
        std::filesystem::remove_all(data);
        std::filesystem::create_directories(data);
        // With inherited shard variables the child might leave its only test to another shard.
        Process({"env", "-u", "GTEST_TOTAL_SHARDS", "-u", "GTEST_SHARD_INDEX",
                 "XDG_DATA_HOME=" + data.string(),
                 "TEST_IMAP=127.0.0.1:" + std::to_string(plainImap.GetPort()),
                 "TEST_SMTP=127.0.0.1:" + std::to_string(plainSmtp.GetPort()), "TEST_TO=" + to,
                 "TEST_DELAY=" + std::to_string(delay), std::filesystem::read_symlink("/proc/self/exe"),
                 "--gtest_also_run_disabled_tests", "--gtest_filter=KilledProgram.*"})
            .Wait();
        const std::string waiting =
            RunCommand({"sqlite3", data / "Zorvan/ann@example.org/emails.db",
                        "select filename from emailDraftBean_t join draftAttachmentBean_t "
                        "on guid = m_guid where bReady"});
        // One joined row prints as "large.bin" and a line break. Otherwise the mail must have
        // arrived.
        if (waiting != "large.bin\n")
            WaitForMail(to);
    }
}

} // namespace
