#pragma once

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

#include <optional>
#include <string>

namespace Varnu {

namespace PluginNS {
class IEMailErrorInfoWrapper;
}

// Who has signed in by OAuth.
struct oauth_token_t {
    // Nothing when the result is a failure or has no data.
    static std::optional<oauth_token_t> From(PluginNS::IEMailErrorInfoWrapper& result);

    std::string name; // the address
    std::string token;
    std::string uid;
};

// Gets access tokens: the stored one while it is fresh, else a renewed one, else through the browser. UI
// thread, the callbacks too; each is called once, perhaps before the start returns.
class IGMailoAuthWrapperAction {
public:
    using callback_t = boost::function<void(boost::shared_ptr<PluginNS::IEMailErrorInfoWrapper>)>;

    // False while the system's settings name no OAuth client. Any thread.
    static bool IsAvailable();

    static void StartOAuth(const std::string& address, const callback_t& callback);
    // For an account whose server has refused this token. Starts again a second after each failure. It fails
    // only when OAuth is not available, and by ResetToken.
    static void StartOAuthUntilSuccess(const std::string& address, const std::string& refusedToken,
                                       const callback_t& callback);
    // Whether such a sign-in needs the person, and has asked them. Otherwise the provider may just be away.
    static bool HasAskedPerson(const std::string& address);
    // Opens the browser once more for such a sign-in, which asks the person only once by itself.
    static void AskAgain(const std::string& address);
    // Deletes the stored token; sign-ins for the address that are under way fail.
    static void ResetToken(const std::string& address);
};

} // namespace Varnu
