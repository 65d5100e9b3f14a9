/*
 * Checks that synchronising a folder makes a local store equal to the folder on the server, also
 * when mail comes and goes, the connection breaks, the folder is numbered anew or replies are
 * damaged. A test fills a mailbox, makes a sync that writes to a FolderStore through a policy,
 * starts it and waits for the store to report the finish. The store records batches, removals and
 * errors. Its mails are compared with what the server's own admin tool lists, which doesn't pass
 * through the client. Proxies change replies or act at a chosen moment between two of them.
 */
#include "tests/mailwire/client/FolderStore.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Proxy.h"

#include <gmock/gmock.h>

#include <sstream>

namespace {

using Sync = CMiniComPointerT<IEMailFolderSync>;

// The sync is only made here. The caller starts it, and may set its range or count before that.
Sync MakeSync(MailClient& client, const char* folder, FolderStore& store,
              const FolderStore::Options& options = {}) {
    Sync sync;
    client.GetLib().CreateSyncFolder(folder, store.MakePolicy(options).Get(), sync.Receive());
    return sync;
}

// Reads the folder with the admin tool into the same form as the store's mails, uid to flags and
// subject, so that the two can be compared with one check.
FolderStore::Mails OnServer(const std::string& user, const std::string& folder) {
    FolderStore::Mails mails;
    std::istringstream lines(
        TestServer().Admin({"-f", "tab", "fetch", "-u", user, "uid flags hdr.subject", "mailbox", folder}));
    std::string line;
    // The first line holds the names of the columns.
    std::getline(lines, line);
    while (std::getline(lines, line)) {
        std::istringstream fields(line);
        std::string uid, flags, subject;
        std::getline(fields, uid, '\t');
        std::getline(fields, flags, '\t');
        std::getline(fields, subject, '\t');
        // The flags become bits: 1 for seen, 2 for answered, 4 for flagged. A mail with "\Seen
        // \Flagged" gets 5.
        const auto has = [&](const char* flag) { return flags.find(flag) != std::string::npos; };
        mails[static_cast<unsigned>(std::stoul(uid))] = {
            (has("\\Seen") ? 1 : 0) | (has("\\Answered") ? 2 : 0) | (has("\\Flagged") ? 4 : 0), subject};
    }
    return mails;
}

// The subjects count from 0 and the uids from 1, so in a new mailbox uid 5 is "mail4".
void Fill(const std::string& user, int count) {
    TestServer().Fill(user, count, [](int i) { return MakeMail("mail" + std::to_string(i)); });
}

// The address of the parameter may be passed on because Ask comes back only with the outcome.
Outcome Delete(MailClient& client, const char* folder, unsigned uid) {
    return client.Ask([&](auto& lib, auto* cb) { lib.DeleteEMail(folder, &uid, 1, cb); });
}

TEST(FolderSync, BringsAWholeFolderAndRemovesWhatIsGone) {
    constexpr int kCount = 10000;
    Fill("sync", kCount);
    const auto client = MakeClient(TestServer(), "sync");
    const auto store = FolderStore::Create();
    const Sync first = MakeSync(*client, "INBOX", *store);
    first->Start();
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails().size(), kCount);
    EXPECT_EQ(store->GetMails(), OnServer("sync", "INBOX"));
    // The first batch has 200 mails, as the scroll test below shows. Then come nine of 1000 and
    // one of 800, and a closing batch that holds only a 0. That makes 12.
    EXPECT_EQ(store->GetBatches().size(), 1 + kCount / 1000 + 1); // a small one first

    // Takes mails from both ends and from the middle: 1 + 301 + 1 = 303, the count of removals
    // expected below.
    for (const char* gone : {"1", "5000:5300", "10000"})
        TestServer().Admin({"expunge", "-u", "sync", "mailbox", "INBOX", "uid", gone});
    // Changes a mail that stays, so the second run has to bring new flags and not only removals.
    TestServer().Admin({"flags", "add", "-u", "sync", "\\Answered", "mailbox", "INBOX", "uid", "17"});
    FolderStore::Options synced;
    synced.isSynced = true;
    const Sync second = MakeSync(*client, "INBOX", *store, synced);
    // A store that is marked as synced gets just one batch by itself, so the whole range is asked
    // for.
    second->SyncToIndex(kCount);
    second->Start();
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails(), OnServer("sync", "INBOX"));
    EXPECT_EQ(store->GetRemovedCount(), 303);
    EXPECT_TRUE(store->GetErrors().empty());
}

