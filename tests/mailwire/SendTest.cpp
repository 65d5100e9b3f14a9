/*
 * Sends mails to a Postfix server and reads them from the mailboxes behind it. To make the server
 * behave oddly, a proxy changes single replies on their way, and where that isn't enough, Listener
 * or a bare socket plays a server from a script. Sender drives a whole account, while other tests
 * call SmtpLine directly to see when a mail counts as handed over. The clock's offset s_slept
 * belongs to the whole process, so a test that moves it must set it back to 0.
 */
#include "platform/mailwire/send/Smtp.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Loopback.h"
#include "tests/mailwire/servers/Postfix.h"
#include "tests/mailwire/servers/Proxy.h"
#include "tests/mailwire/servers/PythonMail.h"

#include <gmock/gmock.h>

#include <atomic>
#include <boost/algorithm/string/replace.hpp>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

using json11::Json;
using testing::HasSubstr;
using testing::Not;

// Atomic, because a proxy's thread may move the clock while other threads read it.
static std::atomic<int> s_slept = 0; // seconds

// The clocks of this process, of which one goes on while the computer sleeps.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
    // Asks the kernel directly, since this function takes the place of the C library's and a call
    // by name would come back here.
    const long result = syscall(SYS_clock_gettime, clock, time);
    // CLOCK_MONOTONIC stands still during a real sleep and so isn't moved. Code that measures its
    // waits by that clock notices nothing of the hour.
    if (clock == CLOCK_BOOTTIME)
        time->tv_sec += s_slept;
    return int(result);
}

namespace {

const Postfix& MailServer() {
    static const Postfix server(TestServer());
    return server;
}

// Says one thing after the other, each when a command has come, or a whole mail where it takes that. Then it
// reads no more, until it hangs up.
class Listener {
public:
    // Listen writes the chosen port into m_port. The socket is open when the constructor returns,
    // so a client can connect before the thread has reached accept.
    explicit Listener(const std::vector<std::string>& replies) : m_socket(Listen(m_port)) {
        // The replies are copied, because the thread goes on after the constructor's argument may
        // be gone.
        m_server = std::async(std::launch::async, [this, replies] {
            const int connection = accept(m_socket, nullptr, nullptr);
            for (bool isGreeting = true; const std::string& reply : replies) {
                std::string heard;
                // In SMTP the server speaks first, so the greeting mustn't wait for a command: 0
                // skips the loop below, and 1 enters it for the other replies.
                ssize_t length = std::exchange(isGreeting, false) ? 0 : 1;
                // An ordinary reply waits for one piece of input, "250 queued" for the line with
                // the single dot that ends a mail. A client that hangs up makes recv return 0 or
                // less, which ends the loop instead of turning forever.
                while (length > 0 && (heard.empty() || (reply == kTaken && !heard.ends_with("\r\n.\r\n")))) {
                    char piece[1000];
                    length = recv(connection, piece, sizeof piece, 0);
                    heard.append(piece, std::max<ssize_t>(length, 0));
                }
                // Without MSG_NOSIGNAL, a client that has already gone would end the whole test
                // process with SIGPIPE.
                send(connection, reply.data(), reply.size(), MSG_NOSIGNAL);
            }
            // The connection stays open but nobody reads it, so what the client still sends piles
            // up in the buffers of the sockets. The tests of stuck mails rest on this.
            m_end.get_future().wait();
            close(connection);
        });
    }
    // Hangs up first, or the thread would wait for m_end forever. A client must have connected by
    // then, since the thread otherwise still sits in accept.
    ~Listener() {
        HangUp();
        m_server.wait();
        close(m_socket);
    }

    // Neither TLS nor a token, and TLS isn't demanded, so the scripted talk can stay in clear.
    Mailwire::ServerConfig GetConfig() const { return {"localhost", m_port, false, false, "ann", "secret"}; }
    void HangUp() {
        // A second set_value would throw, and the destructor calls this again after a test has
        // hung up itself.
        if (!std::exchange(m_isOver, true))
            m_end.set_value();
    }

