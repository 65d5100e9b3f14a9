/*
 * Sends mails through test IMAP and SMTP servers, breaks the sending at a random moment and then
 * counts where each mail ended up. SendWhile and KillAndStartAgain make the mails and note in
 * m_mails whether the draft still waits. Check compares that list with the mailboxes, so it has to
 * come last in a test. The program that gets killed is this same test binary, started anew with a
 * filter on one of the two disabled KilledProgram tests, which take their input from environment
 * variables.
 */
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "tests/Postwerk/send/Sender.h"

#include <boost/algorithm/string.hpp>

#include <csignal>
#include <filesystem>
#include <random>
#include <regex>
#include <thread>

using namespace Varnu;
using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

// Mails are cut off at random moments of their way: the line breaks, the server stops, the program dies. Each
// is then delivered once, or lies whole in the outbox, with the reason. CUT_OFFS says how many there are.
namespace {

constexpr char kMe[] = "ann@example.org";

// The tests take a half, a sixth and a third of this, so 12 gives 6, 2 and 4. The divisions round
// down: below 6 the server test has no pass, below 2 no test has one.
const int kCutOffs = std::getenv("CUT_OFFS") ? std::atoi(std::getenv("CUT_OFFS")) : 12;

// The programs that the test below starts: one sends a mail and dies a while after it was saved, and one is
// the next start.
TEST(KilledProgram, DISABLED_Sends) {
    EMailDomainInfo servers;
    servers.imapAddress = std::getenv("TEST_IMAP");
    servers.smtpAddress = std::getenv("TEST_SMTP");
    const ServerAccount account(servers, kMe);
    const auto services = account->AppRes();
    // The folder list has to be there before the draft is made; an id of 0 means that the sent
    // folder isn't known yet.
    ASSERT_TRUE(WaitFor([&] { return services->EMailFolderMapping()->GetFolderId(folder_sent) != 0; }));
    std::vector<std::string> people;
    boost::split(people, std::getenv("TEST_TO"), boost::is_any_of(","));
    const auto draft = Drafts::Make(account.GetContext(), kMe, people, "Hello");
    if (people.size() > 1)
        draft->SetDraftType(draft_type_individually);
    draft->SetAttachmentList({Drafts::File("large.bin", "1")});
    services->EMailSendLoop()->SendEMail(draft);
    // The delay starts once the attachment row can be read from the database. A kill before that
    // could leave nothing for the next start to find.
    WaitFor(
        [&] { return !services->EMailDatabaseManager()->GetAttachmentList(draft->GetEMailId()).empty(); });
    // SIGKILL can't be caught, so no destructor runs and nothing is flushed. It comes from a
    // thread of its own because the main thread has to keep waiting while the mail is sent.
    std::thread([] {
        std::this_thread::sleep_for(std::chrono::milliseconds(std::atoi(std::getenv("TEST_DELAY"))));
        raise(SIGKILL);
    }).detach();
    // The condition never holds; this keeps the account alive until the signal comes.
    WaitFor([] { return false; });
}

// Runs on the data folder that the killed program left, and ends once the send loop has nothing
// more to do.
TEST(KilledProgram, DISABLED_StartsAgain) {
    LoadMailLayer();
    const auto account = G::ContextManager()->CreateOne(kMe);
    ASSERT_TRUE(account);
    ZQ::Testing::Settle();
    EXPECT_TRUE(WaitFor([&] { return !account->AppRes()->EMailSendLoop()->IsBusy(); }));
}

class CutOffTest : public SenderTest {
protected:
    // Both bounds of the distribution are inclusive, hence the minus one: Random(40) gives 0 to
    // 39. The argument must be at least 1.
    int Random(int below) { return std::uniform_int_distribution(0, below - 1)(m_random); }
    // A new address for each mail, so that the copies in one mailbox all belong to one mail.
    std::string NewRecipient() { return "r" + std::to_string(++m_count) + "@example.org"; }