TEST(FolderSync, TakesNoMarkBackThatThePersonSetsMeanwhile) {
    PlainServer().Fill("marks", 2, [](int i) { return MakeMail("mail" + std::to_string(i)); });
    // The store, the pointer and the promise come before the proxy, since its callback refers to
    // them and locals are destroyed in reverse order.
    const auto store = FolderStore::Create();
    std::atomic<MailClient*> person = nullptr;
    std::promise<Outcome> marked;
    std::future<Outcome> answer = marked.get_future();
    const Proxy line(PlainServer().GetPort(), [&](std::string& bytes) {
        // Acts once, on the first list after the pointer is set. The exchange empties it, so later
        // lists pass untouched.
        MailClient* const client =
            bytes.find("* ESEARCH") == std::string::npos ? nullptr : person.exchange(nullptr);
        if (!client)
            return;
        // The list in the proxy's hands was made before the mark. The mark now goes into the store
        // and to the server, while the client is about to read that the mail has none.
        auto mails = store->GetMails();
        mails[2].flags = 1;
        store->SetMails(mails);
        const unsigned uid = 2;
        client->GetLib().DoEMailFlag("INBOX", &uid, 1, 1, 1, CMiniComPointerT(new Receiver(marked)).Get());
    });
    const auto client = MakePlainClient(line.GetPort(), "marks");
    const Sync first = MakeSync(*client, "INBOX", *store);
    first->Start();
    ASSERT_TRUE(store->WaitForFinish());

    // Set only now, so that the first synchronisation fills the store undisturbed.
    person = client.get();
    FolderStore::Options synced;
    synced.isSynced = true;
    const Sync second = MakeSync(*client, "INBOX", *store, synced);
    second->Start();
    ASSERT_TRUE(store->WaitForFinish());
    // Waits until the server has taken the mark. The store must still have it, although the older
    // list lacked it.
    EXPECT_TRUE(answer.get().IsSuccess());
    EXPECT_EQ(store->GetMails()[2].flags, 1);
}

// Another program sets it between the list and the mail, and takes it back later.
TEST(FolderSync, KeepsNoMarkThatWasThereOnlyWhenTheMailWasRead) {
    PlainServer().Fill("brief-mark", 1, [](int) { return MakeMail("mail"); });
    const auto mark = [](const char* change) {
        PlainServer().Admin({"flags", change, "-u", "brief-mark", "\\Answered", "mailbox", "INBOX", "all"});
    };
    std::atomic<bool> isListed = false;
    // The mark is added while the reply with the list is held here. So the list lacks it, and the
    // mail that is fetched next has it.
    const Proxy line(PlainServer().GetPort(), [&](std::string& bytes) {
        if (bytes.find("* ESEARCH") != bytes.npos && !isListed.exchange(true))
            mark("add");
    });
    const auto client = MakePlainClient(line.GetPort(), "brief-mark");
    const auto store = FolderStore::Create();
    const Sync sync = store->Start(*client);
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails()[1].flags & 2, 2);
    mark("remove");
    // To the list the mail looks the same as before, without the mark. The sync must compare with
    // what the store got from the mail, or the mark would stay for good.
    sync->Start();
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails()[1].flags & 2, 0);
}

