#pragma once

#include <string>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

// The note over the foot of the list, for what takes a while: a text, with or without its progress. It shows
// nothing before Attach and after Release. UI thread.
class ITipMessagePanel {
public:
    virtual ~ITipMessagePanel() = default;
    virtual void Attach(ZQ::UI::IUIObject* panel) = 0;
    virtual void ShowMessage(const std::wstring& text) = 0;
    // In percent. The note goes five seconds after a progress of 100.
    virtual void ShowMessage(const std::wstring& text, int progress) = 0;
    virtual void Release() = 0;
};

} // namespace Varnu::UI

namespace G {
Varnu::UI::ITipMessagePanel* TipMessagePanel();
} // namespace G