    // The line breaks with the n-th piece from either side. Postfix answers eight times.
    void SignInThroughTheLine() {
        const auto pass = [this](std::string& bytes) {
            // Without the end of the message both sides would wait for minutes.
            const bool isLast = bytes.size() <= 1000 || bytes.ends_with("\r\n.\r\n");
            // Both directions count down the same number. With 2 left, two pieces pass whole, and
            // the third and those after it are cut until the number is set again. A piece of 4000
            // bytes shrinks to 2000, one of 1000 bytes or the end of the message to nothing.
            if (m_piecesLeft-- <= 0)
                bytes.resize(isLast ? 0 : bytes.size() / 2);
        };
        m_line.emplace(
            smtp.GetPort(),
            [pass](std::string& reply) {
                // Without the offer of STARTTLS the session stays in plain text, and the end of
                // the message can be recognized above. It goes before the piece is measured.
                boost::replace_first(reply, "250-STARTTLS\r\n", "");
                pass(reply);
            },
            pass);
        auto servers = RecordFor(imap, &smtp);
        // The record names the server itself; the mails have to go to the proxy's port, which
        // exists only after the emplace above.
        servers.smtpAddress = "127.0.0.1:" + std::to_string(m_line->GetPort());
        servers.smtpFeature = "";
        SignIn(servers);
    }
    // Sends one mail during a fault and once more after it. The first Finish has to come before
    // restore, or the first attempt could still run when the fault is already gone. The mail
    // counts as waiting only if its draft is ready, marked as failed, still has its attachment and
    // has a reason in the journal. If no draft comes back, Check demands the delivery.
    void SendWhile(const std::function<void()>& cutOff, const std::function<void()>& restore) {
        const std::string to = NewRecipient();
        const auto draft = Write({to}, "Hello");
        draft->SetAttachmentList({Drafts::File("large.bin", "1")});
        const auto& loop = Services().EMailSendLoop();
        loop->SendEMail(draft);
        cutOff();
        Finish(draft);
        restore();
        loop->SendWaiting();
        const auto stored = Finish(draft);
        const bool isWaiting = stored && stored->IsReady() && stored->GetState() == send_state_failed &&
                               stored->GetAttachmentList().size() == 1 &&
                               !loop->GetJournal()->Get(draft->GetEMailId()).reason.empty();
        m_mails.push_back({to, isWaiting});
    }
    // Delay is in milliseconds from the saving of the mail, copies the number of its recipients.
    void KillAndStartAgain(int delay, int copies = 1) {
        std::vector<std::string> people;
        for (int i = 0; i < copies; ++i)
            people.push_back(NewRecipient());
        // Each pass starts with an empty folder, so the query below finds this mail alone.
        // XDG_DATA_HOME has to be an absolute path.
        const auto data = std::filesystem::absolute("killed");
        std::filesystem::remove_all(data);
        std::filesystem::create_directories(data);
        // Both programs share the folder and run one after the other. The shard variables are
        // removed because Google Test could otherwise assign the chosen test to another shard and
        // run nothing. The link is resolved here, since in the child /proc/self/exe would name
        // another program.
        for (const char* program : {"Sends", "StartsAgain"})
            Process({"env", "-u", "GTEST_TOTAL_SHARDS", "-u", "GTEST_SHARD_INDEX",
                     "XDG_DATA_HOME=" + data.string(),
                     "TEST_IMAP=127.0.0.1:" + std::to_string(m_plainImap->GetPort()),
                     "TEST_SMTP=127.0.0.1:" + std::to_string(m_plainSmtp->GetPort()),
                     "TEST_TO=" + boost::join(people, ","), "TEST_DELAY=" + std::to_string(delay),
                     std::filesystem::read_symlink("/proc/self/exe"), "--gtest_also_run_disabled_tests",
                     "--gtest_filter=KilledProgram.DISABLED_" + std::string(program)})
                .Wait();
        // Gives one line per attachment of a ready draft. Only a single line with state 2 and the
        // right file counts as waiting; no line, or a second one, doesn't.
        const std::string waiting = RunCommand({"sqlite3", data / "Zorvan/ann@example.org/emails.db",
                                                "select m_state || filename from emailDraftBean_t join "
                                                "draftAttachmentBean_t on guid = m_guid where bReady"});
        // One draft stands for all recipients, so they share its answer even if some of them
        // already have the mail.
        for (const std::string& to : people)
            m_mails.push_back({to, waiting == "2large.bin\n"});
    }

