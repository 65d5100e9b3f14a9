#include "Postwerk/main/AccountLineNotice.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <utility>

namespace Varnu::PluginNS {

void CAccountLineNotice::Attach(ZQ::UI::IUIObject* text, const std::function<void()>& onChanged) {
    m_text.Attach(text);
    m_onChanged = onChanged;
}

void CAccountLineNotice::_OnContextChanged() {
    const auto hub = GetContext() ? GetContext()->UINotifyManager() : nullptr;
    m_lineChanged =
        hub ? hub->onAccountLineChanged.Add([this] { __OnLineChanged(); }) : UI::CTypedNotifyWrapper();
    m_wasDown = __Show();
}

bool CAccountLineNotice::__Show() {
    const auto network = GetContext() ? GetContext()->NetworkSolution() : nullptr;
    const account_line_t line = network ? network->GetLine() : account_line_t();
    m_text.SetText(line.GetText());
    m_text.SetVisible(line.IsDown());
    return line.IsDown();
}

void CAccountLineNotice::__OnLineChanged() {
    const bool isDown = __Show();
    if (std::exchange(m_wasDown, isDown) == isDown)
        return;
    if (isDown) // in place of what was being tried
        UI::EMailActionMessagePanel::DisplayEMailActionError(
            LangUtils::GetMText("The server can't be reached."));
    else
        UI::EMailActionMessagePanel::DisplayMessage(LangUtils::GetMText("online_again"));
    m_onChanged();
}

} // namespace Varnu::PluginNS
