/*
 * Runs calls of the mail library against a real Dovecot server and looks at both ends: the outcome
 * that reaches the callback, and what the server itself reports through Admin. Save puts mails
 * there past the client, Ask then hands one request to the library and returns its outcome. The
 * uids in the calls rest on the order of the Save calls, counted from 1, so tests that share
 * TestServer() use different user names.
 */
#include "platform/mailwire/account/MailSolution.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/WaitUntil.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

// With a count of 2 a call takes the uids 0 and 1, with 3 also 3. By the time all three are
// deleted, uid 1 has been moved away, which must not make the call fail.
constexpr unsigned kUids[] = {0, 1, 3}; // 0 is a mail that only lies on this computer

// The flow format puts a mail's fields on one line in the order asked for, so "two flags=\Deleted"
// ties the flag to that subject.
std::string Subjects(const Dovecot& server, const std::string& user, const std::string& folder) {
    return server.Admin({"-f", "flow", "fetch", "-u", user, "hdr.subject flags", "mailbox", folder});
}

// Servers differ in what they can: each way of doing it must touch the named mails alone.
class Mails : public testing::TestWithParam<const char*> {};

// The second setting announces bare IMAP4rev1, so a client that goes by the announcement finds
// neither MOVE nor UIDPLUS.
INSTANTIATE_TEST_SUITE_P(Servers, Mails, testing::Values("", "imap_capability = IMAP4rev1"));

TEST_P(Mails, MoveAndVanishWithoutTakingOthersAlong) {
    Dovecot::Options options;
    options.settings = GetParam();
    const Dovecot server(options);
    for (const char* subject : {"one", "two", "three", "four"})
        server.Save("mover", "INBOX", MakeMail(subject));
    // A plain EXPUNGE removes whatever is marked \Deleted. This mark shows whether moving or
    // deleting other mails sweeps "two" along; it has to stay, mark included.
    server.Admin({"flags", "add", "-u", "mover", "\\Deleted", "mailbox", "INBOX", "uid", "2"});
    const auto client = MakeClient(server, "mover");

    EXPECT_TRUE(
        client->Ask([](auto& lib, auto* cb) { lib.MoveEMailTo("INBOX", "Sent", kUids, 2, cb); }).IsSuccess());
    EXPECT_THAT(Subjects(server, "mover", "Sent"), HasSubstr("one"));
    EXPECT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.DeleteEMail("INBOX", kUids, 3, cb); }).IsSuccess());
    EXPECT_THAT(Subjects(server, "mover", "INBOX"), AllOf(HasSubstr("two flags=\\Deleted"), HasSubstr("four"),
                                                          Not(HasSubstr("one")), Not(HasSubstr("three"))));

    // The target folder does not exist: the move must fail with response 1 and leave the mail in
    // INBOX.
    const unsigned four = 4;
    EXPECT_EQ(
        client->Ask([&](auto& lib, auto* cb) { lib.MoveEMailTo("INBOX", "Nowhere", &four, 1, cb); }).response,
        1);
    EXPECT_THAT(Subjects(server, "mover", "INBOX"), HasSubstr("four"));
}

TEST(MailChanges, CopyFlagsAndAppend) {
    TestServer().Save("changer", "INBOX", MakeMail("one"));
    const auto client = MakeClient(TestServer(), "changer");
    const unsigned uid = 1;
    // Operation 1 adds and 2 removes; flag 1 shows up as \Seen, 4 as \Flagged.
    const auto flag = [&](int operation, int flag) {
        return client->Ask(
            [&](auto& lib, auto* cb) { lib.DoEMailFlag("INBOX", &uid, 1, operation, flag, cb); });
    };
    EXPECT_TRUE(flag(1, 1).IsSuccess());
    EXPECT_TRUE(flag(1, 4).IsSuccess());
    EXPECT_THAT(Subjects(TestServer(), "changer", "INBOX"), HasSubstr("flags=\\Flagged \\Seen"));
    EXPECT_TRUE(flag(2, 1).IsSuccess());
    // The line break ends the list of flags; without it, a \Seen left behind would go unnoticed.
    EXPECT_THAT(Subjects(TestServer(), "changer", "INBOX"), HasSubstr("flags=\\Flagged\n"));

    EXPECT_TRUE(
        client->Ask([&](auto& lib, auto* cb) { lib.CopyEMailTo("INBOX", "Sent", &uid, 1, cb); }).IsSuccess());
    const std::string mail = MakeMail("sent");
    EXPECT_TRUE(client
                    ->Ask([&](auto& lib, auto* cb) {
                        lib.AppendMessage("Sent", mail.data(), static_cast<int>(mail.size()), cb);
                    })
                    .IsSuccess());
    EXPECT_THAT(Subjects(TestServer(), "changer", "Sent"),
                AllOf(HasSubstr("one"), HasSubstr("sent flags=\\Seen")));
    // It was sent earlier, and programs show the date that the server keeps.
    EXPECT_THAT(TestServer().Admin({"fetch", "-u", "changer", "date.received.unixtime", "mailbox", "Sent",
                                    "subject", "sent"}),
                HasSubstr("1798279200"));

    const Outcome raw = client->Ask([](auto& lib, auto* cb) { lib.GetRawEMail("Sent", 2, cb); });
    Record info, data;
    ASSERT_TRUE(raw.detail && raw.detail->GetJsonData("info", info.Receive()) &&
                info->GetJsonData("data", data.Receive()));
    EXPECT_EQ(std::string(data->GetStringData(nullptr), data->GetStringLen(nullptr)), mail);
    EXPECT_EQ(client->Ask([](auto& lib, auto* cb) { lib.GetRawEMail("Sent", 9, cb); }).response, 1);
}

