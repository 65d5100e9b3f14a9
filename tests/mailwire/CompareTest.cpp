/*
 * Compares a synchronised folder with the server's own view after other programs have changed it.
 * Each test calls Begin for a first full sync, then Change to alter the mailbox behind the
 * client's back, Compare to sync again and ExpectEqual to hold the store against OnServer. All
 * traffic runs through a Line, which counts bytes and exchanges, so that some tests can also limit
 * the cost. The suite runs once for each entry of kServers.
 */
#include "tests/mailwire/client/FolderStore.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Proxy.h"
#include "tests/support/Patience.h"

#include <gmock/gmock.h>

// A folder that the program has as a whole, and what other programs do to it.

namespace {

using Sync = CMiniComPointerT<IEMailFolderSync>;

// A line on which each reply takes its time, so that what is sent between two of them is one exchange.
class Line {
public:
    // The first callback sees replies and the second sees what the client sends. Replies are
    // counted after changeReply has altered them.
    explicit Line(const Dovecot& server, std::function<void(std::string&)> changeReply = nullptr)
        : m_proxy(
              server.GetPort(),
              [this, changeReply](std::string& bytes) {
                  if (changeReply)
                      changeReply(bytes);
                  m_bytes += bytes.size();
                  m_isAsking = false;
              },
              [this](std::string& bytes) {
                  m_bytes += bytes.size();
                  // Only the first piece sent after a reply adds one: send, send, reply, send
                  // makes two exchanges.
                  m_exchanges += !m_isAsking.exchange(true);
              }) {}

    int GetPort() const { return m_proxy.GetPort(); }
    // Leaves m_isAsking alone, so the rest of a command already under way is not counted as a new
    // exchange.
    void Reset() { m_exchanges = m_bytes = 0; }
    int GetExchanges() const { return m_exchanges; }
    int GetBytes() const { return m_bytes; }

private:
    std::atomic<int> m_exchanges = 0, m_bytes = 0;
    std::atomic<bool> m_isAsking = false;
    // Declared last because its callbacks use the counters: they must exist before it starts and
    // outlive it.
    const Proxy m_proxy;
};

// The announced capabilities lack CONDSTORE, so the client gets no change counters and has to
// compare lists. The one static server is shared by two entries of kServers.
const Dovecot& ServerThatCountsNoChanges() {
    static const Dovecot server(
        {.settings = "ssl = no\nprotocol imap {\n imap_capability = IMAP4rev1 UIDPLUS IDLE\n}"});
    return server;
}

// Reads the truth past the client, through the server's admin tool. Mails marked as deleted are
// left out, as the store is expected to hide them. The subject is fixed, so this fits only
// mailboxes filled with MakeMail("mail").
FolderStore::Mails OnServer(const Dovecot& server, const std::string& user) {
    FolderStore::Mails mails;
    std::istringstream lines(
        server.Admin({"-f", "tab", "fetch", "-u", user, "uid flags", "mailbox", "INBOX"}));
    std::string line;
    // The first line holds the column titles, on which stoul would throw.
    std::getline(lines, line);
    while (std::getline(lines, line)) {
        const auto has = [&](const char* flag) { return line.find(flag) != line.npos; };
        if (has("\\Deleted"))
            continue;
        // The number at the start of the line is the UID; stoul stops at the tab behind it. Flags
        // are bits: read is 1, answered 2, starred 4, so a read and starred mail has 5.
        mails[static_cast<unsigned>(std::stoul(line))] = {
            has("\\Seen") | has("\\Answered") << 1 | has("\\Flagged") << 2, "mail"};
    }
    return mails;
}

// Such a server tells the next UID only when it is asked for a folder's status.
void HideNextUid(std::string& reply) {
    // The substitute has the same nine characters in length, so the reply keeps its size. It does
    // not contain the code searched for, so the loop ends.
    constexpr std::string_view kCode = "[UIDNEXT ";
    for (std::size_t i = 0; (i = reply.find(kCode, i)) != reply.npos;)
        reply.replace(i, kCode.size(), "[MYRIGHT ");
}

struct server_t {
    const char* name;
    const Dovecot& (*get)();
    // Null where replies pass unaltered.
    void (*changeReply)(std::string&);
};

// GoogleTest finds this by argument lookup and prints the name instead of the raw bytes of the
// struct.
void PrintTo(const server_t& server, std::ostream* out) {
    *out << server.name;
}

const server_t kServers[] = {{"Counted", PlainServer, nullptr},
                             {"Listed", ServerThatCountsNoChanges, nullptr},
                             {"ListedWithoutNextUid", ServerThatCountsNoChanges, HideNextUid}};

class Comparison : public testing::TestWithParam<server_t> {
protected:
    void Begin(const std::string& user, int count) {
        // Both "Listed" entries use the same server, so the one that alters replies needs a user
        // of its own, or it would find the other's mailbox already filled.
        m_user = user + std::string(GetParam().changeReply ? "2" : "");
        m_server.Fill(m_user, count, [](int) { return MakeMail("mail"); });
        m_client = MakePlainClient(m_line.GetPort(), m_user);
        m_sync = m_store->Start(*m_client);
        // A failed ASSERT leaves only this method, not the test that called it.
        ASSERT_TRUE(m_store->WaitForFinish());
        ASSERT_EQ(m_store->GetMails(), OnServer(m_server, m_user));
    }
    void Change(std::vector<std::string> command, const std::string& uids) {
        // The user option goes behind the subcommand, and "flags add" has two words where
        // "expunge" has one. {"flags", "add", "\\Seen"} with "17" becomes: flags add -u user \Seen
        // mailbox INBOX uid 17.
        command.insert(command.begin() + (command[0] == "flags" ? 2 : 1), {"-u", m_user});
        command.insert(command.end(), {"mailbox", "INBOX", "uid", uids});
        m_server.Admin(command);
    }
    void Compare() {
        // Reset comes first, so the counters cover this one sync. After ExpectEqual they may
        // belong to a later Compare that it made itself.
        m_line.Reset();
        m_sync->Start();
        ASSERT_TRUE(m_store->WaitForFinish());
    }
    // A server that counts no changes is asked for its list at intervals.
    void ExpectEqual() {
        const auto mails = OnServer(m_server, m_user);
        const auto deadline = std::chrono::steady_clock::now() + Patience();
        // A server that counts changes must be right after the first Compare; the others get
        // repeated ones until the deadline.
        while (GetParam().get != PlainServer && m_store->GetMails() != mails &&
               std::chrono::steady_clock::now() < deadline) {
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
            Compare();
        }
        EXPECT_TRUE(m_store->GetMails() == mails);
    }

