#pragma once

#include "tests/mailwire/servers/Command.h"

// A server like those of the large providers, which differ from Dovecot: folders that are labels, limits,
// refusals. provider.py tells what it can do. The password is "secret".
class Provider {
public:
    // Arguments of its class Account: "labels=False, folders=GERMAN".
    explicit Provider(const std::string& arguments = {});

    int GetPort() const { return m_port; }
    // The value of an expression there: Ask("account.save('subject')").
    std::string Ask(const std::string& expression) const;

private:
    int m_controlPort;
    int m_port;
    Process m_process;
};
