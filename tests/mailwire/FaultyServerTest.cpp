/*
 * Puts the client in front of servers that misbehave and checks what it retries, what it reports
 * and what it keeps to itself. Most tests place a proxy before a real server: RefusingProxy
 * answers the lines chosen by a predicate with given words, and Proxy lets a callback rewrite the
 * traffic. The predicates often carry state from line to line, such as a count or whether a
 * session is known. For nonsense before the sign-in, SignInAt runs a scripted server of its own on
 * a bare socket.
 */
#include "tests/mailwire/client/FolderStore.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Loopback.h"
#include "tests/mailwire/servers/Proxy.h"
#include "tests/mailwire/servers/RefusingProxy.h"

#include <gmock/gmock.h>

#include <boost/algorithm/string/replace.hpp>
#include <regex>
#include <sys/socket.h>
#include <unistd.h>

// Servers that refuse, misspeak or attack.

using testing::HasSubstr;
using testing::Not;

namespace {

// Holds for the number-th line that contains the command and for no other: with 2, the counter
// goes 1, 0, -1 and only 0 matches. The counter is shared because std::function may be copied, and
// each copy would otherwise count for itself.
std::function<bool(const std::string&)> Nth(const char* command, int number) {
    return [command, left = std::make_shared<int>(number)](const std::string& line) {
        return line.find(command) != line.npos && --*left == 0;
    };
}

// Tells whether a UID FETCH asks for this mail, also inside a range. For "UID FETCH 5,280:299
// (FLAGS)" and 290 it reads 5 to 5, skips the comma, reads 280 to 299 and finds it. Other commands
// leave the stream empty and give false.
bool Fetches(const std::string& command, unsigned uid) {
    const std::size_t begin = command.find("UID FETCH ");
    std::istringstream set(begin == command.npos ? "" : command.substr(begin + 10));
    // After the last number, ignore takes the blank and the next read fails at the bracket, which
    // ends the loop.
    for (unsigned first = 0, last = 0; set >> first; set.ignore()) {
        last = first;
        if (set.peek() == ':')
            set.ignore() >> last;
        if (first <= uid && uid <= last)
            return true;
    }
    return false;
}

// Subjects count from 0 but UIDs from 1, so UID 1 is "mail0".
void Fill(const std::string& user, int count) {
    PlainServer().Fill(user, count, [](int i) { return MakeMail("mail" + std::to_string(i)); });
}

TEST(FaultyServer, OneRefusalCostsNoMail) {
    Fill("once", 600);
    const struct {
        const char *words, *command;
        int number;
    } cases[] = {{"NO [UNAVAILABLE] Later", "UID FETCH", 1},
                 {"NO Later", "UID FETCH", 2},
                 {"NO [INUSE] Locked", "SELECT", 1},
                 {"NO Locked", "SELECT", 1},
                 {"BAD What", "UID SEARCH", 1}};
    for (const auto& [words, command, number] : cases) {
        // Just one command is refused per case, so the client has to repeat it by itself to reach
        // all 600 mails.
        const RefusingProxy proxy(PlainServer().GetPort(), words, Nth(command, number));
        const auto client = MakePlainClient(proxy.GetPort(), "once");
        const auto store = FolderStore::Create();
        const auto sync = store->Start(*client);
        ASSERT_TRUE(store->WaitForFinish()) << words;
        EXPECT_EQ(store->GetMails().size(), 600u) << words;
    }
}

TEST(FaultyServer, AMailThatItWithholdsKeepsNoOtherAwayAndTheSyncUnfinished) {
    Fill("withheld", 300);
    // Atomic, since the test changes it while the proxy reads it.
    std::atomic<bool> isDamaged = true;
    // Every set that includes UID 290 is refused, so the other 299 arrive only if the client asks
    // for smaller sets.
    const RefusingProxy proxy(PlainServer().GetPort(), "NO Damaged",
                              [&](const std::string& line) { return isDamaged && Fetches(line, 290); });
    const auto client = MakePlainClient(proxy.GetPort(), "withheld");
    const auto store = FolderStore::Create();
    const auto sync = store->Start(*client);
    ASSERT_TRUE(WaitUntil([&] { return store->GetMails().size() == 299 && !store->GetErrors().empty(); }));
    EXPECT_FALSE(store->HasFinished());
    // Start is not called again: the unfinished sync must try once more of its own accord.
    isDamaged = false;
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails().size(), 300u);
}

