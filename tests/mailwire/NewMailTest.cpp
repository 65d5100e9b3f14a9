#include "tests/mailwire/client/FolderStore.h"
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

CMiniComPointerT<IEMailChecker> Watch(MailClient& client, std::atomic<int>& rings) {
    CMiniComPointerT<IEMailChecker> checker;
    client.GetSolution().CreateChecker(checker.Receive());
    checker->SetCallback(new Bell(rings));
    checker->Start();
    return checker;
}

TEST(NewMail, RingsForMailThatComesNowOrCameWhileTheServerWasAway) {
    Dovecot server;
    server.Save("waiter", "INBOX", MakeMail("old"));
    std::atomic<int> rings = 0;
    const auto client = MakeClient(server, "waiter");
    const auto checker = Watch(*client, rings);
    const auto hasBothConnections = [&] {
        const std::string who = server.Admin({"who", "-1"});
        return who.find("waiter") != who.rfind("waiter");
    };
    ASSERT_TRUE(WaitUntil(hasBothConnections));

    server.Save("waiter", "INBOX", MakeMail("new"));
    EXPECT_TRUE(WaitUntil([&] { return rings == 1; }, 3s));

    server.Stop();
    server.Fill("waiter", 6, [](int) { return MakeMail("missed"); });
    server.Start();
    EXPECT_TRUE(WaitUntil([&] { return rings == 2; }, 30s));
    checker->Stop();
}

TEST(NewMail, RingsForMailThatCameAfterTheFolderWasListed) {
    TestServer().Save("early", "INBOX", MakeMail("old"));
    const auto client = MakeClient(TestServer(), "early");
    const auto store = FolderStore::Create();
    CMiniComPointerT<IEMailFolderSync> sync;
    client->GetLib().CreateSyncFolder("INBOX", store->MakePolicy().Get(), sync.Receive());
    sync->Start();
    ASSERT_TRUE(store->WaitForFinish());
    TestServer().Save("early", "INBOX", MakeMail("between"));

    std::atomic<int> rings = 0;
    const auto checker = Watch(*client, rings);
    EXPECT_TRUE(WaitUntil([&] { return rings == 1; }));
}

} // namespace
