/*
 * Provides the servers that tests share, and clients that are ready to use them. A server starts
 * when it is first asked for and lasts until the program ends. Both ways to make a client first
 * set the trust file, then create the client, then hand over its settings.
 */
#include "tests/mailwire/client/TestServer.h"

#include "platform/mailwire/account/Config.h"
#include "platform/mailwire/account/MailSolution.h"

#include <sstream>

Dovecot& TestServer() {
    static Dovecot server;
    return server;
}

const Dovecot& PlainServer() {
    static const Dovecot server(Dovecot::Options{false, "ssl = no"});
    return server;
}

Settings SettingsFor(const Dovecot& server, const std::string& user) {
    Settings settings;
    settings.imapAddress = "localhost:" + std::to_string(server.GetTlsPort());
    settings.user = user;
    settings.password = "secret";
    return settings;
}

// Clients may be made on several threads.
static void TrustTestServers() {
    // A local static is initialised once, and other threads wait until that is done. The comma
    // gives it a value, as only the call matters.
    [[maybe_unused]] static const bool trusts = (Mailwire::SetTrustFile(Dovecot::GetTrustFile()), true);
}

std::unique_ptr<MailClient> MakeClient(const Dovecot& server, const std::string& user) {
    TrustTestServers();
    auto client = std::make_unique<MailClient>(new Mailwire::MailSolution);
    client->SetConfig(SettingsFor(server, user));
    return client;
}

std::unique_ptr<MailClient> MakePlainClient(int port, const std::string& user, const std::string& password) {
    TrustTestServers();
    Settings settings;
    settings.imapAddress = "127.0.0.1:" + std::to_string(port);
    settings.user = user;
    settings.password = password;
    // Must come before SetConfig, which turns the settings into JSON at once.
    settings.tls = false;
    auto client = std::make_unique<MailClient>(new Mailwire::MailSolution);
    client->SetConfig(settings);
    return client;
}

std::vector<pid_t> ServingProcesses(const Dovecot& server, const std::string& user) {
    std::vector<pid_t> ids;
    std::istringstream lines(server.Admin({"-f", "tab", "who", "-1", user}));
    std::string line;
    // Drops the heading, which would fail as a number below.
    std::getline(lines, line);
    while (std::getline(lines, line)) {
        std::istringstream fields(line);
        std::string name, service, id;
        // Splits at the tabs, so "ann", "imap" and "4711" in a line give the id 4711.
        fields >> name >> service >> id;
        ids.push_back(std::stoi(id));
    }
    return ids;
}

// The subject also makes the Message-ID, so mails that must differ in it need different subjects.
// The empty line before the text ends the header.
std::string MakeMail(const std::string& subject, const std::string& text) {
    return "From: Ann <ann@example.org>\r\nTo: bob@example.org\r\nSubject: " + subject +
           "\r\nDate: Sat, 26 Dec 2026 10:00:00 +0000\r\nMessage-ID: <" + subject +
           "@example.org>\r\nMIME-Version: 1.0\r\nContent-Type: text/plain; charset=utf-8\r\n\r\n" + text +
           "\r\n";
}
