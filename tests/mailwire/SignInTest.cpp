/*
 * Checks how the mail client signs in: with passwords and tokens, over TLS from the first byte and
 * over STARTTLS, and what it reports when a server refuses, hangs up or shows a wrong certificate.
 * A typical test makes a client, hands it settings with SetConfig and compares the code and
 * response of the outcome that Ask returns. Where the line itself has to misbehave, a proxy
 * between client and server changes the replies or listens to the commands. One test drives a link
 * directly, with rules of its own and no server.
 */
#include "platform/mailwire/account/Link.h"
#include "platform/mailwire/net/Stream.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Loopback.h"
#include "tests/mailwire/servers/Proxy.h"

#include <atomic>
#include <boost/algorithm/string/replace.hpp>
#include <gtest/gtest.h>

namespace {

TEST(SignIn, AcceptsPasswordsAndTokensOverBothKindsOfTls) {
    for (const bool tls : {true, false}) {
        for (const bool oauth : {true, false}) {
            const auto client = MakeClient(TestServer(), "signin");
            Settings settings = SettingsFor(TestServer(), "signin");
            settings.tls = tls;
            settings.oauth = oauth;
            // The address from SettingsFor is used as it stands for TLS from the start. The other
            // kind begins in clear on the server's plain port.
            if (!tls)
                settings.imapAddress = "127.0.0.1:" + std::to_string(TestServer().GetPort());
            if (oauth)
                settings.password = Dovecot::MakeToken("signin");
            client->SetConfig(settings);
            EXPECT_TRUE(
                client->Ask([](IEMailLib& lib, ICommonSyncCallback* cb) { lib.Login(cb); }).IsSuccess())
                << tls << oauth;
        }
    }
}

TEST(SignIn, ReportsAWrongPasswordOnceAndWaitsForAnother) {
    const auto client = MakeClient(TestServer(), "forgetful");
    Settings settings = SettingsFor(TestServer(), "forgetful");
    settings.password = "wrong";
    client->SetConfig(settings);
    // The wrong password has to be refused before the next SetConfig, or it might be replaced
    // without ever being tried.
    ASSERT_TRUE(WaitUntil([&] { return !client->GetSignIns().failures.empty(); }));

    settings.password = "secret";
    client->SetConfig(settings);
    ASSERT_TRUE(WaitUntil([&] { return client->GetSignIns().succeeded > 0; }));
    const MailClient::SignIns signIns = client->GetSignIns();
    // Still one failure after the later success, so the wrong password was not tried a second time
    // in between.
    ASSERT_EQ(signIns.failures.size(), 1u);
    EXPECT_EQ(signIns.failures[0].code, 0);
    EXPECT_EQ(signIns.failures[0].response, 1);
    EXPECT_EQ(Dump(signIns.failures[0].detail.Get()),
              R"({"info": {"status": "Authentication failed.", "textcode": "AUTHENTICATIONFAILED"}})");
}

// Each wrong password counts at the server, and many lock an account after a few.
TEST(SignIn, IsTriedOnceForWhoAsksAtItsBeginning) {
    // Counts the attempts. MaySignIn is asked before each one and agrees, since the count is above
    // zero once it has been raised.
    struct Rules : Mailwire::SignInRules {
        bool MaySignIn(const Mailwire::Link&, Terms&) override { return ++attempts > 0; } // without a server
        bool OnSignIn(Mailwire::Link&, int, const Mailwire::Result&) override { return false; }
        void OnDeadLine(const Mailwire::Link&) override {}
        std::atomic<int> attempts = 0;
    };
    const auto rules = std::make_shared<Rules>();
    const auto link = std::make_shared<Mailwire::Link>(rules);
    std::promise<void> begin, answer;
    Mailwire::Link::Task login;
    login.onFailure = [&](const Mailwire::Result&) { answer.set_value(); };
    // Holds up the link's queue until Connect and Login are both in it. Otherwise the attempt that
    // Connect starts could be over before Login asks, and a second one would be right.
    link->Post([&] { begin.get_future().wait(); });
    link->Connect();
    link->Login(login);
    begin.set_value();
    answer.get_future().wait();
    // Connect and Login share a single attempt, and its failure answers the waiting login.
    EXPECT_EQ(rules->attempts, 1);
    link->Stop();
}

TEST(SignIn, IsRefusedWithAnExpiredToken) {
    const auto client = MakeClient(TestServer(), "expired");
    Settings settings = SettingsFor(TestServer(), "expired");
    settings.oauth = true;
    settings.password = "expired";
    client->SetConfig(settings);
    const Outcome outcome = client->Ask([](auto& lib, auto* cb) { lib.Login(cb); });
    // A refused token gives the same pair as a refused password: code 0 with response 1.
    EXPECT_EQ(outcome.code, 0);
    EXPECT_EQ(outcome.response, 1);
}

TEST(SignIn, IsTriedLessAndLessWhereTheServerHangsUpAfterIt) {
    Dovecot::Options options;
    // Without TLS the proxy can read the replies and find the folder list in them.
    options.settings = "ssl = no";
    const Dovecot server(options);
    const Proxy proxy(server.GetPort(), [](std::string& reply) {
        if (reply.find("* LIST") != std::string::npos)
            reply.clear(); // which closes the connection
    });
    const auto client = MakePlainClient(proxy.GetPort(), "unwanted");
    // Three requests have two pauses between them, 1 second and then 2, so the whole takes at
    // least 3 seconds.
    const auto begin = std::chrono::steady_clock::now();
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).code, 4);
    EXPECT_GE(std::chrono::steady_clock::now() - begin, std::chrono::seconds(3)); // 1 and 2
}