    static constexpr char kTaken[] = "250 queued\r\n";

private:
    // Must be declared before m_socket: members are set up in this order, and a later "= 0" would
    // wipe out the port that Listen has written.
    int m_port = 0;
    const int m_socket;
    bool m_isOver = false;
    std::promise<void> m_end;
    std::future<void> m_server;
};

// The replies to the connection itself, EHLO, MAIL, RCPT for a single recipient, and DATA. The
// answer to EHLO offers neither STARTTLS nor AUTH, so no further commands come between and shift
// the replies.
const std::vector<std::string> kUntilTheMail{"220 hello\r\n", "250 hello\r\n", "250 ok\r\n", "250 ok\r\n",
                                             "354 go\r\n"};
const Mailwire::Envelope kAnnToBob{"ann@example.org", {"bob@example.org"}};

class Sender {
public:
    explicit Sender(const std::function<void(Settings&)>& change = [](Settings&) {})
        : m_client(MakeClient(TestServer(), "ann")) {
        Settings settings = SettingsFor(TestServer(), "ann");
        settings.smtpAddress = "localhost:" + std::to_string(MailServer().GetTlsPort());
        // Comes after the usual settings and before SetConfig, so a test can override each of
        // them, the address included.
        change(settings);
        m_client->SetConfig(settings);
        m_mail = m_client->CreateMail();
        m_mail->SetFrom("Ann", "ann@example.org");
    }