TEST(FaultyServer, OneThatCutsOutNoPartsSendsTheMailOnce) {
    PlainServer().Save("whole", "INBOX",
                       "MIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n"
                       "--b\r\n\r\none\r\n--b\r\n\r\ntwo\r\n--b\r\n\r\nthree\r\n--b--\r\n");
    std::atomic<int> count = 0;
    const Proxy proxy(PlainServer().GetPort(), nullptr, [&](std::string& command) {
        // Counted before the rewriting, which leaves the empty brackets of a request for the whole
        // mail alone.
        count += command.find("BODY.PEEK[]") != command.npos;
        // The mail has no part 9, so requests for single parts bring nothing and the client must
        // cut them out of the whole mail.
        for (const char* part : {"[1]", "[2]", "[3]"})
            boost::replace_all(command, part, "[9]");
    });
    const auto client = MakePlainClient(proxy.GetPort(), "whole");
    EXPECT_EQ(client->Download("INBOX", 1, "1").bytes, "one");
    EXPECT_EQ(client->Download("INBOX", 1, "3").bytes, "three");
    EXPECT_EQ(client->Download("INBOX", 1, "2").bytes, "two");
    // Three downloads, one transfer: the whole mail is kept for the later parts.
    EXPECT_EQ(count, 1);
}

TEST(FaultyServer, IsAskedAgainForFoldersAndTextsWhenItIsBusy) {
    Fill("patient", 1);
    const RefusingProxy proxy(PlainServer().GetPort(), "NO [UNAVAILABLE] Later",
                              [list = Nth("LIST", 1), fetch = Nth("FETCH", 1)](const std::string& line) {
                                  return list(line) || fetch(line);
                              });
    const auto client = MakePlainClient(proxy.GetPort(), "patient");
    auto text = client->StartDownload("INBOX", 1, "1");
    EXPECT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).IsSuccess());
    EXPECT_EQ(text.get().bytes, "text\r\n");
}

TEST(FaultyServer, IsSignedInToAgainWhenItSaysNotNow) {
    for (const char* words :
         {"NO [UNAVAILABLE] Temporary System Error", "NO System busy, please try again later",
          "NO [ALERT] Too many simultaneous connections. (Failure)"}) {
        // isWell lives in the callback, so just the first successful sign-in is turned into a
        // refusal. The pattern starts at OK, which leaves the tag in place, and stops at the
        // line's end.
        const Proxy proxy(PlainServer().GetPort(), [words, isWell = false](std::string& reply) mutable {
            static const std::regex success(R"(OK [^\r]*Logged in)");
            if (!isWell && std::regex_search(reply, success)) {
                isWell = true;
                reply = std::regex_replace(reply, success, words);
            }
        });
        const auto client = MakePlainClient(proxy.GetPort(), "unwell");
        EXPECT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).IsSuccess()) << words;
        const MailClient::SignIns signIns = client->GetSignIns();
        ASSERT_EQ(signIns.failures.size(), 1u);
        EXPECT_EQ(signIns.failures[0].code, 8); // no refusal, or the program would ask for another password
        EXPECT_EQ(signIns.failures[0].response, 0);
    }
}

TEST(FaultyServer, ForgetsTheSessionBehindAnOpenConnection) {
    Fill("forgotten", 1);
    const unsigned uid = 1;
    bool isForgotten = false;
    const RefusingProxy proxy(PlainServer().GetPort(), "BAD User is authenticated but not connected.",
                              [&](const std::string& line) {
                                  // The session is forgotten from the first STORE until a LOGIN.
                                  // So STORE is refused, LOGIN passes, and the repeated STORE is
                                  // refused again, which the client reports.
                                  isForgotten = (isForgotten || line.find("STORE") != line.npos) &&
                                                line.find("LOGIN") == line.npos;
                                  return isForgotten;
                              });
    const auto client = MakePlainClient(proxy.GetPort(), "forgotten");
    // The second sign-in brings a session that is forgotten too; then it is for the program to wait.
    const Outcome outcome =
        client->Ask([&](auto& lib, auto* cb) { lib.DoEMailFlag("INBOX", &uid, 1, 1, 4, cb); });
    EXPECT_EQ(outcome.code, 4);
    EXPECT_EQ(client->GetSignIns().succeeded, 2);
    // The session is still forgotten here, so listing needs another sign-in, and then succeeds
    // because it sends no STORE.
    EXPECT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).IsSuccess());
}

TEST(FaultyServer, SaysNotNowAndTheProgramMayAskAgain) {
    Fill("throttled", 1);
    const unsigned uid = 1;
    const struct {
        const char* words;
        int code, response;
    } cases[] = {{"NO [THROTTLED] Slow down", 8, 0},
                 {"NO [LIMIT] Rate limit hit", 8, 0},
                 {"NO [INUSE] Locked", 8, 0},
                 {"BAD Try again later", 8, 0},
                 {"NO [CANNOT] Never", 0, 1}};
    for (const auto& [words, code, response] : cases) {
        // Only the first STORE is refused. A repeat by the client would succeed and hide the
        // temporary code 8, so the decision is left to the program.
        const RefusingProxy proxy(PlainServer().GetPort(), words, Nth("STORE", 1));
        const auto client = MakePlainClient(proxy.GetPort(), "throttled");
        const Outcome outcome =
            client->Ask([&](auto& lib, auto* cb) { lib.DoEMailFlag("INBOX", &uid, 1, 1, 4, cb); });
        EXPECT_EQ(outcome.code, code) << words;
        EXPECT_EQ(outcome.response, response) << words;
    }
}

