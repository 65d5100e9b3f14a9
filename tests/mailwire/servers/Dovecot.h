#pragma once

#include "tests/mailwire/servers/Command.h"
#include "tests/mailwire/servers/ServerFolder.h"

#include <ctime>
#include <functional>
#include <memory>

// An IMAP server of the test's own. Every name signs in with the password "secret" and has an empty INBOX and
// Sent.
class Dovecot {
public:
    struct Options {
        bool hasForeignCertificate = false; // a trusted one of another host
        std::string settings;               // more lines of configuration
    };

    Dovecot() : Dovecot(Options{}) {}
    explicit Dovecot(const Options& options);

    int GetPort() const { return m_port; }       // plain, with STARTTLS
    int GetTlsPort() const { return m_tlsPort; } // TLS from the first byte
    // The certificates that all servers of this process use.
    static std::string GetTrustFile();
    static std::string GetCertificateFile(); // of "localhost"; its key lies beside it as ".key"
    std::string GetAuthSocket() const { return m_folder / "run/postfix-auth"; }
    std::string GetDeliverySocket() const { return m_folder / "run/lmtp"; }
    std::string GetConfigFile() const { return m_folder / "dovecot.conf"; }
    std::string GetLog() const;

    void Start();
    void Stop();
    // For all users. The server starts anew, which ends its connections.
    void ChangePassword(const std::string& password);

    // Looks in or acts from outside, for example Admin({"mailbox", "list", "-u", "anna"}).
    std::string Admin(std::vector<std::string> arguments, const std::string& input = {}) const;
    // Puts many mails at once into a new user's INBOX; every third is read, every fifth starred.
    void Fill(const std::string& user, int count, const std::function<std::string(int)>& makeMail) const;
    void Save(const std::string& user, const std::string& folder, const std::string& message) const;
    // Straight into the folder's files, as received at that time. Flags are "F" for a star and "S" for read.
    void Put(const std::string& user, const std::string& folder, const std::string& message,
             const std::string& flags, std::time_t received) const;

    // An access token that signs this user in for an hour.
    static std::string MakeToken(const std::string& user);
    static std::string GetTokenKey(); // which signs them

private:
    ServerFolder m_folder;
    int m_port = 0;
    int m_tlsPort = 0;
    std::unique_ptr<Process> m_process;
};
