#pragma once

#include "tests/mailwire/servers/Command.h"

#include <map>
#include <string>

// An OAuth provider of the test's own, whose tokens every Dovecot accepts. Whoever follows the redirect of
// its page plays the browser.
class AuthServer {
public:
    AuthServer();

    // For "system.json".
    std::map<std::string, std::string> GetSystemSettings() const;
    // "person", "lifetime" of tokens in seconds, "agrees" (yes or no); a new "generation" revokes refresh
    // tokens.
    void Set(const std::string& name, const std::string& value) const;
    int Count(const std::string& what) const; // "pages" or "refreshes"

private:
    const int m_port;
    const std::string m_url;
    Process m_process;
};

// Loads a page as a browser does, and returns what it shows in the end.
std::string Browse(const std::string& url);