TEST(FolderSync, EmptiesTheStoreWithTheFolder) {
    Fill("empty", 3);
    const auto client = MakeClient(TestServer(), "empty");
    const auto store = FolderStore::Create();
    const Sync first = MakeSync(*client, "INBOX", *store);
    first->Start();
    ASSERT_TRUE(store->WaitForFinish());
    // The mails come in one batch, and a batch with only a 0 closes the run.
    EXPECT_THAT(store->GetBatches(),
                testing::ElementsAre(testing::ElementsAre(1, 2, 3), testing::ElementsAre(0)));

    TestServer().Admin({"expunge", "-u", "empty", "mailbox", "INBOX", "all"});
    const Sync second = MakeSync(*client, "INBOX", *store);
    second->Start();
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_TRUE(store->GetMails().empty());
}

// A folder that was here before gets one batch, and more as the list is scrolled.
// The program may learn of a move before its store has come to the list that was read earlier.
TEST(FolderSync, LeavesWhatHasComeAfterItsFirstList) {
    const auto store = FolderStore::Create();
    for (const bool isAgain : {false, true}) {
        if (isAgain)
            store->SetMails({{1, {}}});
        // The client is new in each turn, so this is the first list it reads. The store's mail 1
        // is not in the empty folder and yet stays, while in the test above a client's second list
        // empties the store.
        const auto client = MakeClient(TestServer(), "moved");
        const Sync sync = store->Start(*client);
        ASSERT_TRUE(store->WaitForFinish());
        // The bool counts as 0 or 1: nothing in the first turn, the one kept mail in the second.
        EXPECT_EQ(store->GetMails().size(), isAgain);
    }
}

TEST(FolderSync, GoesOnDownToTheIndexThatIsAskedFor) {
    Fill("scroll", 1500);
    const auto client = MakeClient(TestServer(), "scroll");
    const auto store = FolderStore::Create();
    FolderStore::Options synced;
    synced.isSynced = true;
    const Sync sync = MakeSync(*client, "INBOX", *store, synced);
    sync->Start();
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails().size(), 200u);
    // Index 150 lies within the 200 mails that are there and brings nothing. Index 401 brings one
    // more batch of 1000, which makes 1200 mails in two batches.
    sync->SyncToIndex(150);
    sync->SyncToIndex(401);
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails().size(), 1200u);
    EXPECT_EQ(store->GetBatches().size(), 2u);
}

TEST(FolderSync, TheNewestMailsIncludeAllThatCameSinceTheLastTime) {
    Fill("latest", 300);
    const auto client = MakeClient(TestServer(), "latest");
    const auto store = FolderStore::Create();
    const Sync whole = MakeSync(*client, "INBOX", *store);
    whole->Start();
    ASSERT_TRUE(store->WaitForFinish());

    FolderStore::Options options;
    options.isSynced = true;
    options.asksFlags = false;
    // With 2 new mails the batch is filled up to the 5 asked for. With 7 it grows to 7, or two of
    // them would be missing from the store.
    for (const int added : {2, 7}) {
        for (int i = 0; i < added; ++i)
            TestServer().Save("latest", "INBOX", MakeMail("new"));
        const Sync latest = MakeSync(*client, "INBOX", *store, options);
        latest->SetSyncCount(5);
        latest->Start();
        ASSERT_TRUE(store->WaitForFinish());
        EXPECT_EQ(store->GetBatches().back().size(), std::max(added, 5));
        EXPECT_EQ(store->GetMails(), OnServer("latest", "INBOX"));
    }
    // A list of the newest few says nothing about the older mails, so none of them may count as
    // gone.
    EXPECT_EQ(store->GetRemovedCount(), 0);
}

// Each list is old as soon as it is read, and two synchronisations write to one store.
TEST(FolderSync, LosesNothingWhileNewMailComesIn) {
    Fill("busy", 3000);
    const auto client = MakeClient(TestServer(), "busy");
    const auto store = FolderStore::Create();
    const Sync whole = MakeSync(*client, "INBOX", *store);
    whole->Start();
    FolderStore::Options options;
    options.isSynced = true;
    options.asksFlags = false;
    Sync latest;
    for (int i = 0; i < 15; ++i) {
        TestServer().Save("busy", "INBOX", MakeMail("new" + std::to_string(i)));
        // The assignment lets go of the sync before, which may still be at work.
        latest = MakeSync(*client, "INBOX", *store, options);
        latest->SetSyncCount(5);
        latest->Start();
    }
    // Read after the last mail was saved, so the goal no longer moves. The contents are compared,
    // not a finish awaited, since 16 synchronisations write to this store.
    const auto mails = OnServer("busy", "INBOX");
    EXPECT_TRUE(WaitUntil([&] { return store->GetMails() == mails; }));
    EXPECT_EQ(store->GetRemovedCount(), 0);
}

