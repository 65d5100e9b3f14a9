#include "tests/mailwire/client/TestServer.h"

#include <gtest/gtest.h>

#include <atomic>

using namespace std::chrono_literals;

namespace {

class Bell : public CBaseMiniComImplT<Bell, IEMailCheckCallback> {
public:
    explicit Bell(std::atomic<int>& count) : m_count(count) {}
    void OnEmailChanged() override { ++m_count; }

private:
    std::atomic<int>& m_count;
};

TEST(NewMail, RingsForMailThatComesNowOrCameWhileTheServerWasAway) {
    Dovecot server;
    server.Save("waiter", "INBOX", MakeMail("old"));
    std::atomic<int> rings = 0;
    const auto client = MakeClient(server, "waiter");
    CMiniComPointerT<IEMailChecker> checker;
    client->GetSolution().CreateChecker(checker.Receive());
    checker->SetCallback(new Bell(rings));
    checker->Start();
    const auto isIdle = [&] { return server.Admin({"who", "waiter"}).find("waiter") != std::string::npos; };
    ASSERT_TRUE(WaitUntil([&] { return isIdle(); }));

    server.Save("waiter", "INBOX", MakeMail("new"));
    EXPECT_TRUE(WaitUntil([&] { return rings == 1; }, 3s));

    server.Stop();
    server.Fill("waiter", 6, [](int) { return MakeMail("missed"); });
    server.Start();
    EXPECT_TRUE(WaitUntil([&] { return rings == 2; }, 30s));

    checker->Stop();
}

} // namespace
