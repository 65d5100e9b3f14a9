/*
 * Runs dnsmasq on a free loopback port with nothing but the given MX records: it takes no
 * settings, hosts or upstream servers from the system and answers for "example" itself.
 */
#include "tests/mailwire/servers/NameServer.h"

#include "tests/mailwire/servers/Loopback.h"

namespace {

// With --no-daemon it keeps its user, and so still ends when the test dies.
std::vector<std::string> CommandFor(int port, const std::vector<std::string>& mxRecords) {
    std::vector<std::string> command{"/usr/sbin/dnsmasq",
                                     "--no-daemon",
                                     "--conf-file=/dev/null",
                                     "--no-resolv",
                                     "--no-hosts",
                                     "--bind-interfaces",
                                     "--listen-address=127.0.0.1",
                                     "--local=/example/",
                                     "--port=" + std::to_string(port)};
    for (const std::string& record : mxRecords)
        command.push_back("--mx-host=" + record);
    return command;
}

} // namespace

NameServer::NameServer(const std::vector<std::string>& mxRecords)
    : m_port(FreePort())
    , m_process(CommandFor(m_port, mxRecords)) {
    // dnsmasq takes queries over TCP on the same port as over UDP, so a connection shows that it
    // is up. There is no log file to quote on failure.
    WaitForPort(m_port, "");
}