TEST(FolderSync, ForgetsTheFolderWhenTheServerNumbersItAnew) {
    Fill("renumbered", 3);
    const auto client = MakeClient(TestServer(), "renumbered");
    const auto store = FolderStore::Create();
    const Sync first = MakeSync(*client, "INBOX", *store);
    first->Start();
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_TRUE(client->Download("INBOX", 2, "1").IsSuccess());

    // A uid that the server doesn't have stands for the old numbering, so a leftover would show in
    // the comparison at the end.
    store->SetMails({{77, {0, "a mail of the old numbering"}}});
    TestServer().Admin({"mailbox", "update", "-u", "renumbered", "--uid-validity", "4242", "INBOX"});
    client->Ask([](auto& lib, auto* cb) { lib.Login(cb); });
    // Uid 2 exists under both numberings but may now mean another mail. The request is refused
    // with response 3, and the server keeps all three.
    EXPECT_EQ(Delete(*client, "INBOX", 2).response, 3);
    EXPECT_EQ(OnServer("renumbered", "INBOX").size(), 3u);

    std::promise<void> writer;
    FolderStore::Options options;
    // The store holds back its answers until the promise is kept, which stops the second run in
    // the middle.
    options.answersAfter = writer.get_future().share();
    const Sync second = MakeSync(*client, "INBOX", *store, options);
    second->Start();
    // Two batches are from the first run, the mails and the closing one. The third is the first of
    // this run and is still unanswered.
    ASSERT_TRUE(WaitUntil([&] { return store->GetBatches().size() == 3; }));
    EXPECT_EQ(Delete(*client, "INBOX", 2).response, 3); // the person still sees the old mails
    writer.set_value();
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails(), OnServer("renumbered", "INBOX"));
    // Once the store has the new numbering, uid 2 is valid again for reading and deleting, and 3 -
    // 1 = 2 mails remain.
    EXPECT_TRUE(client->Download("INBOX", 2, "1").IsSuccess());
    EXPECT_TRUE(Delete(*client, "INBOX", 2).IsSuccess());
    EXPECT_EQ(OnServer("renumbered", "INBOX").size(), 2u);
}

TEST(FolderSync, RefusesTheUidsOfAnEarlierRunWhenTheFolderWasMadeAnew) {
    Fill("restarted", 2);
    TestServer().Admin({"mailbox", "update", "-u", "restarted", "--uid-validity", "4242", "INBOX"});
    const auto client = MakeClient(TestServer(), "restarted");
    // Tells the client which numbering the program's uids belong to. The server has 4242, so uids
    // from 17 are refused, and with 4242 the next deletion goes through.
    client->GetLib().SetUidValidity("INBOX", 17);
    EXPECT_EQ(Delete(*client, "INBOX", 1).response, 3);
    client->GetLib().SetUidValidity("INBOX", 4242);
    EXPECT_TRUE(Delete(*client, "INBOX", 2).IsSuccess());
    EXPECT_THAT(OnServer("restarted", "INBOX"), testing::ElementsAre(testing::Key(1u)));
}

// After a batch of new mails the next ones are fetched before the store says which it has.
TEST(FolderSync, HandsOverOnlyTheWantedOfTheMailsThatItFetchedAhead) {
    Fill("ahead", 700);
    const auto client = MakeClient(TestServer(), "ahead");
    const auto store = FolderStore::Create();
    for (int run = 0; run < 2; ++run) { // the first teaches the store the numbering
        store->SetMails({{300, {0, "was here before"}}});
        const Sync sync = MakeSync(*client, "INBOX", *store);
        sync->Start();
        ASSERT_TRUE(store->WaitForFinish());
    }
    EXPECT_EQ(store->GetMails().size(), 700u);
    // On the server uid 300 is "mail299". That subject would be here if the sync had handed over a
    // mail that the store already had.
    EXPECT_EQ(store->GetMails().at(300).subject, "was here before");
}

