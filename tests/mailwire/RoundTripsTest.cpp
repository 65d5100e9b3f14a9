/*
 * Checks how sparingly the client talks to the server and which requests may overtake others. The
 * usual path is to fill a mailbox, connect through Commands, let a FolderStore sync the folder,
 * and then count the recorded commands. Commands is a proxy before the plain server that notes
 * what the client sends. Where the order matters, callbacks such as Gate and Holder stop one of
 * the client's threads until the test sets a promise, so each of these promises must be set before
 * the test waits for the held request.
 */
#include "tests/mailwire/client/FolderStore.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Proxy.h"
#include "tests/support/Patience.h"
#include "tests/support/SignedBlock.h"

#include <gmock/gmock.h>

#include <sstream>

// What counts on a slow line: how often the server is asked, and what waits for what.

namespace {

class Commands {
public:
    int GetPort() const { return m_proxy.GetPort(); }
    // Returns a copy, so that callers can search it without the lock while the proxy goes on
    // adding lines.
    std::vector<std::string> Get() const {
        const std::lock_guard lock(m_mutex);
        return m_lines;
    }
    // Those that are sent together count as one.
    int CountExchanges() const { return m_exchanges; }
    // Counts lines that contain the text, not how often it occurs in them.
    long Count(const char* text) const {
        return std::ranges::count_if(Get(),
                                     [&](const std::string& line) { return line.find(text) != line.npos; });
    }

private:
    mutable std::mutex m_mutex;
    std::vector<std::string> m_lines;
    std::atomic<int> m_exchanges = 0;
    // Must stay the last member: its callback uses the mutex, the list and the counter, which
    // therefore have to exist before the proxy starts and until it has ended.
    const Proxy m_proxy{PlainServer().GetPort(), nullptr, [this](std::string& bytes) {
                            // One call stands for one piece from the client. Three commands sent
                            // together add three lines but a single exchange. The carriage return
                            // stays at the end of each line, which doesn't matter to a search for
                            // a part of it.
                            ++m_exchanges;
                            const std::lock_guard lock(m_mutex);
                            std::istringstream lines(bytes);
                            for (std::string line; std::getline(lines, line);)
                                m_lines.push_back(line);
                        }};
};

void Fill(const std::string& user, int count) {
    // The index begins at 0 and the UIDs at 1, so the mail with UID 7 has the text "text7".
    PlainServer().Fill(user, count, [](int i) { return MakeMail("mail", "text" + std::to_string(i + 1)); });
}

TEST(RoundTrips, SixExchangesBringTheFoldersAndTheFirstBatch) {
    Fill("six", 3);
    const Commands commands;
    const auto client = MakePlainClient(commands.GetPort(), "six");
    std::this_thread::sleep_for(std::chrono::milliseconds(200)); // all answers to the sign-in have come
    client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); });
    const auto store = FolderStore::Create();
    const auto sync = store->Start(*client);
    ASSERT_TRUE(store->WaitForFinish());
    // The proxy was there before the client, so the sign-in counts among the six, as do the folder
    // list and the sync.
    EXPECT_LE(commands.CountExchanges(), 6);
}

TEST(RoundTrips, TextsOfListedMailsComeTogetherAndEachIsItsOwn) {
    Fill("together", 50);
    const Commands commands;
    const auto client = MakePlainClient(commands.GetPort(), "together");
    const auto store = FolderStore::Create();
    const auto sync = store->Start(*client);
    ASSERT_TRUE(store->WaitForFinish());
    // Asks for each text by itself, from the newest mail to the oldest. The number in the text
    // shows that no mail got the text of another from the same batch.
    for (unsigned uid = 50; uid > 0; --uid)
        EXPECT_EQ(client->Download("INBOX", uid, "1").bytes, "text" + std::to_string(uid) + "\r\n");
    // Fifty downloads may cost only two fetches, so texts must come along in batches and be kept
    // until they are asked for.
    EXPECT_EQ(commands.Count("BODY.PEEK[1]"), 2);
}

// Out of these no server cuts a part.
TEST(RoundTrips, MailsThatWereSignedInOneBlockComeTogetherAndWithTheirTexts) {
    // UIDs 10, 20, 30, 40 and 50 get 60,000 characters, the others a single one. The UID at the
    // end makes each text differ.
    const auto text = [](unsigned uid) {
        return std::string(uid % 10 == 0 ? 60'000 : 1, 'x') + std::to_string(uid);
    };
    PlainServer().Fill("signed", 50, [&](int i) {
        return "Content-Type: application/pkcs7-mime\r\nContent-Transfer-Encoding: base64\r\n\r\n" +
               SignedBlock("Content-Type: text/plain\r\n\r\n" + text(i + 1));
    });
    const Commands commands;
    const auto client = MakePlainClient(commands.GetPort(), "signed");
    const auto store = FolderStore::Create();
    const auto sync = store->Start(*client);
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails().size(), 50u);
    // Part 1 is the signed block and 1.1 the text within it, which the client has to unpack from
    // the whole mail by itself.
    for (unsigned uid = 50; uid > 0; --uid)
        EXPECT_EQ(client->Download("INBOX", uid, "1.1").bytes, text(uid));
    EXPECT_LE(commands.Count("BODY.PEEK[]"), 5); // as many are large
}

