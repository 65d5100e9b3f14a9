/*
 * Reads an account's two servers from JSON and settles how each line becomes encrypted. For the
 * whole process it also keeps the addresses that must stay secure, under a mutex, and the path of
 * the trust file, which has no lock and so must be set before other threads read it.
 */
#include "platform/mailwire/account/Config.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "platform/json11/ParseOrNull.h"

#include <algorithm>
#include <charconv>
#include <mutex>
#include <set>
#include <sstream>

namespace Mailwire {

namespace {

// It may be set while the library loads.
std::string& TrustFile() {
    // Built on first use, so it exists whichever static initialiser asks first.
    static std::string path;
    return path;
}

std::mutex s_mutex; // for what follows
std::set<std::string> s_secureServers;

using Varnu::AsciiText::Lower;

bool HasToken(const std::string& list, const std::string& wanted) {
    std::istringstream tokens(list);
    for (std::string token; std::getline(tokens, token, ',');) {
        token.erase(0, token.find_first_not_of(" \t"));
        // For a token of blanks only, npos + 1 wraps to 0 and the empty token stays empty.
        token.erase(token.find_last_not_of(" \t") + 1);
        if (token == wanted)
            return true;
    }
    return false;
}

ServerConfig ReadServer(const json11::Json& json) {
    ServerConfig server;
    const std::string& address = json["address"].string_value();
    const std::size_t colon = address.rfind(':');
    server.host = address.substr(0, colon);
    if (colon != std::string::npos) {
        int port = 0;
        const char* end = address.data() + address.size();
        const auto [rest, error] = std::from_chars(address.data() + colon + 1, end, port);
        // The number must fill the rest: "993x" leaves the port at 0.
        if (error == std::errc() && rest == end && port > 0 && port <= 65535)
            server.port = port;
    }
    // Some ports begin with TLS, others in plain text, whatever the person has ticked.
    server.tls =
        HasToken(Lower(json["sock"].string_value()), "ssl") || server.port == 993 || server.port == 465;
    // Reads tls before the next line clears it. "ssl" with port 587 or 143 thus begins in clear
    // but demands the upgrade; port 143 without "ssl" demands nothing here.
    server.demandsTls = server.port == 587 || (server.tls && (server.port == 143 || server.port == 25));
    server.tls = server.tls && !server.demandsTls;
    server.oauth = Lower(json["auth"].string_value()).find("oauth2") != std::string::npos;
    server.email = json["email"].string_value();
    server.password = json["pwd"].string_value();
    return server;
}

} // namespace

Config Config::Parse(const std::string& json) {
    const json11::Json config = json11::ParseOrNull(json);
    return {ReadServer(config["imap"]), ReadServer(config["smtp"])};
}

std::string GetAddress(const ServerConfig& server) {
    return server.host + ":" + std::to_string(server.port);
}

void NoteSecureLine(const std::string& address) {
    const std::lock_guard lock(s_mutex);
    s_secureServers.insert(address);
}

bool MustBeSecure(const ServerConfig& server) {
    const std::lock_guard lock(s_mutex);
    // The port belongs to the key, so a server's other ports are judged separately.
    return server.demandsTls || s_secureServers.contains(GetAddress(server));
}

const std::string& GetTrustFile() {
    return TrustFile();
}

void SetTrustFile(const std::string& path) {
    TrustFile() = path;
}

} // namespace Mailwire