    ISenderEMail& GetMail() { return *m_mail; }
    IEMailSolution& GetSolution() { return m_client->GetSolution(); }
    std::string GetMessage() {
        CMiniComPointerT<IDllBuffer> buffer;
        m_mail->GetMessage(buffer.Receive());
        return {static_cast<const char*>(buffer->GetData()), static_cast<std::size_t>(buffer->GetLength())};
    }
    std::future<Outcome> Start(ICommonProgressCallback* progress = nullptr) {
        return m_client->StartSend(*m_mail, progress);
    }

private:
    std::unique_ptr<MailClient> m_client;
    CMiniComPointerT<ISenderEMail> m_mail;
};

// The one mail of this user, which may still be on its way; empty when none comes.
std::string Receive(const std::string& user) {
    std::string text;
    WaitUntil([&] {
        text = TestServer().Admin({"-f", "pager", "fetch", "-u", user, "text", "all"});
        return !text.empty();
    });
    // Cuts off the first line, which the printout puts before the mail.
    return text.substr(text.find('\n') + 1);
}

TEST(Send, BringsAWholeMailToEverybody) {
    Sender sender;
    std::string picture;
    // Makes binary data without a simple pattern. From i = 65536 on, the square no longer fits
    // into 32 bits and wraps, which is well defined for unsigned numbers.
    for (unsigned i = 0; i < 100000; ++i)
        picture += static_cast<char>(i * i >> 3);
    const std::string calendar = "BEGIN:VCALENDAR\r\nMETHOD:REQUEST\r\nEND:VCALENDAR\r\n";
    ISenderEMail& mail = sender.GetMail();
    mail.SetSubject("Grüße");
    // SMTP ends a mail at a line with a single dot. Unless such a line is encoded or its dot
    // doubled on the way, the rest of the mail would be lost.
    mail.SetBody("<img src=\"cid:logo\">\n.\n");
    mail.AddTo("Bob", "bob@example.org");
    mail.AddCc("", "carl@example.org");
    mail.AddBcc("", "eve@example.org");
    mail.AddInlinePart("logo", "image/png", "logo.png", picture.data(), static_cast<int>(picture.size()));
    mail.AddAttachment("application/pdf", "日本語.pdf", picture.data(), static_cast<int>(picture.size()));
    mail.AddAttachment("message/rfc822", "dots.eml", "A: b\r\n\r\n.\r\n..x\r\n", 17);
    mail.AddCalendarPart("text/calendar; method=\"REQUEST\"", calendar.data(),
                         static_cast<int>(calendar.size()));
    std::atomic<unsigned long> sent = 0;
    ASSERT_TRUE(sender.Start(new ProgressSum(sent)).get().IsSuccess());
    // The reported progress must add up to the mail itself, without what the protocol puts around
    // it.
    EXPECT_EQ(sent, sender.GetMessage().size());

    for (const char* user : {"bob@example.org", "carl@example.org", "eve@example.org"}) {
        const std::string received = Receive(user);
        EXPECT_THAT(received, Not(HasSubstr("eve@example.org\r\nSubject")));
        const Json read = ReadWithPython(received);
        // A missing key reads as null in json11, so this demands that nobody's copy has a Bcc
        // header, not even that of the hidden recipient.
        EXPECT_EQ(read["headers"]["Bcc"], Json());
        EXPECT_EQ(read["defects"].int_value(), 0);
        // Compares the parsed parts and not the raw texts, because servers on the way add header
        // lines of their own.
        EXPECT_EQ(read["parts"], ReadWithPython(sender.GetMessage())["parts"]);
        EXPECT_EQ(read["parts"][4]["hex"].string_value(), ToHex(picture));
    }
}

TEST(Send, SignsInWithATokenAndWithoutTlsFromTheStart) {
    Sender sender([](Settings& settings) {
        settings.smtpAddress = "localhost:" + std::to_string(MailServer().GetPort());
        settings.password = Dovecot::MakeToken("ann");
        settings.tls = false;
        settings.oauth = true;
    });
    sender.GetMail().AddTo("", "token@example.org");
    EXPECT_TRUE(sender.Start().get().IsSuccess());
    // This word in the Received header stands for ESMTP with TLS (S) and a sign-in (A), so it
    // proves both at once.
    EXPECT_THAT(Receive("token@example.org"), HasSubstr("ESMTPSA"));
}

// Many instructions call that "SSL", too.
TEST(Send, MakesALineSecureThatBeginsInClear) {
    Sender sender([](Settings& settings) {
        // Changes only the port and leaves tls as it is, unlike the test above.
        settings.smtpAddress = "localhost:" + std::to_string(MailServer().GetPort());
    });
    sender.GetMail().AddTo("", "clear@example.org");
    EXPECT_TRUE(sender.Start().get().IsSuccess());
    EXPECT_THAT(Receive("clear@example.org"), HasSubstr("ESMTPSA"));
}

TEST(Send, GivesNoPasswordInClearWhereTheLineWasSecureBefore) {
    // Both are shared with the proxy's threads.
    std::atomic<bool> isWatched = false, isHeard = false;
    const Proxy cafe(
        MailServer().GetPort(),
        [&](std::string& reply) {
            // Once the line is watched, the server seems to offer no TLS any more.
            if (isWatched)
                boost::replace_first(reply, "250-STARTTLS\r\n", "");
        },
        [&](std::string& command) { isHeard = isHeard || command.find("AUTH ") != command.npos; });
    // The first round goes through untouched and teaches the program that this address has TLS.
    // The second finds the offer gone and must fail with 2, although tls is off in the settings
    // and the Sender is a new one. The proxy, and with it the port, has to be the same in both.
    for (const bool isSafe : {true, false}) {
        isWatched = !isSafe;
        Sender sender([&](Settings& settings) {
            settings.smtpAddress = "localhost:" + std::to_string(cafe.GetPort());
            settings.tls = false;
        });
        sender.GetMail().AddTo("", "cafe@example.org");
        EXPECT_EQ(sender.Start().get().code, isSafe ? 0 : 2);
    }
    // Holds for the first round as well, where the sign-in came after STARTTLS and the proxy saw
    // only encrypted bytes.
    EXPECT_FALSE(isHeard);
}

// One ends the mail, and the server's words may fit any of them.
TEST(Send, TellsWhichRecipientTheServerRefuses) {
    std::atomic<int> recipients = 0;
    const Proxy line(MailServer().GetPort(), [&](std::string& reply) {
        // A proxy can read and change replies only while they are in clear, so the offer of TLS is
        // taken out.
        boost::replace_first(reply, "250-STARTTLS\r\n", "");
        // Postfix begins its yes to a recipient with these words. The second yes, which is bob's,
        // becomes a refusal.
        if (reply.starts_with("250 2.1.5 ") && ++recipients == 2)
            reply = "550 5.1.1 No such user\r\n";
    });
    Sender sender([&](Settings& settings) {
        settings.smtpAddress = "localhost:" + std::to_string(line.GetPort());
        settings.tls = false;
    });
    for (const char* name : {"anna", "bob", "carl"})
        sender.GetMail().AddTo("", (std::string(name) + "@example.org").c_str());
    const Outcome outcome = sender.Start().get();
    EXPECT_EQ(outcome.response, 550);
    // The changed reply names nobody, so the address in brackets must have been added by the
    // client.
    EXPECT_THAT(Dump(outcome.detail.Get()), HasSubstr("5.1.1 No such user (bob@example.org)"));
}

TEST(Send, TellsWhyTheServerRefuses) {
    // Code 0 means that the connection itself wasn't the trouble, and the response then tells the
    // reason: a reply code of the server such as 535, or 3 for an address with a line break, which
    // is no SMTP reply code. Code 1 with response 0 means that no connection came about.
    const struct {
        std::function<void(Settings&)> change;
        const char* recipient;
        std::size_t size;
        int code, response;
        const char* text;
    } cases[] = {
        {[](auto& settings) { settings.password = "wrong"; }, "bob@example.org", 1, 0, 535,
         "authentication failed"},
        {[](auto& settings) {
             settings.oauth = true;
             settings.password = "expired";
         },
         "bob@example.org", 1, 0, 535, "refuses the sign-in"},
        {[](auto&) {}, "no address", 1, 0, 501, "Bad recipient"},
        {[](auto&) {}, "bob@example.org", 30000000, 0, 552, "exceeds fixed limit"},
        {[](auto& settings) { settings.smtpAddress = "localhost:1"; }, "bob@example.org", 1, 1, 0, "connect"},
        {[](auto& settings) { settings.smtpAddress = "localhost"; }, "bob@example.org", 1, 1, 0, "no port"},
        {[](auto&) {}, "bob@example.org\r\nDATA", 1, 0, 3, "line break"},
    };
    for (const auto& [change, recipient, size, code, response, text] : cases) {
        Sender sender(change);
        const std::string attachment(size, 'x');
        // Would be accepted on its own. It comes before the other recipient, so the server may
        // already have agreed to it when the refusal comes.
        sender.GetMail().AddTo("", "refused@example.org");
        sender.GetMail().AddTo("", recipient);
        sender.GetMail().AddAttachment("image/png", "x", attachment.data(), static_cast<int>(size));
        const Outcome outcome = sender.Start().get();
        EXPECT_EQ(outcome.code, code);
        EXPECT_EQ(outcome.response, response);
        EXPECT_THAT(Dump(outcome.detail.Get()), HasSubstr(text));
    }
    // Nothing may have arrived from the seven attempts: a mail that is refused for one recipient
    // mustn't reach the other.
    EXPECT_EQ(TestServer().Admin({"fetch", "-u", "refused@example.org", "uid", "all"}), "");
}

// What Postfix does not do by itself, a proxy puts into its replies.
TEST(Send, TellsWhatAnOddServerDoes) {
    // The proxy replaces just the words in reply, and the rest of the server's line follows the
    // new ones. That is where "(reason unavailable)" and ": queued" in the expected details come
    // from. The first case also turns one line into a reply of two.
    const struct {
        const char *reply, *changed, *password;
        int code, response;
        const char* detail;
    } cases[] = {
        {"535 5.7.8 Error: authentication failed:", "526-Sign in\r\n526 with a code:", "wrong", 0, 526,
         R"-({"info": {"lines": ["Sign in ", "with a code: (reason unavailable)"]}})-"},
        {"250 2.0.0 Ok", "451 4.3.0 Later", "secret", 0, 451, "4.3.0 Later: queued"},
        {"354 End data with <CR><LF>.<CR><LF>\r\n", "", "secret", 4, 0, "msg"}, // an empty reply closes
    };
    for (const auto& [reply, changed, password, code, response, detail] : cases) {
        const Proxy proxy(MailServer().GetPort(), [reply, changed](std::string& bytes) {
            boost::replace_all(bytes, "250-STARTTLS\r\n", "");
            boost::replace_all(bytes, reply, changed);
        });
        Sender sender([&](Settings& settings) {
            settings.smtpAddress = "localhost:" + std::to_string(proxy.GetPort());
            settings.tls = false;
            settings.password = password;
        });
        sender.GetMail().AddTo("", "somebody@example.com");
        const Outcome outcome = sender.Start().get();
        EXPECT_EQ(outcome.code, code);
        EXPECT_EQ(outcome.response, response);
        EXPECT_THAT(Dump(outcome.detail.Get()), HasSubstr(detail));
    }
}

TEST(Send, SignsInWithThePasswordWhateverElseIsOffered) {
    const Proxy proxy(MailServer().GetPort(), [](std::string& bytes) {
        boost::replace_all(bytes, "250-STARTTLS\r\n", "");
        // The client must still choose PLAIN, which now stands third in the list.
        boost::replace_all(bytes, "AUTH PLAIN", "AUTH GSSAPI CRAM-MD5 PLAIN");
    });
    Sender sender([&](Settings& settings) {
        settings.smtpAddress = "localhost:" + std::to_string(proxy.GetPort());
        settings.tls = false;
    });
    sender.GetMail().AddTo("", "somebody@example.com");
    EXPECT_TRUE(sender.Start().get().IsSuccess());
}

TEST(Send, GivesNoPasswordWhereTlsIsDemandedAndNotOffered) {
    std::atomic<bool> hasSignedIn = false;
    const Proxy proxy(
        MailServer().GetPort(), [](std::string& bytes) { boost::replace_all(bytes, "250-STARTTLS\r\n", ""); },
        [&](std::string& command) { hasSignedIn = hasSignedIn || command.starts_with("AUTH"); });
    // No account is made in this test, so it names the trusted certificates itself.
    Mailwire::SetTrustFile(Dovecot::GetTrustFile());
    const auto send = [](int port, bool tlsFromTheStart) {
        // The last true demands TLS, whichever way the line begins.
        return Mailwire::SmtpLine().Send({"localhost", port, tlsFromTheStart, false, "ann", "secret", true},
                                         {"ann@example.org", {"somebody@example.com"}}, MakeMail("secure"),
                                         [](std::size_t) { return true; });
    };
    // Succeeds without the proxy, which shows that the failures below come from the missing offer
    // and not from the certificate or the password.
    EXPECT_TRUE(send(MailServer().GetPort(), false).IsSuccess());
    // With false, the client finds no STARTTLS in the answer. With true, it begins TLS at a port
    // that speaks in clear. Both must give 2.
    for (const bool tlsFromTheStart : {false, true})
        EXPECT_EQ(send(proxy.GetPort(), tlsFromTheStart).code, 2);
    EXPECT_FALSE(hasSignedIn);
}

// Anybody on the line could ask the person in the server's name to sign in elsewhere.
TEST(Send, TellsNoWordsThatWereSaidBeforeTls) {
    const Proxy proxy(MailServer().GetPort(), [](std::string& bytes) {
        // The server's greeting becomes a refusal in clear, before the client could check who is
        // speaking.
        if (bytes.starts_with("220"))
            bytes = "554 Your mailbox is locked\r\n";
    });
    for (const bool tlsFromTheStart : {false, true}) {
        const auto result = Mailwire::SmtpLine().Send(
            {"localhost", proxy.GetPort(), tlsFromTheStart, false, "ann", "secret", true},
            {"ann@example.org", {"somebody@example.com"}}, MakeMail("secure"),
            [](std::size_t) { return true; });
        // Reported like a failure of TLS. The words in clear mustn't appear in the detail, which
        // could be shown to the person.
        EXPECT_EQ(result.code, 2);
        EXPECT_THAT(result.detail.dump(), Not(HasSubstr("locked")));
    }
}

TEST(Send, GivesNoPasswordToAForeignServer) {
    Dovecot::Options options;
    options.hasForeignCertificate = true;
    const Dovecot foreign(options);
    Sender sender([&](Settings& settings) {
        settings.smtpAddress = "localhost:" + std::to_string(foreign.GetTlsPort());
    });
    sender.GetMail().AddTo("", "bob@example.org");
    // The certificate is judged during the TLS handshake, before the first word of SMTP, so it
    // doesn't matter that a Dovecot listens there.
    EXPECT_EQ(sender.Start().get().code, 2);
}

TEST(Send, GivesNoPasswordToAServerThatTakesItsOfferOfTlsBack) {
    int port = 0;
    const int listener = Listen(port);
    auto heard = std::async(std::launch::async, [listener] {
        const int connection = accept(listener, nullptr, nullptr);
        std::string commands;
        // Each reply is sent before the next command is read. The fourth would invite the
        // password, and a client that ends after the 454 never answers it. recv then gives 0 or
        // -1, and max keeps a negative length away from append.
        for (const std::string reply : {"220 hello\r\n", "250-hello\r\n250-STARTTLS\r\n250 AUTH PLAIN\r\n",
                                        "454 No TLS today\r\n", "334 \r\n"}) {
            char command[1000];
            send(connection, reply.data(), reply.size(), MSG_NOSIGNAL);
            commands.append(command, std::max<ssize_t>(recv(connection, command, sizeof command, 0), 0));
        }
        close(connection);
        return commands;
    });
    Sender sender([&](Settings& settings) {
        settings.smtpAddress = "localhost:" + std::to_string(port);
        settings.tls = false;
    });
    sender.GetMail().AddTo("", "bob@example.org");
    EXPECT_EQ(sender.Start().get().response, 454);
    // Holds only what the client said, so the server's own offer of AUTH doesn't disturb the
    // check.
    EXPECT_THAT(heard.get(), AllOf(HasSubstr("STARTTLS"), Not(HasSubstr("AUTH"))));
    close(listener);
}

// The lid was closed while the server checked the mail, and all others wait behind it.
TEST(Send, EndsWhenTheComputerHasSleptThroughTheAnswer) {
    std::promise<void> end;
    const Proxy line(MailServer().GetPort(), [until = end.get_future().share()](std::string& reply) {
        boost::replace_first(reply, "250-STARTTLS\r\n", "");
        // Lets the whole talk pass up to the answer that the mail is queued, and holds that one
        // back.
        if (!reply.starts_with("250 2.0.0 Ok: queued"))
            return;
        // An hour goes by at once while the client waits for the answer.
        s_slept = 3600;
        until.wait();
    });
    Sender sender([&](Settings& settings) {
        settings.smtpAddress = "localhost:" + std::to_string(line.GetPort());
        settings.tls = false;
    });
    sender.GetMail().AddTo("", "somebody@example.com");
    auto sent = sender.Start();
    // These are real seconds. A limit measured by a clock that stands still during sleep would see
    // none of the hour and could run on past them.
    EXPECT_EQ(sent.wait_for(std::chrono::seconds(20)), std::future_status::ready);
    // Releases the proxy's thread, which still waits inside its callback.
    end.set_value();
    // The server has queued the mail and only its answer is missing, so this is neither a success
    // nor a refusal.
    EXPECT_EQ(sent.get().code, 3);
    s_slept = 0;
}

// What the server doesn't have yet lies in this computer, and can be sent again when the line breaks.
TEST(Send, HandsNoMailOverThatIsStuckOnTheWay) {
    // Small enough to lie in the buffers of the sockets. If it didn't fit, onSent would not get
    // near the end and nothing would hang up or move the clock.
    constexpr std::size_t kSize = 500'000;
    for (const bool isClosed : {true, false}) {
        Listener server(kUntilTheMail);
        bool isHandedOver = false;
        const auto result = Mailwire::SmtpLine().Send(
            server.GetConfig(), kAnnToBob, std::string(kSize, 'x'),
            [&](std::size_t sent) {
                // Nearly the whole mail has been given to the socket, but the Listener stopped
                // reading after "354 go". Now either the connection closes or an hour passes. The
                // cast to void gives both branches the same type.
                if (sent >= kSize - 1)
                    isClosed ? server.HangUp() : void(s_slept = 3600);
                return true;
            },
            [&] { return isHandedOver = true; });
        EXPECT_EQ(result.code, 3);
        EXPECT_FALSE(isHandedOver);
        s_slept = 0;
    }
}

TEST(Send, HandsNoMailOverThatIsStuckBehindAnother) {
    std::vector<std::string> replies = kUntilTheMail;
    // Goes on over the same connection: kTaken makes the Listener read the first mail to its final
    // dot, and then come MAIL, RCPT and DATA of the second. There is no new greeting or EHLO, so
    // both mails must go through the same SmtpLine.
    replies.insert(replies.end(), {Listener::kTaken, "250 ok\r\n", "250 ok\r\n", "354 go\r\n"});
    Listener server(replies);
    Mailwire::SmtpLine line;
    bool isHandedOver = false;
    const auto send = [&](const std::string& message, const Mailwire::OnSent& onSent) {
        // Begins anew for each mail, so that the handover of the first isn't taken for that of the
        // second.
        isHandedOver = false;
        return line.Send(server.GetConfig(), kAnnToBob, message, onSent, [&] { return isHandedOver = true; });
    };
    EXPECT_TRUE(send("first", [](std::size_t) { return true; }).IsSuccess());
    // The server did receive the first mail, and that mustn't count for this one, which is stuck
    // when the line closes. The result itself isn't of interest here, only the handover.
    send(std::string(500'000, 'x'), [&](std::size_t sent) {
        if (sent >= 499'999)
            server.HangUp();
        return true;
    });
    EXPECT_FALSE(isHandedOver);
}

// Some servers read no more of a mail that they don't want.
TEST(Send, TellsARefusalThatComesBeforeTheWholeMail) {
    std::vector<std::string> replies = kUntilTheMail;
    // Not the reply that waits for the final dot, so it goes out after the first piece of the
    // mail. The Listener then stops reading and hangs up only in its destructor, which means that
    // Send has to notice the refusal by itself.
    replies.push_back("552 Too large\r\n");
    const Listener server(replies);
    const auto result = Mailwire::SmtpLine().Send(
        server.GetConfig(), kAnnToBob, std::string(500'000, 'x'), [](std::size_t) { return true; },
        [] { return true; });
    EXPECT_THAT(result.detail.dump(), HasSubstr("Too large"));
}

TEST(Send, EndsWhenTheAccountStops) {
    int port = 0;
    // Takes connections but never says a word, so a mail can't get any further there.
    const int silentServer = Listen(port);
    Sender sender([&](Settings& settings) { settings.smtpAddress = "localhost:" + std::to_string(port); });
    sender.GetMail().AddTo("", "bob@example.org");
    auto running = sender.Start();
    // The same account sends one mail at a time, so this one waits behind the first and has never
    // had a connection when the stop comes.
    auto waiting = sender.Start();
    // Returns only when the first mail has its connection. Without this, the stop could come
    // before anything was under way.
    const int connection = accept(silentServer, nullptr, nullptr);
    sender.GetSolution().Stop();
    EXPECT_EQ(running.get().code, 5);
    EXPECT_EQ(waiting.get().code, 5);
    close(connection);
    close(silentServer);
}

} // namespace
