#pragma once

#include <string>

namespace Varnu::UI {

// The window in which an account is added. UI thread.
class ILoginFormAction {
public:
    // Opens it, or brings the open one to the front.
    static void LoginNewAccount();

    // The typed address, trimmed and in lower case.
    virtual std::string GetAccountStr() = 0;

protected:
    ~ILoginFormAction() = default;
};

} // namespace Varnu::UI
