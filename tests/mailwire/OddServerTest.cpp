/*
 * Signs in, lists, fetches, moves, marks and appends mail through a Proxy that rewrites the
 * replies of a real Dovecot, and checks that the client still reaches the right outcome. A test
 * fills a mailbox with Save or Admin where it needs one, puts the Proxy before the server's port
 * and connects a client or a Session to it. Each test has a user name of its own, which keeps its
 * folders and mails apart. The replacements rest on Dovecot's exact wording: where that differs,
 * nothing is replaced and the odd case isn't tried.
 */
#include "platform/mailwire/imap/Fetch.h"
#include "platform/mailwire/imap/FolderList.h"
#include "platform/mailwire/imap/Session.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Proxy.h"

#include <gmock/gmock.h>

#include <regex>

// What Dovecot does not do by itself, a proxy puts into its replies.

using testing::HasSubstr;

namespace {

// The closure owns its count, so the limit runs over all replies it sees and not over one. The
// search goes on behind the inserted text: turning "FETCH (" into "FETCH (X-GM-THRID" would
// otherwise match its own insertion until the count is used up. Text split between two calls is
// not found.
Proxy::Change Replace(const std::string& from, const std::string& to, int times = 1000) {
    return [=, left = times](std::string& reply) mutable {
        for (std::size_t i = reply.find(from); i != std::string::npos && left > 0;
             i = reply.find(from, i + to.size())) {
            reply.replace(i, from.size(), to);
            --left;
        }
    };
}

// A failed sign-in is handed back in place of the listing, so what a test checks may come from
// either step.
Outcome ListThrough(int port, const std::string& user) {
    const auto client = MakePlainClient(port, user);
    const Outcome signIn = client->Ask([](auto& lib, auto* cb) { lib.Login(cb); });
    return signIn.IsSuccess() ? client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }) : signIn;
}

TEST(OddServer, SpeaksBeforeTheConnectionIsSecure) {
    // The extra BYE arrives in clear text with the answer to STARTTLS, before encryption begins.
    // The client must give up with code 2 rather than take the line into the secured session.
    const Proxy proxy(TestServer().GetPort(),
                      Replace("Begin TLS negotiation now.\r\n", "Begin\r\n* BYE\r\n"));
    EXPECT_EQ(ListThrough(proxy.GetPort(), "injected").code, 2);
}

TEST(OddServer, RefusesWithAnAlert) {
    const Proxy proxy(PlainServer().GetPort(), Replace("NO [AUTHENTICATIONFAILED] ", "NO [ALERT] "));
    const auto client = MakePlainClient(proxy.GetPort(), "alerted", "wrong");
    const Outcome outcome = client->Ask([](auto& lib, auto* cb) { lib.Login(cb); });
    EXPECT_EQ(Dump(outcome.detail.Get()),
              R"({"info": {"status": "Authentication failed.", "textcode": "ALERT"}})");
}

TEST(OddServer, NamesSpecialFoldersOnlyWhenAsked) {
    // With a count of 1 just the first mention of \Sent is lost. A later one gets through, and the
    // client has to find the folder's role there.
    const Proxy proxy(PlainServer().GetPort(), Replace(" \\Sent", "", 1));
    EXPECT_THAT(Dump(ListThrough(proxy.GetPort(), "special").detail.Get()), HasSubstr("\\Sent"));
}

TEST(OddServer, ListsNoFolders) {
    const Proxy proxy(PlainServer().GetPort(), Replace("* LIST", "* OK L"));
    EXPECT_EQ(ListThrough(proxy.GetPort(), "nolist").response, 1);
}

// The program would remove the folder's mails.
TEST(OddServer, ListsAllFoldersButOne) {
    PlainServer().Admin({"mailbox", "create", "-u", "shortlist", "Box"});
    const Proxy proxy(PlainServer().GetPort(), Replace("\"/\" Box", "\"/\" INBOX"));
    const auto client = MakePlainClient(proxy.GetPort(), "shortlist");
    // Lets the client know Box from before, so that it can miss it: the altered list names INBOX
    // twice and Box not at all, though Box still exists.
    client->GetLib().SetUidValidity("Box", 17);
    const auto list = [&] { return client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }); };
    EXPECT_FALSE(list().IsSuccess());
    // The list stays as short as before but is now right, so the client must tell the two cases
    // apart by more than the list.
    PlainServer().Admin({"mailbox", "delete", "-u", "shortlist", "Box"});
    EXPECT_TRUE(list().IsSuccess());
}

