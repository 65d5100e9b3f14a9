#include "platform/mailwire/imap/Fetch.h"
#include "platform/mailwire/imap/Mails.h"
#include "platform/mailwire/imap/ReplyGuard.h"
#include "platform/mailwire/imap/Session.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Proxy.h"

#include <gmock/gmock.h>

// What Dovecot does not do by itself, a proxy puts into its replies.

using testing::HasSubstr;

namespace {

Proxy::Change Replace(const std::string& from, const std::string& to, int times = 1000) {
    return [=, left = times](std::string& reply) mutable {
        for (std::size_t i = reply.find(from); i != std::string::npos && left > 0;
             i = reply.find(from, i + to.size())) {
            reply.replace(i, from.size(), to);
            --left;
        }
    };
}

const Dovecot& PlainServer() {
    static const auto server = [] {
        Dovecot::Options options;
        options.settings = "ssl = no";
        return std::make_unique<Dovecot>(options);
    }();
    return *server;
}

Outcome ListThrough(int port, const std::string& user) {
    const auto client = MakePlainClient(port, user);
    const Outcome signIn = client->Ask([](auto& lib, auto* cb) { lib.Login(cb); });
    return signIn.IsSuccess() ? client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }) : signIn;
}

TEST(OddServer, SpeaksBeforeTheConnectionIsSecure) {
    const Proxy proxy(TestServer().GetPort(),
                      Replace("Begin TLS negotiation now.\r\n", "Begin\r\n* BYE\r\n"));
    EXPECT_EQ(ListThrough(proxy.GetPort(), "injected").code, 2);
}

TEST(OddServer, ForbidsTheLoginCommand) {
    const Proxy proxy(PlainServer().GetPort(), Replace("LOGIN-REFERRALS", "LOGINDISABLED"));
    EXPECT_TRUE(ListThrough(proxy.GetPort(), "nologin").IsSuccess());
}

TEST(OddServer, RefusesWithAnAlert) {
    const Proxy proxy(PlainServer().GetPort(), Replace("NO [AUTHENTICATIONFAILED] ", "NO [ALERT] "));
    const auto client = MakePlainClient(proxy.GetPort(), "alerted", "wrong");
    const Outcome outcome = client->Ask([](auto& lib, auto* cb) { lib.Login(cb); });
    EXPECT_EQ(Dump(outcome.detail.Get()),
              R"({"info": {"status": "Authentication failed.", "textcode": "ALERT"}})");
}

TEST(OddServer, NamesSpecialFoldersOnlyWhenAsked) {
    const Proxy proxy(PlainServer().GetPort(), Replace(" \\Sent", "", 1));
    EXPECT_THAT(Dump(ListThrough(proxy.GetPort(), "special").detail.Get()), HasSubstr("\\Sent"));
}

TEST(OddServer, ListsNoFolders) {
    const Proxy proxy(PlainServer().GetPort(), Replace("* LIST", "* OK L"));
    EXPECT_EQ(ListThrough(proxy.GetPort(), "nolist").response, 1);
}

TEST(OddServer, NumbersMailsAndConversationsItself) {
    PlainServer().Save("numbers", "INBOX", MakeMail("numbered"));
    const Proxy proxy(PlainServer().GetPort(),
                      Replace("FETCH (", "FETCH (X-GM-THRID 1278455344230334865 X-GM-MSGID 17 "));
    const Mailwire::Wake wake;
    Mailwire::Session session({"127.0.0.1", proxy.GetPort(), false, false, "numbers", "secret"}, wake);
    session.Open("INBOX");
    Mailwire::MailRecords mails;
    FetchMails(session, {1}, mails);
    EXPECT_EQ(mails[1]["gmail"].dump(), R"({"x-gm-msgid": "17", "x-gm-thrid": "1278455344230334865"})");
}

// Another program's change of a mail is told with whatever comes next.
TEST(OddServer, RefusesAFetchAndGoesOn) {
    PlainServer().Save("refused", "INBOX", MakeMail("there"));
    const Proxy proxy(PlainServer().GetPort(), Replace("OK Fetch completed", "NO Some are gone"));
    const Mailwire::Wake wake;
    Mailwire::Session session({"127.0.0.1", proxy.GetPort(), false, false, "refused", "secret"}, wake);
    session.Open("INBOX");
    const auto fetch = [&session] {
        Mailwire::MailRecords mails;
        FetchMails(session, {1}, mails);
    };
    EXPECT_THROW(fetch(), Mailwire::Failure);
    PlainServer().Admin({"flags", "add", "-u", "refused", "\\Flagged", "mailbox", "INBOX", "all"});
    EXPECT_EQ(ReadUids(session).size(), 1u);
    EXPECT_FALSE(session.IsBroken());
}

TEST(ReplyGuard, StopsWhatWouldExhaustTheParser) {
    const std::string structure = "* 1 FETCH (BODYSTRUCTURE ";
    const std::string many(2 << 20, 'x');
    const struct {
        std::string reply;
        bool isAccepted;
    } cases[] = {
        {structure + "((\"text\" \"plain\"))\r\n", true},
        {structure + std::string(499, '(') + ")" + std::string(499, '(') + "\r\n", true},
        {structure + std::string(500, '(') + "\r\n", false},
        {structure + many + "\r\n", false},
        {"* SEARCH " + many + "\r\n", true},
        {"* 1 FETCH (BODY[] {" + std::to_string(many.size()) + "}\r\n" + many + ")\r\n", true},
        {"* 1 FETCH (BODY[] {3000000000}\r\n", false},
        {"* OK {3000}\r\n" + structure + std::string(500, '(') + "\r\n", false}, // no length in a status line
    };
    for (const auto& [reply, isAccepted] : cases) {
        for (const std::size_t step : {reply.size(), std::size_t{7}}) {
            Mailwire::ReplyGuard guard;
            bool accepted = true;
            for (std::size_t i = 0; i < reply.size(); i += step)
                accepted &= guard.Accept(reply.data() + i, std::min(step, reply.size() - i));
            EXPECT_EQ(accepted, isAccepted) << reply.substr(0, 60) << " in steps of " << step;
        }
    }
}

} // namespace
