#pragma once

#include <string>

namespace ZQ::UI {
struct INativeWindow;
}

namespace Varnu::UI {

class CXmlForm;

namespace Dlg {

// Message boxes that block until answered and give the toolkit's own answer. A null owner is allowed.
class MessageBoxDialog {
public:
    static int ShowMessage(CXmlForm* owner, const std::wstring& text);
    static int ShowMessageOKCancel(ZQ::UI::INativeWindow* owner, const std::wstring& text);
    static int ShowMessageOKNOCancel(ZQ::UI::INativeWindow* owner, const std::wstring& text);
};

} // namespace Dlg

// Message boxes for the modules. Questions answer 1 for yes; posted tasks run while they wait.
class IMessageBoxAction {
public:
    static void ShowMessage(const std::wstring& text);
    static void ShowModalMessage(const std::wstring& text) { ShowMessage(text); }
    // 2 for no.
    static int ShowModalMessageYesNo(const std::wstring& text);
    // 2 for cancel, 3 for no.
    static int ShowModalMessageYesNoCancel(const std::wstring& text);
};

} // namespace Varnu::UI
