#pragma once

#include "tests/mailwire/servers/Dovecot.h"

// An SMTP server of the test's own. It signs in and delivers through the given Dovecot: mail to somebody at
// example.org lies in the INBOX of the user "somebody@example.org", all other mail vanishes.
class Postfix {
public:
    explicit Postfix(const Dovecot& dovecot);

    void Start();
    void Stop();
    int GetPort() const { return m_port; }       // plain, with STARTTLS
    int GetTlsPort() const { return m_tlsPort; } // TLS from the first byte

private:
    ServerFolder m_folder;
    int m_port = 0;
    int m_tlsPort = 0;
    std::unique_ptr<Process> m_process;
};