// That of a thousand files is long, and each file is asked for by itself.
TEST(RoundTrips, AMailsStructureComesOnceForAllItsParts) {
    // Three parts, of which the last is empty. That one serves below to tell an empty part from a
    // mail that is gone.
    PlainServer().Save(
        "parts", "INBOX",
        "MIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=x\r\n\r\n--x\r\n\r\nfirst"
        "\r\n--x\r\n\r\nsecond\r\n--x\r\n\r\n\r\n--x--\r\n");
    const Commands commands;
    const auto client = MakePlainClient(commands.GetPort(), "parts");
    const auto store = FolderStore::Create();
    const auto sync = store->Start(*client);
    ASSERT_TRUE(store->WaitForFinish());
    // The sync may have asked for structures, too, so only what comes after it is counted.
    const auto before = commands.Count("BODYSTRUCTURE");
    const auto load = [&](const char* partId) {
        return client->StartDownload("INBOX", 1, partId, nullptr, nullptr, true).get();
    };
    EXPECT_EQ(load("1").bytes, "first");
    EXPECT_EQ(load("2").bytes, "second");
    EXPECT_TRUE(load("3").IsSuccess());
    EXPECT_EQ(commands.Count("BODYSTRUCTURE") - before, 1);
    // Part 3 was loaded with success a moment ago and had no content. The same request must now
    // fail with 7, so an empty result alone can't be the sign of a missing mail.
    PlainServer().Admin({"expunge", "-u", "parts", "mailbox", "INBOX", "all"});
    EXPECT_EQ(load("3").code, 7) << "gone, not empty";
}

TEST(RoundTrips, NoTextInStockOutlivesItsFoldersNumbering) {
    const auto client = MakeClient(TestServer(), "stock");
    const auto store = FolderStore::Create();
    for (const std::string text : {"old", "new"}) {
        TestServer().Admin({"mailbox", "create", "-u", "stock", "Box"});
        for (int i = 0; i < 3; ++i)
            TestServer().Save("stock", "Box", MakeMail("mail", text));
        // Sets the numbering by hand, 1 for the first folder and 2 for the second, so that the two
        // differ although name and UIDs are the same.
        TestServer().Admin(
            {"mailbox", "update", "-u", "stock", "--uid-validity", text == "old" ? "1" : "2", "Box"});
        const auto sync = store->Start(*client, "Box");
        ASSERT_TRUE(store->WaitForFinish());
        // The first round reads mail 3, which may bring the texts of 1 and 2 into the stock as
        // well. The second round asks for 2: a stock that went by folder name and UID alone would
        // answer "old".
        const unsigned uid = text == "old" ? 3 : 2;
        EXPECT_EQ(client->Download("Box", uid, "1").bytes, text + "\r\n");
        client->Ask([](auto& lib, auto* cb) { lib.CountEMail("INBOX", cb); }); // both connections leave it
        client->Download("INBOX", 1, "1");
        TestServer().Admin({"mailbox", "delete", "-u", "stock", "Box"});
    }
}

// Stops a download at its first report of progress, on the thread that reports it. Once the future
// is ready, later reports pass without delay.
class Gate : public CBaseMiniComImplT<Gate, ICommonProgressCallback> {
public:
    explicit Gate(std::shared_future<void> open) : m_open(std::move(open)) {}
    void OnProgress(unsigned long) override { m_open.wait(); }

private:
    const std::shared_future<void> m_open;
};

TEST(RoundTrips, ATextDoesNotWaitForAnAttachment) {
    Fill("overtake", 2);
    const auto client = MakePlainClient(PlainServer().GetPort(), "overtake");
    std::promise<void> open;
    auto file = client->StartDownload("INBOX", 1, "1", nullptr, new Gate(open.get_future().share()), true);
    auto text = client->StartDownload("INBOX", 2, "1");
    // The attachment can't end before the gate opens, so a text that waited for it would run into
    // the time limit here.
    EXPECT_EQ(text.wait_for(Patience()), std::future_status::ready);
    // Has to come before file.get(), which would otherwise wait for the closed gate forever.
    open.set_value();
    EXPECT_EQ(text.get().bytes, "text2\r\n");
    EXPECT_TRUE(file.get().IsSuccess());
}