TEST(MailChanges, TellWhereMovedAndCopiedMailsLie) {
    for (const char* subject : {"one", "two", "three", "four"})
        TestServer().Save("told", "INBOX", MakeMail(subject));
    const auto client = MakeClient(TestServer(), "told");
    // The copy takes only the first uid, which becomes 1 in Sent. The move takes all three, which
    // become 2, 3 and 4 there; skipping uid 3 shows that "from" and "to" are matched by position.
    const unsigned uids[] = {1, 2, 4};
    const auto copied =
        client->Ask([&](auto& lib, auto* cb) { lib.CopyEMailTo("INBOX", "Sent", uids, 1, cb); });
    EXPECT_THAT(Dump(copied.detail.Get()), HasSubstr(R"("from": [1], "to": [1], "uidvalidity": )"));
    const auto moved =
        client->Ask([&](auto& lib, auto* cb) { lib.MoveEMailTo("INBOX", "Sent", uids, 3, cb); });
    EXPECT_THAT(Dump(moved.detail.Get()),
                HasSubstr(R"("from": [1, 2, 4], "to": [2, 3, 4], "uidvalidity": )"));
}

TEST(MailChanges, OutliveAConnectionThatTheServerHasJustClosed) {
    TestServer().Save("dropped", "INBOX", MakeMail("one"));
    const auto client = MakeClient(TestServer(), "dropped");
    const unsigned uid = 1;
    const auto setFlag = [&](int flag) {
        return client->Ask([&](auto& lib, auto* cb) { lib.DoEMailFlag("INBOX", &uid, 1, 1, flag, cb); });
    };
    ASSERT_TRUE(setFlag(1).IsSuccess());
    // Kicks until the server no longer lists the user, so the next request starts on a connection
    // that is already closed.
    ASSERT_TRUE(WaitUntil([] {
        if (TestServer().Admin({"who", "dropped"}).find("dropped") == std::string::npos)
            return true;
        TestServer().Admin({"kick", "dropped"});
        return false;
    }));
    EXPECT_TRUE(setFlag(4).IsSuccess());
    EXPECT_THAT(Subjects(TestServer(), "dropped", "INBOX"), HasSubstr("flags=\\Flagged \\Seen"));
}

TEST(MailChanges, NeedNoServerForMailThatIsNotThere) {
    // No settings are given, so success can only come without asking a server.
    MailClient offline(new Mailwire::MailSolution);
    const unsigned uid = 0;
    EXPECT_TRUE(offline.Ask([&](auto& lib, auto* cb) { lib.DeleteEMail("INBOX", &uid, 1, cb); }).IsSuccess());
}

TEST(Requests, AreAllAnsweredWhenTheAccountOrItsClientStops) {
    for (const bool stopsAccount : {true, false}) {
        const auto client = MakeClient(TestServer(), "stopper");
        std::vector<std::future<Outcome>> outcomes;
        // Nothing waits in between, so up to 40 requests can be pending when the stop comes.
        for (int i = 0; i < 20; ++i) {
            outcomes.push_back(client->Start([](auto& lib, auto* cb) { lib.ListFolder(cb); }));
            outcomes.push_back(client->StartDownload("INBOX", 1, "1"));
        }
        if (stopsAccount)
            client->GetSolution().Stop();
        else
            client->GetLib().Stop();
        outcomes.push_back(client->Start([](auto& lib, auto* cb) { lib.ListFolder(cb); })); // comes too late
        // Whether they succeeded does not matter, but a request that nobody answers would block
        // here.
        for (auto& outcome : outcomes)
            outcome.get();
    }
}

} // namespace
