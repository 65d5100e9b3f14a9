#pragma once

#include <boost/function.hpp>

#include <string>

namespace Varnu::UI {

// Asks for the new password of an account whose server has refused the old one. An account has one such
// window at most; asking again gives that one the new text. UI thread.
class IChangePwdFormAction {
public:
    // With a callback nothing is stored: it only learns whether the window was closed by OK.
    static void ShowForm(int contextId, const std::wstring& errorText, bool receive,
                         const boost::function<void(bool)>& callback = {});
};

} // namespace Varnu::UI
