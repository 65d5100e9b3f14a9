/*
 * Tests the parts beneath the mail accounts without a server: how a reply reaches its callback,
 * how a worker orders and drops jobs, and how JSON becomes server settings. Codes notes each error
 * code that a reply hands to it. The worker test holds the thread with promises, so that the jobs
 * are queued before the first of them ends.
 */
#include "platform/mailwire/account/Config.h"
#include "platform/mailwire/account/Reply.h"
#include "platform/mailwire/account/Worker.h"

#include <gmock/gmock.h>

#include <future>

using namespace Mailwire;
using namespace std::chrono_literals;

namespace {

// Keeps a reference to the test's list, so the list must outlive the reply that holds this
// callback.
class Codes : public CBaseMiniComImplT<Codes, ICommonSyncCallback> {
public:
    explicit Codes(std::vector<int>& codes) : m_codes(codes) {}
    void OnSync(IDllErrorCode* error) override { m_codes.push_back(error->GetCode()); }

private:
    std::vector<int>& m_codes;
};

TEST(Reply, ComesOnceAlsoWhenTheRequestIsDropped) {
    std::vector<int> codes;
    {
        const auto answered = Reply::To(new Codes(codes));
        answered->Answer(Failed(Fault::Lost, "gone"));
        // Comes too late: the list below has only Lost for this reply.
        answered->Answer(Succeeded());
        // Gets no answer. The end of the block destroys it, and that alone has to report Stopped.
        const auto dropped = Reply::To(new Codes(codes));
    }
    EXPECT_THAT(codes, testing::ElementsAre(int(Fault::Lost), int(Fault::Stopped)));
}

TEST(Worker, RunsJobsInOrderAndDropsThemAfterAStop) {
    const auto worker = std::make_shared<Worker>();
    std::string order;
    std::promise<void> late;
    std::promise<void> posted;
    // Holds the worker until the other jobs are posted. Otherwise the first of them could run
    // before the next is in the queue.
    worker->Post([all = posted.get_future().share()] { all.wait(); });
    // Posted before a and b but due a second later, so it has to run last.
    worker->Post(
        [&] {
            order += 'c';
            late.set_value();
        },
        Worker::Clock::now() + 1s); // long enough to post the others
    worker->Post([&] { order += 'a'; });
    worker->Post([&] {
        order += 'b';
        // The worker must survive this, since c is still to come and the test waits for it.
        throw std::runtime_error("a job's error stays with it");
    });
    posted.set_value();
    late.get_future().wait();
    EXPECT_EQ(order, "abc");

    worker->Stop();
    // After the reset below, the job owns the last reference to the promise. When the stopped
    // worker destroys the job, the promise goes with it and the future throws; a job that was
    // merely kept would leave get() waiting.
    auto token = std::make_shared<std::promise<void>>();
    std::future<void> dropped = token->get_future();
    worker->Post([token, &order] { order += 'd'; });
    token.reset();
    EXPECT_THROW(dropped.get(), std::future_error); // destroyed, though nobody ran it
    EXPECT_EQ(order, "abc");
}

TEST(Config, ReadsAddressTokensAndSignIn) {
    const Config config = Config::Parse(R"({
        "imap": {"address": "mail.example.org:993", "sock": "customize, SSL ", "auth": "XOAuth2", "email": "a", "pwd": "t"},
        "smtp": {"address": "::1:25", "sock": "nossl", "auth": "", "email": "b", "pwd": "p"}})");
    EXPECT_EQ(config.imap.host, "mail.example.org");
    EXPECT_EQ(config.imap.port, 993);
    EXPECT_TRUE(config.imap.tls);
    EXPECT_TRUE(config.imap.oauth);
    // The last colon parts host and port, so "::1:25" gives "::1" and 25.
    EXPECT_EQ(config.smtp.host, "::1");
    EXPECT_EQ(config.smtp.port, 25);
    EXPECT_FALSE(config.smtp.tls);
    EXPECT_FALSE(config.smtp.oauth);

    // No port, an empty one, letters and a number above 65535 all give 0.
    for (const char* address : {"mail.example.org", "host:", "host:x", "host:70000"})
        EXPECT_EQ(Config::Parse(std::string(R"({"imap": {"address": ")") + address + R"("}})").imap.port, 0);
}

TEST(Config, MakesALineSecureAsItsPortWantsIt) {
    // The port outweighs the word in sock: 587 with "ssl" still begins in clear but then demands
    // TLS, and 465 begins with TLS even when sock is empty. Only 143 without "ssl" demands
    // nothing.
    const struct {
        std::string port, sock;
        bool tls, demandsTls;
    } cases[] = {{"587", "ssl", false, true}, {"587", "", false, true},  {"143", "ssl", false, true},
                 {"25", "ssl", false, true},  {"143", "", false, false}, {"465", "ssl", true, false},
                 {"465", "", true, false},    {"993", "", true, false}};
    for (const auto& [port, sock, tls, demandsTls] : cases) {
        const ServerConfig server =
            Config::Parse(R"({"smtp": {"address": "host:)" + port + R"(", "sock": ")" + sock + R"("}})").smtp;
        EXPECT_EQ(server.tls, tls) << port << sock;
        EXPECT_EQ(server.demandsTls, demandsTls) << port << sock;
    }
}

} // namespace
