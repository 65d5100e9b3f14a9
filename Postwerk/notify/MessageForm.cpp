#include "Postwerk/notify/MessageForm.h"

namespace Varnu::PluginNS {

void CMessageForm::ShowText(const std::wstring& text) {
    BuildUI();
    SetNoTaskBar(true);
    TopMost();
    if (ZQ::UI::IUIObject* const message = FindControl("msg"))
        message->SetText(text.c_str());
    ShowNoActive();
}

} // namespace Varnu::PluginNS
