/*
 * Checks that news of mail reaches the callback whether the server pushes it, has to be asked, was
 * away, or fell silent. SyncInbox lists the folder and so fixes what counts as old, Watch starts a
 * checker, and Bell counts its calls while the test polls that count with WaitUntil. Dead lines
 * are played by freezing or killing the server's processes for one user. The proof and poll
 * intervals are shared by the whole program, so a test that shortens one sets it long again at its
 * end.
 */
#include "platform/mailwire/account/sync/NewMailWatch.h"
#include "platform/mailwire/imap/Idle.h"
#include "tests/mailwire/client/FolderStore.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Proxy.h"

#include <gtest/gtest.h>

#include <atomic>
#include <boost/algorithm/string/replace.hpp>
#include <csignal>
#include <filesystem>

using namespace std::chrono_literals;

namespace {

// The count is atomic because the test polls it while calls may come in. It is held by reference
// and must outlive those calls, so the tests declare it before the checker, which is then released
// first.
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
    // Set before Start, so that no early news finds the checker without a callback.
    checker->SetCallback(new Bell(rings));
    checker->Start();
    return checker;
}

// From then on every new mail is news, however late the watch begins.
void SyncInbox(MailClient& client, const char* name = "INBOX") {
    const auto store = FolderStore::Create();
    CMiniComPointerT<IEMailFolderSync> sync;
    client.GetLib().CreateSyncFolder(name, store->MakePolicy().Get(), sync.Receive());
    sync->Start();
    // A failed ASSERT leaves only this helper; the calling test goes on.
    ASSERT_TRUE(store->WaitForFinish());
}

TEST(NewMail, RingsForMailThatComesNowOrCameWhileTheServerWasAway) {
    Dovecot server;
    server.Save("waiter", "INBOX", MakeMail("old"));
    std::atomic<int> rings = 0;
    const auto client = MakeClient(server, "waiter");
    SyncInbox(*client);
    const auto checker = Watch(*client, rings);
    // The list has a line for each connection. First and last place of the name differ only if it
    // occurs at least twice; with one or none they are equal. One connection comes from the sync,
    // the other from the watch.
    const auto hasBothConnections = [&] {
        const std::string who = server.Admin({"who", "-1"});
        return who.find("waiter") != who.rfind("waiter");
    };
    ASSERT_TRUE(WaitUntil(hasBothConnections));

    server.Save("waiter", "INBOX", MakeMail("new"));
    EXPECT_TRUE(WaitUntil([&] { return rings == 1; }));

    // The six mails arrive while nobody is connected, so the client can learn of them only after
    // it has connected again; rings then has to get from 1 to 2.
    server.Stop();
    server.Fill("waiter", 6, [](int) { return MakeMail("missed"); });
    server.Start();
    EXPECT_TRUE(WaitUntil([&] { return rings == 2; }));
    checker->Stop();
}

TEST(NewMail, RingsForMailThatCameAfterTheFolderWasListed) {
    TestServer().Save("early", "INBOX", MakeMail("old"));
    const auto client = MakeClient(TestServer(), "early");
    // IMAP takes INBOX in any case, so a listing under this spelling must also serve the watch as
    // its starting point.
    SyncInbox(*client, "Inbox"); // as some large servers list it
    TestServer().Save("early", "INBOX", MakeMail("between"));

    std::atomic<int> rings = 0;
    const auto checker = Watch(*client, rings);
    EXPECT_TRUE(WaitUntil([&] { return rings == 1; }));
}

TEST(NewMail, IsWatchedAgainSoonAfterTheLineHasDiedInSilence) {
    const auto client = MakeClient(TestServer(), "sleeper");
    SyncInbox(*client);
    Mailwire::SetProofInterval(100ms);
    std::atomic<int> rings = 0;
    const auto checker = Watch(*client, rings);
    ASSERT_TRUE(WaitUntil([] { return ServingProcesses(TestServer(), "sleeper").size() == 2; }));
    const std::vector<pid_t> dead = ServingProcesses(TestServer(), "sleeper");
    // A frozen process keeps its sockets open: the client sees no close and no error, just
    // silence. The ring below therefore needs a new connection. SIGKILL later also ends processes
    // that are stopped.
    for (const pid_t process : dead)
        kill(process, SIGSTOP);
    TestServer().Save("sleeper", "INBOX", MakeMail("missed"));
    EXPECT_TRUE(WaitUntil([&] { return rings == 1; }));
    Mailwire::SetProofInterval(1min);
    for (const pid_t process : dead)
        kill(process, SIGKILL);
}

TEST(DeadLine, IsToldOfSoonAlsoWhenItWasUsedAMomentAgo) {
    const auto client = MakeClient(TestServer(), "silent");
    const auto list = [](auto& lib, auto* cb) { lib.ListFolder(cb); };
    ASSERT_TRUE(client->Ask(list).IsSuccess());
    std::this_thread::sleep_for(2500ms); // that moment
    const std::vector<pid_t> dead = ServingProcesses(TestServer(), "silent");
    for (const pid_t process : dead)
        kill(process, SIGSTOP);
    // Started without waiting, as the frozen server cannot answer. The test wants the trouble to
    // show among the sign-ins within 40 seconds; the wait at the end only makes sure that the
    // request is over before the client goes.
    auto answer = client->Start(list);
    EXPECT_TRUE(WaitUntil([&] { return !client->GetSignIns().failures.empty(); }, 40s));
    for (const pid_t process : dead)
        kill(process, SIGKILL);
    answer.wait();
}