// Its words name the folder that is gone, and must not be taken for the server's state.
TEST(OddServer, RefusesFoldersWhoseNamesSoundLikeSomethingElse) {
    PlainServer().Save("namer", "INBOX", MakeMail("mail"));
    const std::regex code(R"( NO \[(TRYCREATE|NONEXISTENT)\])");
    const auto hideCode = [=](std::string& reply) { reply = std::regex_replace(reply, code, " NO"); };
    // As no folder could be opened; there is nothing else wrong with it.
    const auto tellState = Replace("BAD No mailbox selected", "BAD Command received in Invalid state");
    for (const Proxy::Change& change : {Proxy::Change(tellState), Proxy::Change(hideCode)}) {
        // "Contemporary" contains "temporary", and "Not connected" sounds like a lost connection.
        // Each folder is deleted within its round, so that the next outer round can create it
        // again.
        for (const char* name : {"Contemporary art", "Work/Temporary", "Not connected"}) {
            PlainServer().Admin({"mailbox", "create", "-u", "namer", name});
            const Proxy proxy(PlainServer().GetPort(), change);
            const auto client = MakePlainClient(proxy.GetPort(), "namer");
            const auto list = [&] { return client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }); };
            client->GetLib().SetUidValidity(name, 17);
            ASSERT_TRUE(list().IsSuccess());
            PlainServer().Admin({"mailbox", "delete", "-u", "namer", name});
            EXPECT_TRUE(list().IsSuccess()) << name;
            // Mail 1 stays in INBOX through all six rounds, as every move to a deleted folder is
            // refused.
            const unsigned uid = 1;
            const Outcome moved =
                client->Ask([&](auto& lib, auto* cb) { lib.MoveEMailTo("INBOX", name, &uid, 1, cb); });
            EXPECT_EQ(moved.response, 1) << name << Dump(moved.detail.Get());
            EXPECT_EQ(client->Download(name, 1, "1").response, 1) << name;
            // A single sign-in shows that no refusal was taken for a broken connection and
            // answered with a new one.
            EXPECT_EQ(client->GetSignIns().succeeded, 1) << name;
        }
    }
}

TEST(OddServer, NamesTheAddressWhosePasswordItRefuses) {
    for (const char* words :
         {"Login failed for info@contemporary-art.example", "No such user: temporary@example.org",
          "\"Rate limit\" <me@try.later.example> is unknown"}) {
        // The code is dropped with the words, which leaves the client only the new text to judge
        // by. "temporary", "Rate limit" and "try.later" stand there just in addresses or quotes,
        // and must not turn a wrong password into a passing fault.
        const Proxy proxy(PlainServer().GetPort(),
                          Replace("[AUTHENTICATIONFAILED] Authentication failed.", words));
        const auto client = MakePlainClient(proxy.GetPort(), "named", "wrong");
        const Outcome outcome = client->Ask([](auto& lib, auto* cb) { lib.Login(cb); });
        EXPECT_EQ(outcome.response, 1) << words; // or nobody asks for another password
    }
}

// Without it the program would not empty a folder that it hasn't fetched.
TEST(OddServer, TellsTheNextUidOnlyWhenAskedForTheStatus) {
    PlainServer().Save("status", "INBOX", MakeMail("mail"));
    // The bracket limits the change to the code sent on opening a folder; a STATUS reply has
    // UIDNEXT in parentheses and gets through. One mail with UID 1 makes the next UID 2.
    const Proxy proxy(PlainServer().GetPort(), Replace("[UIDNEXT ", "[MYRIGHT "));
    const auto client = MakePlainClient(proxy.GetPort(), "status");
    const Outcome counted = client->Ask([](auto& lib, auto* cb) { lib.CountEMail("INBOX", cb); });
    EXPECT_THAT(Dump(counted.detail.Get()), HasSubstr("\"uidnext\": 2"));
}

// Some servers refuse without saying why, and one says yes; that one keeps the next UID to itself.
TEST(OddServer, HasRenamedTheOpenFolder) {
    const auto hideNextUid = Replace("[UIDNEXT ", "[MYRIGHT "),
               sayYes = Replace(" NO Mailbox was deleted", " OK Mailbox was deleted");
    const auto pretend = [=](std::string& reply) mutable {
        hideNextUid(reply);
        sayYes(reply);
    };
    // An empty Change is false where the new name is chosen, so the rounds rename to First and
    // then to Second. One name for both would clash with the folder left from the first round.
    for (const Proxy::Change& change : {Proxy::Change(), Proxy::Change(pretend)}) {
        PlainServer().Admin({"mailbox", "create", "-u", "renaming", "Box"});
        PlainServer().Save("renaming", "Box", MakeMail("mail"));
        const Proxy proxy(PlainServer().GetPort(), change);
        const auto client = MakePlainClient(proxy.GetPort(), "renaming");
        const auto star = [&] {
            const unsigned uid = 1;
            return client->Ask([&](auto& lib, auto* cb) { lib.DoEMailFlag("Box", &uid, 1, 1, 4, cb); });
        };
        EXPECT_TRUE(star().IsSuccess());
        PlainServer().Admin({"mailbox", "rename", "-u", "renaming", "Box", change ? "Second" : "First"});
        EXPECT_THAT(Dump(star().detail.Get()), HasSubstr("NONEXISTENT"));
    }
}

