#pragma once

#include "tests/mailwire/servers/Command.h"
#include "tests/mailwire/servers/ServerFolder.h"

#include <memory>

// An IMAP server of the test's own. Every name signs in with the password "secret" and has an empty INBOX and
// Sent.
class Dovecot {
public:
    struct Options {
        std::string certificateHost = "localhost"; // the address 127.0.0.1 is certified with it
        std::string settings;                      // more lines of configuration
    };

    Dovecot() : Dovecot(Options{}) {}
    explicit Dovecot(const Options& options);

    int GetPort() const { return m_port; }       // plain, with STARTTLS
    int GetTlsPort() const { return m_tlsPort; } // TLS from the first byte
    std::string GetCertificateFile() const { return m_folder / "cert.pem"; }
    std::string GetKeyFile() const { return m_folder / "key.pem"; }
    std::string GetAuthSocket() const { return m_folder / "run/postfix-auth"; }
    std::string GetDeliverySocket() const { return m_folder / "run/lmtp"; }
    std::string GetLog() const;

    void Start();
    void Stop();

    // Looks in or acts from outside, for example Admin({"mailbox", "list", "-u", "anna"}).
    std::string Admin(std::vector<std::string> arguments, const std::string& input = {}) const;
    void Save(const std::string& user, const std::string& folder, const std::string& message) const;

    // An access token that signs this user in for an hour.
    static std::string MakeToken(const std::string& user);

private:
    ServerFolder m_folder;
    int m_port = 0;
    int m_tlsPort = 0;
    std::unique_ptr<Process> m_process;
};
