/*
 * Starts the Python server and talks to it over a control port: each Ask opens a connection, sends
 * one line and reads until the other side closes.
 */
#include "tests/mailwire/servers/Provider.h"

#include "tests/mailwire/servers/Loopback.h"

#include <sys/socket.h>
#include <unistd.h>

Provider::Provider(const std::string& arguments)
    : m_controlPort(FreePort())
    , m_process({"/usr/bin/python3", PROVIDER, std::to_string(m_controlPort), arguments}) {
    WaitForPort(m_controlPort, "/dev/null");
    // The mail port is known only over there, so it can be asked for only once the control port
    // answers.
    m_port = std::stoi(Ask("account.imap"));
}

std::string Provider::Ask(const std::string& expression) const {
    const int control = ConnectTo(m_controlPort);
    const std::string line = expression + "\n";
    send(control, line.data(), line.size(), MSG_NOSIGNAL);
    std::string answer;
    char block[4096];
    for (ssize_t length; (length = recv(control, block, sizeof block, 0)) > 0;)
        answer.append(block, length);
    close(control);
    return answer;
}