// Keeps the connection's thread until it is let go.
class Holder : public CBaseMiniComImplT<Holder, ICommonSyncCallback> {
public:
    // The first promise is held by reference and must outlive the callback.
    Holder(std::promise<void>& reached, std::future<void> open)
        : m_reached(reached)
        , m_open(std::move(open)) {}
    void OnSync(IDllErrorCode*) override {
        // A promise takes only one value, so each Holder serves a single request.
        m_reached.set_value();
        m_open.wait();
    }

private:
    std::promise<void>& m_reached;
    const std::future<void> m_open;
};

TEST(RoundTrips, AFlagGoesBeforeTheSyncsThatWait) {
    Fill("urgent", 3);
    const Commands commands;
    const auto client = MakePlainClient(commands.GetPort(), "urgent");
    const unsigned uid = 2;
    std::promise<void> reached, open;
    client->GetLib().ListFolder(new Holder(reached, open.get_future()));
    // From here on the connection's thread is known to be held, and what is asked next has to
    // queue.
    reached.get_future().wait();
    std::vector<CMiniComPointerT<IEMailFolderSync>> syncs;
    for (int i = 0; i < 10; ++i) {
        const std::string folder = "Box" + std::to_string(i);
        PlainServer().Admin({"mailbox", "create", "-u", "urgent", folder});
        syncs.push_back(FolderStore::Create()->Start(*client, folder.c_str()));
    }
    // Held once more, when the syncs have started and their first steps wait.
    std::promise<void> started, goOn;
    // A count of 0 names no mail to delete. The request only takes a place in the queue behind the
    // starts of the ten syncs, and its callback holds the thread a second time.
    client->GetLib().DeleteEMail("INBOX", &uid, 0, new Holder(started, goOn.get_future()));
    open.set_value();
    started.get_future().wait();
    // Asked for last, when the steps of the syncs are already waiting, and yet it has to be sent
    // first.
    auto flag = client->Start([&](auto& lib, auto* cb) { lib.DoEMailFlag("INBOX", &uid, 1, 1, 4, cb); });
    goOn.set_value();
    EXPECT_TRUE(flag.get().IsSuccess());
    const std::vector<std::string> lines = commands.Get();
    // Gives the position of the first line with the text, or the end if there is none. A search
    // that hasn't been sent yet thus counts as later than the flag. Both positions must come from
    // the same copy of the lines, or they couldn't be compared.
    const auto first = [&](const char* text) {
        return std::ranges::find_if(lines,
                                    [&](const std::string& line) { return line.find(text) != line.npos; });
    };
    EXPECT_LT(first("STORE"), first("SEARCH"));
}

// The writer's answer to the second batch is held back until its mails have been asked for.
TEST(RoundTrips, MailsAreFetchedWhileTheProgramStoresAndADeletedOneStaysAway) {
    // Plays the program's side of a sync: it agrees to each batch of UIDs and counts the mails
    // whose headers arrive. Only the second batch is left unanswered, and its response goes to the
    // test.
    class Policy : public CBaseMiniComImplT<Policy, IFolderSyncPolicy> {
    public:
        void DoFilter(const unsigned* uids, int count, IFolderSyncResponse* response) override {
            if (++m_batches == 2)
                second.set_value({response, {uids, uids + count}});
            else
                response->Answer(uids, count, nullptr, 0);
        }
        void DoWithHeaderList(IDllJsonData* mails) override { m_count += Items(mails).size(); }
        void OnSyncFinished(int) override { finished.set_value(m_count); }
        void DoWithFlagList(IDllJsonData*) override {}
        bool IsContinue(IDllJsonData*) override { return true; }
        void DoWhenError(IDllErrorCode*) override {}

        std::promise<std::pair<CMiniComPointerT<IFolderSyncResponse>, std::vector<unsigned>>> second;
        std::promise<std::size_t> finished;

    private:
        int m_batches = 0;
        std::size_t m_count = 0;
    };
    Fill("overlap", 400);
    const Commands commands;
    const auto client = MakePlainClient(commands.GetPort(), "overlap");
    const CMiniComPointerT<Policy> policy = new Policy;
    auto second = policy->second.get_future();
    auto finished = policy->finished.get_future();
    CMiniComPointerT<IEMailFolderSync> sync;
    client->GetLib().CreateSyncFolder("INBOX", policy.Get(), sync.Receive());
    sync->Start();
    const auto [response, uids] = second.get();
    // A range that begins at UID 1 belongs to the second batch, whose answer is still held. So
    // this waits until its mails are requested without the program's word.
    ASSERT_TRUE(WaitUntil([&] { return commands.Count("UID FETCH 1:") > 0; }));
    // Lies in the batch that is already being fetched. The answer below still names it, but it
    // mustn't reach the program, which leaves 399 of the 400 mails.
    const unsigned uid = 7;
    EXPECT_TRUE(client->Ask([&](auto& lib, auto* cb) { lib.DeleteEMail("INBOX", &uid, 1, cb); }).IsSuccess());
    response->Answer(uids.data(), static_cast<int>(uids.size()), nullptr, 0);
    EXPECT_EQ(finished.get(), 399u);
}

} // namespace