// It says yes to a mark on a mail that has gone, and may refuse to say which ones are there.
TEST(OddServer, WontSearchAndSetsMarksAllTheSame) {
    PlainServer().Save("marking", "INBOX", MakeMail("mail"));
    const unsigned uids[] = {1, 7};
    const auto star = [&](int port) {
        return MakePlainClient(port, "marking")->Ask([&](auto& lib, auto* cb) {
            lib.DoEMailFlag("INBOX", uids, 2, 1, 4, cb);
        });
    };
    EXPECT_THAT(Dump(star(PlainServer().GetPort()).detail.Get()), HasSubstr("\"gone\": [7]"));
    // Takes off the mark that the first call has set; otherwise the last check would pass even if
    // the second call did nothing.
    PlainServer().Admin({"flags", "remove", "-u", "marking", "\\Flagged", "mailbox", "INBOX", "all"});
    // Without a search result the client can't know that 7 is gone, so it names none as gone and
    // still reports success.
    const Proxy proxy(PlainServer().GetPort(), Replace("OK Search completed", "NO Not now"));
    const Outcome marked = star(proxy.GetPort());
    EXPECT_TRUE(marked.IsSuccess());
    EXPECT_THAT(Dump(marked.detail.Get()), testing::Not(HasSubstr("gone")));
    EXPECT_THAT(PlainServer().Admin({"fetch", "-u", "marking", "flags", "mailbox", "INBOX"}),
                HasSubstr("Flagged"));
}

TEST(OddServer, NumbersMailsAndConversationsItself) {
    PlainServer().Save("numbers", "INBOX", MakeMail("numbered"));
    // The THRID is beyond 2^53 and would lose digits as a JSON number, which json11 keeps as a
    // double, so both ids come out as strings.
    const Proxy proxy(PlainServer().GetPort(),
                      Replace("FETCH (", "FETCH (X-GM-THRID 1278455344230334865 X-GM-MSGID 17 "));
    const Mailwire::Wake wake;
    Mailwire::Session session({"127.0.0.1", proxy.GetPort(), false, false, "numbers", "secret"}, wake);
    const json11::Json mail = FetchHeaders(session, "INBOX", {1}).mails[1].ToRecord();
    EXPECT_EQ(mail["gmail"].dump(), R"({"x-gm-msgid": "17", "x-gm-thrid": "1278455344230334865"})");
}

// Another program's change of a mail is told with whatever comes next.
TEST(OddServer, RefusesAFetchAndGoesOn) {
    PlainServer().Save("refused", "INBOX", MakeMail("there"));
    const Proxy proxy(PlainServer().GetPort(), Replace("OK Fetch completed", "NO Some are gone"));
    const Mailwire::Wake wake;
    Mailwire::Session session({"127.0.0.1", proxy.GetPort(), false, false, "refused", "secret"}, wake);
    EXPECT_TRUE(FetchHeaders(session, "INBOX", {1}).refusal);
    PlainServer().Admin({"flags", "add", "-u", "refused", "\\Flagged", "mailbox", "INBOX", "all"});
    // News of the flag may come as an unasked FETCH before the answer. It must not count as a
    // second mail or break the session.
    EXPECT_EQ(ReadFolderList(session, "INBOX").uids.size(), 1u);
    EXPECT_FALSE(session.IsBroken());
}

// What was sent would be missing from the Sent folder.
TEST(OddServer, FindsEveryMailWhateverItIsAskedFor) {
    PlainServer().Save("finder", "INBOX", "Message-ID: <other@x>\r\n\r\ntext\r\n");
    // An empty search result becomes a claim that mail 1 fits, though that has another Message-ID.
    // The first append must store its mail all the same; the second must find it and add none, so
    // 1 + 1 mails are held.
    const Proxy proxy(PlainServer().GetPort(), Replace("* SEARCH\r\n", "* SEARCH 1\r\n"));
    const auto client = MakePlainClient(proxy.GetPort(), "finder");
    const std::string mail = "Message-ID: <sent@x>\r\n\r\ntext\r\n";
    const auto append = [&] {
        return client->Ask(
            [&](auto& lib, auto* cb) { lib.AppendMessage("INBOX", mail.data(), int(mail.size()), cb); });
    };
    EXPECT_TRUE(append().IsSuccess());
    EXPECT_TRUE(append().IsSuccess());
    const std::string held = PlainServer().Admin({"search", "-u", "finder", "mailbox", "INBOX", "all"});
    EXPECT_EQ(std::ranges::count(held, '\n'), 2) << held;
}

TEST(OddServer, GetsNoPasswordWhereTlsIsDemandedAndNotOffered) {
    const Mailwire::Wake wake;
    const auto signIn = [&](const Dovecot& server) {
        Mailwire::SetTrustFile(Dovecot::GetTrustFile());
        Mailwire::Session({"127.0.0.1", server.GetPort(), false, false, "demanding", "secret", true}, wake);
    };
    EXPECT_NO_THROW(signIn(TestServer()));
    EXPECT_THROW(signIn(PlainServer()), Mailwire::Failure);
    // The user name would go out with the password, so its absence from the log shows that the
    // session gave up before signing in.
    EXPECT_EQ(PlainServer().GetLog().find("demanding"), std::string::npos);
}

} // namespace