    // Members go in reverse order: the sync and the client are released before the line they speak
    // through.
    const Dovecot& m_server = GetParam().get();
    Line m_line{m_server, GetParam().changeReply};
    std::string m_user;
    std::unique_ptr<MailClient> m_client;
    const std::shared_ptr<FolderStore> m_store = FolderStore::Create();
    Sync m_sync;
};

INSTANTIATE_TEST_SUITE_P(, Comparison, testing::ValuesIn(kServers),
                         [](const auto& info) { return info.param.name; });

// The program has moved it there, and knows it by the server's answer.
TEST_P(Comparison, TakesNoMailAwayThatCameAfterTheList) {
    Begin("arrivals", 2);
    m_server.Save(m_user, "INBOX", MakeMail("mail"));
    auto mails = m_store->GetMails();
    // The server has given out UIDs up to 3, so 4 exists only in the store. The odd subject would
    // show if the sync replaced the mail.
    mails[4] = {0, "moved here"};
    m_store->SetMails(mails);
    Compare();
    // merge keeps the store's entry where both have a UID, so 1 to 4 are expected, with 4
    // unchanged.
    mails.merge(OnServer(m_server, m_user));
    EXPECT_EQ(m_store->GetMails(), mails);
}

TEST_P(Comparison, BringsWhatOthersDoAnywhereInTheFolder) {
    Begin("compare", 1300);
    Change({"flags", "add", "\\Seen"}, "2,700,1299");
    Change({"flags", "remove", "\\Flagged"}, "1:100");
    Compare();
    ExpectEqual();

    Change({"expunge"}, "1,300:1000,1300");
    Compare();
    ExpectEqual();
    // 1 and 1300 are two mails and 300:1000 is 701, together 703.
    EXPECT_EQ(m_store->GetRemovedCount(), 703);

    for (int i = 0; i < 3; ++i)
        m_server.Save(m_user, "INBOX", MakeMail("mail"));
    // The three new mails have UIDs 1301 to 1303, so this changes an old mail and a new one in one
    // sync.
    Change({"flags", "add", "\\Answered"}, "3,1301");
    Change({"expunge"}, "4");
    Compare();
    ExpectEqual();
    Change({"expunge"}, "1:*");
    Compare();
    ExpectEqual();
    EXPECT_TRUE(m_store->GetErrors().empty());
}

// Most programs hide such a mail, and only some remove it at once.
TEST_P(Comparison, HidesWhatIsMarkedAsDeletedUntilTheMarkIsTakenBack) {
    Begin("marked", 300);
    Change({"flags", "add", "\\Deleted"}, "2,100:150,300");
    Compare();
    ExpectEqual();
    // 2 and 300 are two mails and 100:150 is 51, together 53: marked mails count as removed
    // although the server still has them.
    EXPECT_EQ(m_store->GetRemovedCount(), 53);

    Change({"flags", "remove", "\\Deleted"}, "2,120:150");
    Change({"expunge"}, "100,101");
    m_server.Save(m_user, "INBOX", MakeMail("mail"));
    // UID 301 is saved and marked between two syncs, so the store must not show it at all.
    Change({"flags", "add", "\\Deleted"}, "301");
    Compare();
    ExpectEqual();

    const auto again = MakePlainClient(m_line.GetPort(), m_user); // the marks change while it is closed
    Change({"flags", "remove", "\\Deleted"}, "102:119,300");
    Change({"flags", "add", "\\Deleted"}, "1,200");
    m_sync = m_store->Start(*again);
    ASSERT_TRUE(m_store->WaitForFinish());
    EXPECT_EQ(m_store->GetMails(), OnServer(m_server, m_user));
    Change({"flags", "add", "\\Deleted"}, "1:*");
    Compare();
    ExpectEqual();
    EXPECT_TRUE(m_store->GetErrors().empty());
}

TEST_P(Comparison, FindsAStarInALargeFolderSoonAndCheaply) {
    Begin("large", 3300); // about a third of them read
    Change({"flags", "add", "\\Flagged"}, "17");
    Compare();
    ExpectEqual();
    // Less than five bytes for each of the 3300 mails, so a full list of flags would not fit.
    EXPECT_LT(m_line.GetBytes(), 15'000);
}

TEST_P(Comparison, CostsOneExchangeWhenNothingHasChanged) {
    using Clock = std::chrono::steady_clock;
    Begin("unchanged", 1000);
    Change({"flags", "add", "\\Deleted"}, "1:10"); // some of which the server counts as unread
    std::vector<int> exchanges;
    std::size_t batchCount = 0;
    Clock::time_point begin;
    do { // until the machine is quick: the client looks closer at times, and asks whether a slow line still
         // lives
        m_server.Save(m_user, "INBOX", MakeMail("mail"));
        begin = Clock::now();
        Compare();
        // Taken after the new mail has arrived; the final check then proves that the idle syncs
        // passed nothing to the store.
        batchCount = m_store->GetBatches().size();
        m_client->Ask([](auto& lib, auto* cb) { lib.CountEMail("Sent", cb); }); // as after a click elsewhere
        exchanges.clear();
        for (int i = 0; i < 2; ++i) {
            Compare();
            exchanges.push_back(m_line.GetExchanges());
        }
    } while (Clock::now() - begin > std::chrono::seconds(5));
    EXPECT_THAT(exchanges, testing::ElementsAre(1, 1));
    EXPECT_LT(m_line.GetBytes(), 1000);
    EXPECT_EQ(m_store->GetBatches().size(), batchCount);
}

TEST_P(Comparison, BeginsAnewWithAnotherNumbering) {
    Begin("renumbered2", 3);
    // A new UIDVALIDITY voids all UIDs known so far, so the store may not match old mails to new
    // ones by number.
    m_server.Admin({"mailbox", "update", "-u", m_user, "--uid-validity", "4242", "INBOX"});
    m_client->Ask([](auto& lib, auto* cb) { lib.Login(cb); });
    Change({"expunge"}, "2");
    Compare();
    ExpectEqual();
}

// What the person does reaches the store before the server, which then has the last word.
TEST_P(Comparison, TellsAgainOfMailsThatThePersonHasChanged) {
    Begin("changed", 3);
    const unsigned uid = 2;
    auto mails = m_store->GetMails();
    // The store gets 1 | 4 ahead of the server, while the request below passes 1 alone. The
    // comparison must bring back the server's flags, whatever the store held.
    mails[uid].flags = 1 | 4;
    m_store->SetMails(mails);
    m_client->Ask([&](auto& lib, auto* cb) { lib.DoEMailFlag("INBOX", &uid, 1, 1, 1, cb); });
    Compare();
    ExpectEqual();
}

} // namespace
