/*
 * Runs the Python script that plays the OAuth provider on a free port, and steers and questions it
 * through its control page.
 */
#include "tests/mailwire/servers/AuthServer.h"

#include "tests/mailwire/servers/Dovecot.h"
#include "tests/mailwire/servers/Loopback.h"

#include <cstdlib>

// Port, address and process are made in this order, as each needs the one before. TEST_DATA must
// be set.
AuthServer::AuthServer()
    : m_port(FreePort())
    , m_url("http://127.0.0.1:" + std::to_string(m_port))
    , m_process({"/usr/bin/python3", std::getenv("TEST_DATA") + std::string("/auth_server.py"),
                 std::to_string(m_port), Dovecot::GetTokenKey()}) {
    WaitForPort(m_port, "");
}

std::map<std::string, std::string> AuthServer::GetSystemSettings() const {
    return {{"oauthAuthorizeUrl", m_url + "/authorize"},
            {"oauthTokenUrl", m_url + "/token"},
            {"oauthClientId", "client"},
            {"oauthClientSecret", "client secret"}};
}

// Both go into the address as they are, so they must not need escaping.
void AuthServer::Set(const std::string& name, const std::string& value) const {
    Browse(m_url + "/control?" + name + "=" + value);
}

int AuthServer::Count(const std::string& what) const {
    const std::string state = Browse(m_url + "/control");
    // Reads the number after the first colon behind the name: "pages": 3 gives 3.
    return std::stoi(state.substr(state.find(':', state.find(what)) + 1));
}

std::string Browse(const std::string& url) {
    return RunCommand({"curl", "--silent", "--location", "--noproxy", "*", url});
}
