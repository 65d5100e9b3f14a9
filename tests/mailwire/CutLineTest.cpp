/*
 * Cuts the connection at each piece that a command sends and checks that the server ends up as
 * after an uncut run. RunCut prepares a mailbox, arms a FragileLine, sends one request and lists
 * what the server then holds. The parameterised test first runs each command whole to learn its
 * number of pieces and the expected ending, then starts all cuts in parallel. Two further tests
 * look at moves where a similar or marked mail could be mistaken for the copy.
 */
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Proxy.h"

#include <gtest/gtest.h>

#include <atomic>
#include <boost/algorithm/string/erase.hpp>
#include <set>
#include <sstream>

// Commands whose connection dies under them, at every moment: none is lost, and none is done twice.

namespace {

// Ends the connection once, at the n-th piece that the client sends from now on.
class FragileLine {
public:
    explicit FragileLine(int serverPort)
        : m_proxy(
              serverPort,
              [this](std::string& reply) {
                  // exchange clears the mark in the same step, so just one reply is lost and the
                  // client's next connection works.
                  if (m_losesReply.exchange(false))
                      reply.clear();
              },
              [this](std::string& command) {
                  // The count goes on rising after the cut, so it meets the fatal number once. It
                  // starts at 1, so a fatal piece of 0 never cuts.
                  if (++m_pieces != m_fatalPiece)
                      return;
                  // If the command is to arrive, it passes and the next reply is dropped instead:
                  // the server has acted, but the client cannot know. Otherwise the command itself
                  // is emptied and the server never sees it.
                  m_losesReply = m_arrives.load();
                  if (!m_arrives)
                      command.clear();
              }) {}

