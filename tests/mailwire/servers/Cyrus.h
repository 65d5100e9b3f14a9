#pragma once

#include "tests/mailwire/servers/Command.h"
#include "tests/mailwire/servers/ServerFolder.h"

#include <memory>

// An IMAP server of another make than Dovecot, and stricter. It keeps all folders below "INBOX." and takes no
// password before TLS.
class Cyrus {
public:
    Cyrus();

    int GetPort() const { return m_port; }       // plain, with STARTTLS
    int GetTlsPort() const { return m_tlsPort; } // TLS from the first byte

    void AddUser(const std::string& user, const std::string& password = "secret") const;
    // Looks in or acts from outside: runs Python lines in which `imap` is this user's connection and `data`
    // the input, and returns what they print.
    std::string Script(const std::string& user, const std::string& lines,
                       const std::string& input = {}) const;

private:
    ServerFolder m_folder;
    int m_port = 0;
    int m_tlsPort = 0;
    std::unique_ptr<Process> m_process;
};