    // How often the server has taken a mail for somebody. One that is stopped may itself deliver it twice.
    int CountTaken(const std::string& to) {
        const std::string texts = imap.Admin({"fetch", "-u", to, "hdr", "mailbox", "INBOX", "all"});
        // ESMTPA and ESMTPSA mark a signed-in sender. Each acceptance gets its own queue id, so
        // two copies with the same id count as one and two different ids as two.
        static const std::regex taken("\\(Postfix\\) with ESMTPS?A id (\\w+)");
        std::set<std::string> ids;
        for (std::sregex_iterator found(texts.begin(), texts.end(), taken), end; found != end; ++found)
            ids.insert((*found)[1]);
        return int(ids.size());
    }

    // Nobody has it twice, and who hasn't got it has it in the outbox.
    void Check() {
        int delivered = 0, waiting = 0, unsure = 0, doubledByServer = 0;
        for (const auto& [to, isWaiting] : m_mails) {
            // A mail that doesn't wait gets time to arrive; for a waiting one nothing has to come.
            EXPECT_TRUE(isWaiting || WaitFor([&] { return Count(to) > 0; })) << to << " is lost";
            const int count = CountTaken(to);
            EXPECT_LE(count, 1) << to;
            delivered += count;
            // Copies beyond the different queue ids were made after the server had taken the mail.
            // They are reported and don't fail the test.
            doubledByServer += Count(to) - count;
            waiting += isWaiting;
            // Delivered and yet in the outbox: this is allowed and only counted.
            unsure += isWaiting && count == 1;
        }
        std::cout << m_mails.size() << " cut off, " << delivered << " delivered once, " << waiting
                  << " waiting with the reason, " << unsure << " of them delivered, " << doubledByServer
                  << " doubled by the server itself\n";
    }

    // The start value is so high that nothing is cut until a test lowers it.
    std::atomic<int> m_piecesLeft = 1'000'000;
    std::optional<Proxy> m_line, m_plainImap, m_plainSmtp;

private:
    struct mail_t {
        std::string to;
        bool isWaiting;
    };

    // The seed differs from run to run, and so do the moments of the cuts.
    std::mt19937 m_random{std::random_device()()};
    int m_count = 0;
    std::vector<mail_t> m_mails;
};

TEST_F(CutOffTest, TheLine) {
    FileContentHelper::Save("large.bin", std::string(300'000, 'x'));
    SignInThroughTheLine();
    for (int i = 0; i < kCutOffs / 2; ++i) {
        // The first pass goes through uncut and shows that the way through the proxy works. The
        // number is set before the mail is sent, so SendWhile gets an empty cutOff.
        m_piecesLeft = i == 0 ? 1'000'000 : Random(40);
        SendWhile([] {}, [this] { m_piecesLeft = 1'000'000; });
    }
    Check();
}

TEST_F(CutOffTest, TheServer) {
    FileContentHelper::Save("large.bin", std::string(2'000'000, 'x'));
    SignIn();
    for (int i = 0; i < kCutOffs / 6; ++i)
        SendWhile(
            [this] {
                // The server stops 0 to 399 milliseconds after the mail was handed to the loop.
                const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(Random(400));
                WaitFor([&] { return std::chrono::steady_clock::now() > end; });
                smtp.Stop();
            },
            [this] { smtp.Start(); });
    Check();
}

TEST_F(CutOffTest, TheProgram) {
    FileContentHelper::Save("large.bin", std::string(2'000'000, 'x'));
    // The replacement is as long as the word, so the reply keeps its length. Both proxies must
    // exist before KillAndStartAgain asks for their ports.
    const auto withoutTls = [](std::string& reply) { boost::replace_all(reply, "STARTTLS", "XXXXXXXX"); };
    m_plainImap.emplace(imap.GetPort(), withoutTls);
    m_plainSmtp.emplace(smtp.GetPort(), withoutTls);
    // Even passes send to three recipients and are killed within a second, odd ones send to one
    // and are killed within 600 milliseconds.
    for (int i = 0; i < kCutOffs / 3; ++i)
        i % 2 ? KillAndStartAgain(Random(600)) : KillAndStartAgain(Random(1000), 3);
    Check();
}

} // namespace
