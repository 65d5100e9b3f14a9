#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

// The bar over the foot of the conversation list. It shows the newest message, for three seconds.
class EMailActionMessagePanel {
public:
    virtual void Init(ZQ::UI::IUIObject* panel) = 0; // UI thread
    virtual ~EMailActionMessagePanel() = default;

    // Any thread. The tag has no effect.
    static void DisplayMessage(const std::wstring& text, const std::string& tag = {});
    static void DisplayEMailActionError(const std::wstring& text);
};

boost::shared_ptr<EMailActionMessagePanel> CreateEMailActionMessagePanel();

} // namespace Varnu::UI
