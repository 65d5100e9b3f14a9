#pragma once

#include <boost/function.hpp>

#include <string>

namespace Varnu::UI {

// The pop-up in which the person picks a provider, or another way to find the servers. UI thread.
class IEMailProviderFormAction {
public:
    // A LoginMode, and with LoginProvider the provider's id.
    using callback_t = boost::function<void(int mode, const std::string& domainId)>;

    // Opens below this point of the screen. With a text that says what the detection has not found, it offers
    // no detection, and IMAP first. The callback is not called when nothing is picked.
    static void ShowProviderForm(int x, int y, const std::wstring& notFound, const callback_t& callback);
};

} // namespace Varnu::UI