TEST(SignIn, SendsNoPasswordToAServerWithAnotherHostsCertificate) {
    Dovecot::Options options;
    options.hasForeignCertificate = true;
    const Dovecot impostor(options);
    // The certificate has to be checked on both ways to TLS: at once on the TLS port, and after
    // the start in clear on the plain port.
    for (const int port : {impostor.GetTlsPort(), impostor.GetPort()}) {
        const auto client = MakeClient(impostor, "careful");
        Settings settings = SettingsFor(impostor, "careful");
        settings.imapAddress = "localhost:" + std::to_string(port);
        settings.tls = port == impostor.GetTlsPort();
        client->SetConfig(settings);
        const Outcome outcome = client->Ask([](IEMailLib& lib, ICommonSyncCallback* cb) { lib.Login(cb); });
        EXPECT_EQ(outcome.code, 2);
    }
    // Looks for the user's name instead of the password, so that a mere attempt to sign in that
    // the server logged would show as well.
    EXPECT_EQ(impostor.GetLog().find("careful"), std::string::npos);
}

// In a café's network anybody may stand on the line. They leave out the server's offer, or play a server that
// needs no sign-in.
TEST(SignIn, SendsNoPasswordInClearWhereTheLineWasSecureBefore) {
    enum { Nobody, LeavesOutTheOffer, NeedsNoSignIn };
    // Atomic like isHeard, because the test changes or reads them while the proxy's callbacks use
    // them.
    std::atomic<int> between = Nobody;
    std::atomic<bool> isHeard = false;
    const Proxy cafe(
        TestServer().GetPort(),
        [&](std::string& reply) {
            // Without the word in the list of capabilities the server seems unable to start TLS. A
            // PREAUTH greeting says that the session is already signed in, and in that state IMAP
            // allows no STARTTLS.
            if (between == LeavesOutTheOffer)
                boost::replace_all(reply, "STARTTLS ", "");
            else if (between == NeedsNoSignIn)
                boost::replace_first(reply, "* OK [", "* PREAUTH [");
        },
        [&](std::string& command) { isHeard = isHeard || command.find("LOGIN") != command.npos; });
    Settings settings = SettingsFor(TestServer(), "guest");
    settings.imapAddress = "localhost:" + std::to_string(cafe.GetPort());
    settings.tls = false;
    const auto signIn = [&] {
        const auto client = MakeClient(TestServer(), "guest");
        client->SetConfig(settings);
        return client->Ask([](IEMailLib& lib, ICommonSyncCallback* cb) { lib.Login(cb); }).code;
    };
    // The first run passes through the proxy unchanged. It shows that the line can be made secure,
    // and that the proxy hears no LOGIN then because the command is encrypted.
    EXPECT_EQ(signIn(), 0);
    for (const int trick : {LeavesOutTheOffer, NeedsNoSignIn}) {
        between = trick;
        EXPECT_EQ(signIn(), 2) << trick;
    }
    EXPECT_FALSE(isHeard);
}