// A window with a megabyte of them would stand still for seconds.
TEST(FaultyServer, RefusesWithMoreWordsThanAnybodyReads) {
    Fill("wordy", 1);
    const unsigned uid = 1;
    std::string words;
    // Three characters of three bytes each, 100,000 times, make 900,000 bytes.
    for (int i = 0; i < 100'000; ++i)
        words += "ไม่";
    for (const std::string refusal : {"NO ", "NO Server busy ", "NO Session expired "}) {
        const RefusingProxy proxy(PlainServer().GetPort(), refusal + words,
                                  [](const std::string& line) { return line.find("STORE") != line.npos; });
        const auto client = MakePlainClient(proxy.GetPort(), "wordy");
        const Outcome outcome =
            client->Ask([&](auto& lib, auto* cb) { lib.DoEMailFlag("INBOX", &uid, 1, 1, 4, cb); });
        const std::string told = Dump(outcome.detail.Get());
        // The shortened text must end in an ellipsis before the closing quote of the dump.
        EXPECT_THAT(told, HasSubstr("…\"")) << refusal;
        EXPECT_LT(told.size(), 5000u) << refusal;
    }
}

TEST(FaultyServer, OpensFoldersOnlyForThoseWhoSayWhoTheyAre) {
    Fill("introduced", 1);
    bool isKnown = false;
    const RefusingProxy proxy(PlainServer().GetPort(), "NO Unsafe Login", [&](const std::string& line) {
        const bool isId = line.find(R"( ID ("name" "Zorvan"))") != line.npos;
        // A LOGIN resets the state, so an ID counts only if it comes after the sign-in and has to
        // be sent anew in each session.
        isKnown = (isKnown || isId) && line.find(" LOGIN ") == line.npos;
        return isId || (!isKnown && line.find("SELECT") != line.npos); // and even refuses the ID
    });
    const auto client = MakePlainClient(proxy.GetPort(), "introduced");
    EXPECT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.CountEMail("INBOX", cb); }).IsSuccess());
}

TEST(FaultyServer, SaysBadWhichIsARefusalAndNotTriedAgain) {
    std::atomic<int> attempts = 0;
    const RefusingProxy proxy(PlainServer().GetPort(), "BAD", [&](const std::string& line) {
        // The increment is reached only for LOGIN lines and is never zero, so it counts the
        // attempt and refuses it in one expression.
        return line.find(" LOGIN ") != line.npos && ++attempts;
    });
    const auto client = MakePlainClient(proxy.GetPort(), "bad");
    ASSERT_TRUE(WaitUntil([&] { return !client->GetSignIns().failures.empty(); }));
    const Outcome outcome = client->GetSignIns().failures[0];
    EXPECT_EQ(outcome.code, 0);
    // 2 stands for BAD, where a plain NO gives 1.
    EXPECT_EQ(outcome.response, 2);
    EXPECT_EQ(Dump(outcome.detail.Get()),
              R"({"info": {"status": "Error in IMAP command received by server."}})");
    // Waits the full time for a second attempt, which must not come.
    EXPECT_FALSE(WaitUntil([&] { return attempts > 1; }, std::chrono::milliseconds(1500)));
}

TEST(FaultyServer, WritesItsRepliesOddlyAndAllMailIsListedAndOpens) {
    Fill("odd", 3);
    // 200,000 open brackets would exhaust the stack of a parser that calls itself for each level.
    std::string deep;
    for (int i = 0; i < 200000; ++i)
        deep += "(1 ";
    // Each case rewrites the replies in one way. In the third, mail 3 is expunged between two
    // answers, so number 4 becomes 3 and the second answer, which has no UID, still belongs to UID
    // 3.
    const struct {
        std::string from, to;
    } cases[] = {
        {"(UID 2 ", "(UID 2)\r\n* 2 FETCH ("},
        {" BODYSTRUCTURE (", ")\r\n* OK Busy\r\n* 0 FETCH (X ("}, // no structure at all
        {"* 3 FETCH (UID 3 ", "* 4 FETCH (UID 3)\r\n* 3 EXPUNGE\r\n* 3 FETCH ("},
        {"\"7bit\" ", "\"7bit\" NIL "},
        {"BODYSTRUCTURE (", "BODYSTRUCTURE " + deep + "("},
        {"* OK [PERMANENTFLAGS (", "* OK [PERMANENTFLAGS (\r\n"},
    };
    for (const auto& [from, to] : cases) {
        const Proxy proxy(PlainServer().GetPort(),
                          [&](std::string& reply) { boost::replace_all(reply, from, to); });
        const auto client = MakePlainClient(proxy.GetPort(), "odd");
        const auto store = FolderStore::Create();
        const auto sync = store->Start(*client);
        ASSERT_TRUE(store->WaitForFinish()) << from;
        // Flags 5 are read and starred, 1 and 4. The oddities may change neither flags nor
        // subjects.
        const FolderStore::Mails mails = {{1, {5, "mail0"}}, {2, {0, "mail1"}}, {3, {0, "mail2"}}};
        EXPECT_EQ(store->GetMails(), mails) << from;
        for (const unsigned uid : {3, 2, 1})
            EXPECT_EQ(client->Download("INBOX", uid, "1").bytes, "text\r\n") << from;
    }
}

