#pragma once

#include "tests/mailwire/servers/Command.h"

#include <string>
#include <vector>

// A name server of the test's own for the domains below "example".
class NameServer {
public:
    // Each record is "domain,exchanger,preference".
    explicit NameServer(const std::vector<std::string>& mxRecords);

    std::string GetAddress() const { return "127.0.0.1:" + std::to_string(m_port); }

private:
    const int m_port;
    Process m_process;
};
