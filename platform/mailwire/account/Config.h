#pragma once

#include <string>

namespace Mailwire {

struct ServerConfig {
    std::string host;
    int port = 0;     // 0: none was given, so nobody can connect
    bool tls = false; // from the first byte; otherwise as soon as the server offers it
    bool oauth = false;
    std::string email;
    std::string password;    // the access token for OAuth
    bool demandsTls = false; // no password goes out where the server does not offer it

    bool operator==(const ServerConfig&) const = default;
};

// The servers of an account, as the program hands them over in JSON.
struct Config {
    static Config Parse(const std::string& json);

    ServerConfig imap;
    ServerConfig smtp;
};

// Whoever stands between only has to leave out a server's offer of TLS to get the password. So a server that
// has kept a line secure has to do so from then on. Servers are given as "host:port".
std::string GetAddress(const ServerConfig& server);
void NoteSecureLine(const std::string& address);
bool MustBeSecure(const ServerConfig& server);

// The file with the certificates to trust; empty for the system's own. Set only by tests, before the first
// connection.
const std::string& GetTrustFile();
void SetTrustFile(const std::string& path);

} // namespace Mailwire