    int GetPort() const { return m_proxy.GetPort(); }
    int GetPieces() const { return m_pieces; }
    void CutAt(int piece, bool arrives) {
        // The fatal number is set last, so that a cut armed here finds the count and the mode
        // already in place.
        m_pieces = 0;
        m_arrives = arrives;
        m_fatalPiece = piece;
    }

private:
    std::atomic<int> m_pieces = 0, m_fatalPiece = 0;
    std::atomic<bool> m_arrives = false, m_losesReply = false;
    // Last, since its callbacks use the atomics above from the moment it runs.
    const Proxy m_proxy;
};

const Dovecot& BasicServer() { // without MOVE and UIDPLUS
    static const Dovecot server(Dovecot::Options{false, "ssl = no\nimap_capability = IMAP4rev1"});
    return server;
}

// The mail between them, UID 2, is marked as deleted in RunCut, so a command that touches more
// than it was told to can be noticed.
constexpr unsigned kUids[] = {1, 3};
const std::string kOwnMail =
    "X-Zorvan-Guid: sent1\r\nMessage-ID: <sent1@zorvan.local>\r\nSubject: sent\r\n\r\ntext\r\n";

// The requests hand over bare pointers, so the UIDs and the mail are constants that outlive every
// run, in whichever thread.
const struct {
    const char* name;
    MailClient::Request request;
} kCommands[] = {
    {"star", [](auto& lib, auto* cb) { lib.DoEMailFlag("INBOX", kUids, 2, 1, 4, cb); }},
    {"move", [](auto& lib, auto* cb) { lib.MoveEMailTo("INBOX", "Sent", kUids, 2, cb); }},
    {"delete", [](auto& lib, auto* cb) { lib.DeleteEMail("INBOX", kUids, 2, cb); }},
    {"append",
     [](auto& lib, auto* cb) {
         lib.AppendMessage("Sent", kOwnMail.data(), static_cast<int>(kOwnMail.size()), cb);
     }},
    {"create", [](auto& lib, auto* cb) { lib.CreateFolder("Made", cb); }},
    {"rename", [](auto& lib, auto* cb) { lib.RenameFolder("Old", "New", cb); }},
    {"remove", [](auto& lib, auto* cb) { lib.DeleteFolder("Old", cb); }},
};

struct Ending {
    bool isSuccess = false;
    int pieces = 0;
    // A multiset keeps duplicates, so a mail appended or copied twice differs from one that is
    // there once.
    std::multiset<std::string> onServer; // folders and mails
};

// Needs a user not used before on that server, because what earlier runs left would be listed too.
Ending RunCut(const Dovecot& server, const std::string& user, const MailClient::Request& request, int piece,
              bool arrives) {
    const std::pair<const char*, const char*> mails[] = {{"one", ""}, {"two", "T"}, {"three", ""}};
    for (const auto& [subject, flags] : mails)
        server.Put(user, "INBOX", MakeMail(subject), flags, std::time(nullptr));
    FragileLine line(server.GetPort());
    const auto client = MakePlainClient(line.GetPort(), user);
    client->Ask([](auto& lib, auto* cb) { lib.CreateFolder("Old", cb); });
    // Armed only after the folder is made, so signing in and preparing are neither counted nor
    // cut.
    line.CutAt(piece, arrives);
    Ending ending;
    ending.isSuccess = client->Ask(request).IsSuccess();
    // For an uncut run this is the number of places at which the command can be cut.
    ending.pieces = line.GetPieces();
    std::istringstream lines(
        server.Admin({"mailbox", "list", "-u", user}) +
        server.Admin({"-f", "flow", "fetch", "-u", user, "mailbox hdr.subject flags", "all"}));
    // \Recent depends on which session saw a mail first, and a cut adds sessions, so it is taken
    // out before comparing.
    for (std::string line; std::getline(lines, line);)
        ending.onServer.insert(boost::erase_all_copy(line, "\\Recent"));
    return ending;
}

class CutLine : public testing::TestWithParam<bool> {};

INSTANTIATE_TEST_SUITE_P(Servers, CutLine, testing::Bool());

TEST_P(CutLine, EveryCommandIsDoneOnceWhereverTheLineIsCut) {
    const Dovecot& server = GetParam() ? BasicServer() : PlainServer();
    struct Case {
        std::string name;
        std::future<Ending> ending;
        std::multiset<std::string> expected;
    };
    std::vector<Case> cases;
    for (const auto& [name, request] : kCommands) {
        const std::string user = std::string("cut-") + name;
        // Piece 0 means no cut: this run gives the expected ending and the number of pieces.
        const Ending whole = RunCut(server, user, request, 0, false);
        ASSERT_TRUE(whole.isSuccess) << name;
        // Two runs for each piece: i = 4 loses the third piece on its way, i = 5 lets it arrive
        // and loses the reply. Each run has its own user, such as cut-move5.
        for (int i = 0; i < 2 * whole.pieces; ++i)
            cases.push_back({user + std::to_string(i),
                             std::async(std::launch::async, RunCut, std::ref(server),
                                        user + std::to_string(i), request, i / 2 + 1, i % 2 == 1),
                             whole.onServer});
    }
    // The runs are already under way, and get waits for each in turn. If the ASSERT above ends the
    // test early, the destructors of the futures still wait for theirs.
    for (auto& [name, ending, expected] : cases) {
        const Ending actual = ending.get();
        EXPECT_TRUE(actual.isSuccess) << name;
        EXPECT_EQ(actual.onServer, expected) << name;
    }
}

// As two pages of one scan, which a program has filed in the same second.
TEST(Move, TakesNoOtherMailForACopy) {
    // Both mails agree in headers, size and time of arrival; only the text tells "one" from "two".
    const std::string user = "alike", page = "Subject: scan\r\n\r\npage ";
    BasicServer().Put(user, "Sent", page + "one\r\n", "", 1'000'000);
    BasicServer().Put(user, "INBOX", page + "two\r\n", "", 1'000'000);
    const auto client = MakePlainClient(BasicServer().GetPort(), user);
    constexpr unsigned kFirst = 1;
    ASSERT_TRUE(client->Ask([&](auto& lib, auto* cb) { lib.MoveEMailTo("INBOX", "Sent", &kFirst, 1, cb); })
                    .IsSuccess());
    const std::string sent = BasicServer().Admin({"fetch", "-u", user, "body", "mailbox", "Sent"});
    // Page one was there before and page two was moved, so both must be found: taking page one for
    // the finished copy would lose page two.
    EXPECT_NE(sent.find("page one"), sent.npos);
    EXPECT_NE(sent.find("page two"), sent.npos);
}

// The next program that tidies up there removes what is marked.
TEST(Move, LeavesNothingThatIsMarkedAsDeleted) {
    const std::string user = "moved-marked", mail = MakeMail("one");
    for (const Dovecot* server : {&BasicServer(), &PlainServer()}) {
        server->Put(user, "INBOX", mail, "", 1'000'000);
        // "T" marks the mail as deleted, and the mark must not travel with it.
        server->Put(user, "INBOX", MakeMail("two"), "T", 1'000'000);
        server->Put(user, "Sent", mail, "T", 1'000'000); // no copy of an earlier try
        const auto client = MakePlainClient(server->GetPort(), user);
        constexpr unsigned kBoth[] = {1, 2};
        ASSERT_TRUE(client->Ask([&](auto& lib, auto* cb) { lib.MoveEMailTo("INBOX", "Sent", kBoth, 2, cb); })
                        .IsSuccess());
        server->Admin({"expunge", "-u", user, "deleted", "mailbox", "Sent"});
        // The expunge has removed the marked mail that was in Sent from the start. The two lines
        // left are the moved mails, and INBOX is empty.
        EXPECT_EQ(server->Admin({"-f", "flow", "fetch", "-u", user, "mailbox", "all"}),
                  "mailbox=Sent\nmailbox=Sent\n");
    }
}

} // namespace