// The servers accept a connection over this version of TLS and then hang up.
TEST(SignIn, AcceptsNoOutdatedTls) {
    // The limit holds for all streams, so it is short only for this test and is set to 60 seconds
    // at its end.
    Mailwire::Stream::SetSilenceLimit(std::chrono::seconds(1));
    const struct {
        const char* version;
        // With TLS 1.1 the client refuses the connection itself, which is code 2. With TLS 1.2 it
        // gets past the handshake and fails only later, with code 4, so the version makes the
        // difference.
        int code;
    } cases[] = {{"-tls1_1", 2}, {"-tls1_2", 4}};
    for (const auto& [version, code] : cases) {
        const std::string port = std::to_string(FreePort()), certificate = Dovecot::GetCertificateFile();
        // At security level 0 OpenSSL still offers the old version, so that the refusal comes from
        // the client and not from the server.
        const Process server({"openssl", "s_server", "-quiet", "-accept", port, version, "-cipher",
                              "ALL:@SECLEVEL=0", "-cert", certificate, "-key", certificate + ".key"});
        WaitForPort(std::stoi(port), "");
        const auto client = MakeClient(TestServer(), "modern");
        Settings settings = SettingsFor(TestServer(), "modern");
        // Both protocols go to the same port, so that signing in and sending are each checked
        // against this version.
        settings.imapAddress = settings.smtpAddress = "localhost:" + port;
        client->SetConfig(settings);
        EXPECT_EQ(client->Ask([](auto& lib, auto* cb) { lib.Login(cb); }).code, code) << version;
        const auto mail = client->CreateMail();
        mail->SetFrom("Ann", "ann@example.org");
        mail->AddTo("Bob", "bob@example.org");
        EXPECT_EQ(client->StartSend(*mail).get().code, code);
    }
    Mailwire::Stream::SetSilenceLimit(std::chrono::seconds(60));
}

TEST(SignIn, TellsWhatKeepsItFromTheServer) {
    const auto client = MakeClient(TestServer(), "nobody");
    Settings settings = SettingsFor(TestServer(), "nobody");
    // The first three rows reach no server: an address without a port, a port where nobody
    // listens, and a name that can't be resolved. The last user name holds a line break, which
    // would end the IMAP command early and send "x LOGOUT" as one of its own. It is refused with
    // response 3.
    const struct {
        std::string address;
        std::string user;
        int code, response;
    } cases[] = {
        {"localhost", "nobody", 1, 0},
        {"localhost:" + std::to_string(FreePort()), "nobody", 1, 0},
        {"no such host:993", "nobody", 1, 0},
        {settings.imapAddress, "a\r\nx LOGOUT", 0, 3},
    };
    for (const auto& [address, user, code, response] : cases) {
        settings.imapAddress = address;
        settings.user = user;
        client->SetConfig(settings);
        const Outcome outcome = client->Ask([](IEMailLib& lib, ICommonSyncCallback* cb) { lib.Login(cb); });
        EXPECT_EQ(outcome.code, code) << address;
        EXPECT_EQ(outcome.response, response) << address;
    }
}

} // namespace