// With a folder open, the server may answer first what was asked last.
TEST(DeadLine, IsLookedForWithoutLosingWhatALivingServerAnswers) {
    const auto client = MakeClient(TestServer(), "pausing");
    SyncInbox(*client);
    std::this_thread::sleep_for(2500ms);
    EXPECT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).IsSuccess());
}

TEST(NewMail, AndTextsAndFilesComeWhereTheServerAllowsFewConnections) {
    Mailwire::NewMailWatch::SetPollInterval(20ms);
    for (const char* limit : {"1", "2"}) {
        Dovecot::Options options;
        // Dovecot counts connections per user and address. With a limit of 1, the watch, the text
        // and the attachment must all get by with a single one.
        options.settings = std::string("mail_max_userip_connections = ") + limit;
        const Dovecot server(options);
        server.Save("limited", "INBOX", MakeMail("old"));
        const auto client = MakeClient(server, "limited");
        SyncInbox(*client);
        std::atomic<int> rings = 0;
        const auto checker = Watch(*client, rings);
        for (const bool isAttachment : {false, true})
            EXPECT_EQ(client->StartDownload("INBOX", 1, "1", nullptr, nullptr, isAttachment).get().bytes,
                      "text\r\n")
                << limit << isAttachment;
        server.Save("limited", "INBOX", MakeMail("new"));
        EXPECT_TRUE(WaitUntil([&] { return rings == 1; }, 20s)) << limit;
        checker->Stop();
    }
    Mailwire::NewMailWatch::SetPollInterval(2min);
}

TEST(NewMail, IsAskedForWhereTheServerTellsNothing) {
    Dovecot::Options options;
    // The proxies replace words in the passing bytes, which works only without encryption.
    options.settings = "ssl = no";
    const Dovecot server(options);
    const auto replace = [](const std::string& from, const std::string& to) {
        // Captured by value, as the proxies call this after both parameters are gone.
        return [=](std::string& bytes) { boost::replace_all(bytes, from, to); };
    };
    Mailwire::NewMailWatch::SetPollInterval(20ms);
    // One proxy strikes IDLE from what the server announces; the other leaves the announcement
    // alone and spoils the command, so the server refuses it.
    const Proxy withoutIdle(server.GetPort(), replace(" IDLE", ""));
    const Proxy refusingIdle(server.GetPort(), nullptr, replace("idle IDLE", "idle REFUSED"));
    for (const Proxy* proxy : {&withoutIdle, &refusingIdle}) {
        // The ports differ, so each proxy gets a user with an empty INBOX.
        const std::string user = "asker" + std::to_string(proxy->GetPort());
        const auto client = MakePlainClient(proxy->GetPort(), user);
        std::atomic<int> rings = 0;
        const auto checker = Watch(*client, rings);
        // The first look only learns what is there, so mail has to come after it.
        EXPECT_TRUE(WaitUntil([&] {
            server.Save(user, "INBOX", MakeMail("new"));
            return rings > 0;
        }));
        checker->Stop();
    }
    Mailwire::NewMailWatch::SetPollInterval(2min);
}

// Some servers lock the account after three refusals.
TEST(NewMail, IsLookedForOnlyOnceAnotherConnectionHasFoundThePasswordToBeRight) {
    // Each refusal takes two seconds, time enough for other connections to try the old password
    // too if they did not hold back.
    Dovecot server({.settings = "auth_failure_delay = 2 secs"});
    server.Save("changed", "INBOX", MakeMail("mail"));
    const auto client = MakeClient(server, "changed");
    ASSERT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).IsSuccess());
    const std::vector<pid_t> first = ServingProcesses(server, "changed");
    std::atomic<int> rings = 0;
    const auto checker = Watch(*client, rings);
    // Counts three connections: for requests, for the watch and for downloads. Each try downloads
    // again, as that is what opens the third.
    const auto areAllIn = [&] {
        client->Download("INBOX", 1, "1");
        return ServingProcesses(server, "changed").size() == 3;
    };
    ASSERT_TRUE(WaitUntil(areAllIn));
    const std::vector<pid_t> all = ServingProcesses(server, "changed");
    server.ChangePassword("newer");
    kill(first.at(0), SIGKILL);
    // A process that has ended shows no open files or no longer has the directory at all; either
    // way its connection is closed. So the client loses this one before the others are killed.
    ASSERT_TRUE(WaitUntil([&] {
        std::error_code isGone;
        return std::filesystem::is_empty("/proc/" + std::to_string(first[0]) + "/fd", isGone) || isGone;
    }));
    for (const pid_t id : all)
        kill(id, SIGKILL);
    const auto text = client->StartDownload("INBOX", 1, "1");
    ASSERT_TRUE(WaitUntil([&] { return !client->GetSignIns().failures.empty(); }));

    Settings settings = SettingsFor(server, "changed");
    settings.password = "newer";
    client->SetConfig(settings);
    EXPECT_TRUE(WaitUntil(areAllIn));
    const std::string log = server.GetLog();
    // Equal first and last places mean that the refusal was logged exactly once. The check against
    // npos is needed, since two failed searches would be equal as well.
    const std::size_t refused = log.find("auth failed");
    EXPECT_NE(refused, log.npos);
    EXPECT_EQ(refused, log.rfind("auth failed")) << log;
}

} // namespace