TEST(FolderSync, BeginsAnewWhenTheFolderIsNumberedAnewInTheMiddle) {
    Fill("midway", 1000);
    const auto client = MakeClient(TestServer(), "midway");
    const auto store = FolderStore::Create();
    std::promise<void> writer;
    FolderStore::Options options;
    options.answersAfter = writer.get_future().share();
    const Sync sync = MakeSync(*client, "INBOX", *store, options);
    sync->Start();
    ASSERT_TRUE(WaitUntil([&] { return !store->GetBatches().empty(); }));
    // The first batch is handed over but not answered, so the new numbering falls between two
    // batches.
    TestServer().Admin({"mailbox", "update", "-u", "midway", "--uid-validity", "4242", "INBOX"});
    client->Ask([](auto& lib, auto* cb) { lib.Login(cb); });
    writer.set_value();
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails(), OnServer("midway", "INBOX"));
    // One batch came before the change. Afterwards the 1000 mails come again as 200 and 800, and
    // then the closing batch.
    EXPECT_EQ(store->GetBatches().size(), 1u + 2 + 1);
    EXPECT_EQ(store->GetRemovedCount(), 0);
}

TEST(FolderSync, RepeatsABatchThatTheWriterGaveUpOnWithoutLosingMail) {
    Fill("gaveup", 250);
    const auto client = MakeClient(TestServer(), "gaveup");
    const auto store = FolderStore::Create();
    FolderStore::Options options;
    // The store leaves one batch without an answer. Its mails must come again, and none may be
    // taken for removed.
    options.unansweredBatches = 1;
    const Sync sync = MakeSync(*client, "INBOX", *store, options);
    sync->Start();
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails(), OnServer("gaveup", "INBOX"));
    EXPECT_EQ(store->GetRemovedCount(), 0);
}

TEST(FolderSync, GoesOnAfterALostConnection) {
    Fill("kicked", 3000);
    const auto client = MakeClient(TestServer(), "kicked");
    const auto store = FolderStore::Create();
    std::promise<void> writer;
    FolderStore::Options options;
    options.answersAfter = writer.get_future().share();
    const Sync sync = MakeSync(*client, "INBOX", *store, options);
    sync->Start();
    ASSERT_TRUE(WaitUntil([&] { return !store->GetBatches().empty(); }));
    TestServer().Admin({"kick", "kicked"});
    // Goes on only when the server no longer lists the user, so the old connection is gone before
    // the store answers.
    ASSERT_TRUE(WaitUntil([] {
        return TestServer().Admin({"who", "kicked"}).find("kicked") == std::string::npos;
    }));
    writer.set_value();
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails(), OnServer("kicked", "INBOX"));
    // The break is reported once, and the same sync then carries on to the end without another
    // Start.
    EXPECT_EQ(store->GetErrors().size(), 1u);
    EXPECT_EQ(store->GetRemovedCount(), 0);
}

