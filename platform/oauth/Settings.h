#pragma once

#include <chrono>
#include <functional>
#include <string>

namespace OAuth {

// The provider's sign-in service, and who this program is to it.
struct Settings {
    // What "system.json" says, without a browser.
    static Settings OfSystem();

    std::string authorizeUrl, tokenUrl, scope;
    std::string clientId, clientSecret;
    std::string proxy;                                   // "host:port", or empty
    std::function<void(const std::string&)> openBrowser; // called on any thread

    std::chrono::milliseconds requestLimit = std::chrono::seconds(30);
    std::chrono::milliseconds browserLimit = std::chrono::minutes(5);
    std::chrono::milliseconds pauseAfterFailure = std::chrono::seconds(30);
};

} // namespace OAuth