// Answers each line with the next reply, in which "%" is the line's tag, and then talks on for ever.
std::string Talk(int connection, const std::vector<std::string>& replies) {
    std::string commands, line;
    for (const std::string& reply : replies) {
        // The first reply is the greeting and is sent before anything is read. An empty last reply
        // makes the server hear one more line, so a password sent too early would be recorded.
        if (&reply != &replies.front()) {
            line.clear();
            // Reads single bytes so as not to swallow the start of the next line, and stops if the
            // client hangs up.
            for (char c = 0; c != '\n' && recv(connection, &c, 1, 0) == 1;)
                line += c;
        }
        commands += line;
        // The tag is the text before the first blank: for "A1 NOOP" each "%" becomes "A1".
        const std::string bytes = boost::replace_all_copy(reply, "%", line.substr(0, line.find(' ')));
        send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    }
    const std::string noise(64 << 10, 'x');
    // Ends when the client closes the connection, or after 1000 blocks of 64 KiB. MSG_NOSIGNAL
    // turns a closed connection into an error instead of a signal that ends the tests.
    for (int i = 0; i < 1000 && send(connection, noise.data(), noise.size(), MSG_NOSIGNAL) > 0; ++i) {
    }
    return commands;
}

// All commands that the server has heard. The client may connect twice: a sign-in that begins while it is
// still being set up is begun anew.
std::pair<Outcome, std::string> SignInAt(const std::vector<std::string>& replies) {
    int port = 0;
    const int listener = Listen(port);
    auto heard = std::async(std::launch::async, [&] {
        std::string commands;
        // Serves one connection after another until accept fails.
        for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client))
            commands += Talk(client, replies);
        return commands;
    });
    auto client = MakePlainClient(port, "guest");
    WaitUntil([&] { return !client->GetSignIns().failures.empty(); });
    const Outcome outcome = client->GetSignIns().failures.at(0);
    // The order matters: without the client Talk runs out, shutdown then wakes accept, and the
    // listener is closed only when the thread no longer uses it.
    client.reset();
    shutdown(listener, SHUT_RDWR);
    const std::string commands = heard.get();
    close(listener);
    return {outcome, commands};
}

TEST(FaultyServer, SpeaksNonsenseBeforeTheSignInAndGetsNoPassword) {
    // Code 6 is for replies that make no sense or never end, 4 for a server that says goodbye, and
    // 2 for one that offers no acceptable way to sign in.
    const struct {
        std::vector<std::string> replies;
        int code;
    } cases[] = {
        {{"* OK Hello\r\n", "% OK Done\r\n", ""}, 6},
        {{"* OK Hello\r\n", "* CAPABILITY\r\n% OK Done\r\n", ""}, 6},
        {{"* OK [PERMANENTFLAGS (\r\n", ""}, 6},
        {{"* OK "}, 6},
        {{"* OK Hello\r\n", "* 1 FETCH (BODY[] {600000000}\r\n"}, 6},
        {{"* BYE Too many\r\n", ""}, 4},
        {{"* OK Hello\r\n", "* CAPABILITY IMAP4rev1 LOGINDISABLED AUTH=PLAIN SASL-IR\r\n% OK Done\r\n", ""},
         2},
        {{"* OK [CAPABILITY IMAP4rev1 STARTTLS] Hello\r\n", "% NO Not today\r\n", ""}, 2},
        {{"* OK Hello\r\n", "% NO Your mailbox is locked\r\n", ""}, 2}, // anybody on the line may say so
    };
    for (const auto& [replies, code] : cases) {
        const auto [outcome, commands] = SignInAt(replies);
        EXPECT_EQ(outcome.code, code) << testing::PrintToString(replies);
        // Whatever the server said, the client must not have begun to sign in by either command.
        EXPECT_THAT(commands, AllOf(Not(HasSubstr("LOGIN")), Not(HasSubstr("AUTH"))));
    }
}

} // namespace