// Two structures can't be read, and they spoil the reply for the whole batch.
TEST(FolderSync, StepsAroundMailsWhoseStructureIsUnreadable) {
    Dovecot::Options options;
    options.settings = "ssl = no";
    const Dovecot server(options);
    server.Fill("spoiled", 30, [](int i) {
        // Holds for i = 4 and i = 24, which are uids 5 and 25.
        return "Subject: mail" + std::to_string(i) +
               "\r\nContent-Type: text/plain; charset=" + (i % 20 == 4 ? "spoiled" : "us-ascii") +
               "\r\n\r\ntext\r\n";
    });
    const Proxy proxy(server.GetPort(), [](std::string& reply) {
        // The pattern with its quotes has nine characters and so has the replacement, which keeps
        // the reply's length. The open brackets are never closed, so the structure can't be
        // parsed. The search ends because the replacement doesn't contain the pattern.
        for (std::size_t i = reply.find("\"spoiled\""); i != std::string::npos; i = reply.find("\"spoiled\""))
            reply.replace(i, 9, "(((((((((");
    });
    const auto client = MakePlainClient(proxy.GetPort(), "spoiled");

    const auto store = FolderStore::Create();
    const Sync sync = MakeSync(*client, "INBOX", *store);
    sync->Start();
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails().size(), 30u);
    // A mail with an unreadable structure is still stored, with its subject.
    EXPECT_EQ(store->GetMails().at(5).subject, "mail4");
    EXPECT_TRUE(store->GetErrors().empty());
}

// The program would delete what such a list lacks.
TEST(FolderSync, TakesNoListThatLacksMails) {
    Dovecot::Options options;
    options.settings = "ssl = no";
    const Dovecot server(options);
    server.Fill("lacking", 3, [](int) { return MakeMail("mail"); });
    std::atomic<bool> isLying = false;
    const Proxy proxy(server.GetPort(), [&](std::string& reply) {
        // Cuts the eight characters of the range out of the reply, which leaves a well-formed list
        // without these mails.
        if (const std::size_t list = reply.find(" ALL 2:3"); isLying && list != std::string::npos)
            reply.erase(list, 8);
    });
    const auto client = MakePlainClient(proxy.GetPort(), "lacking");
    const auto store = FolderStore::Create();
    const Sync first = MakeSync(*client, "INBOX", *store);
    first->Start();
    ASSERT_TRUE(store->WaitForFinish());

    // Only now, so that the store first gets all three mails and has something to lose.
    isLying = true;
    const Sync second = MakeSync(*client, "INBOX", *store);
    second->Start();
    ASSERT_TRUE(WaitUntil([&] { return !store->GetErrors().empty(); }));
    EXPECT_EQ(store->GetErrors()[0].code, 6); // it tries again later
    EXPECT_EQ(store->GetMails().size(), 3u);

    isLying = false; // and does not hold others up meanwhile
    const Sync third = MakeSync(*client, "INBOX", *store);
    third->Start();
    EXPECT_TRUE(store->WaitForFinish());
}

TEST(FolderSync, TakesAListThatTheServerConfirmsAgainstItsOwnCount) {
    Dovecot::Options options;
    options.settings = "ssl = no";
    const Dovecot server(options);
    server.Fill("miscounted", 3, [](int) { return MakeMail("mail"); });
    const Proxy proxy(server.GetPort(), [](std::string& reply) {
        // Every announcement of 3 mails becomes 4, so the count contradicts the list however often
        // the client asks. A sync that insisted on the count would never finish.
        if (const std::size_t count = reply.find("* 3 EXISTS"); count != std::string::npos)
            reply.replace(count, 3, "* 4");
    });
    const auto client = MakePlainClient(proxy.GetPort(), "miscounted");
    const auto store = FolderStore::Create();
    const Sync sync = MakeSync(*client, "INBOX", *store);
    sync->Start();
    // Stops at an error too, so a failure shows at once and not after the whole wait.
    ASSERT_TRUE(WaitUntil([&] { return store->GetMails().size() == 3 || !store->GetErrors().empty(); }));
    EXPECT_EQ(store->GetMails().size(), 3u);
}

TEST(FolderSync, EndsWhenTheFolderIsGone) {
    const auto client = MakeClient(TestServer(), "nofolder");
    const auto store = FolderStore::Create();
    const Sync sync = MakeSync(*client, "Nowhere", *store);
    sync->Start();
    // Nobody made this folder. The sync has to report the server's refusal, response 1, so the
    // test waits for an error and not for a finish.
    ASSERT_TRUE(WaitUntil([&] { return !store->GetErrors().empty(); }));
    EXPECT_EQ(store->GetErrors()[0].response, 1);
}

} // namespace
