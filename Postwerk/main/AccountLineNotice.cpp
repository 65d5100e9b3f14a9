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
    m_endOfNews.SetCallback([this] { __Show(); });
    m_onChanged = onChanged;
}

void CAccountLineNotice::_OnContextChanged() {
    const auto hub = GetContext() ? GetContext()->UINotifyManager() : nullptr;
    m_lineChanged =
        hub ? hub->onAccountLineChanged.Add([this] { __OnLineChanged(); }) : UI::CTypedNotifyWrapper();
    m_wasDown = __Show();
}

account_line_t CAccountLineNotice::__GetLine() const {
    const auto network = GetContext() ? GetContext()->NetworkSolution() : nullptr;
    return network ? network->GetLine() : account_line_t();
}

bool CAccountLineNotice::__Show() {
    const account_line_t line = __GetLine();
    m_endOfNews.StopDelayPost();
    __ShowText(line.GetText(), "error");
    m_text.SetToolTip(line.reason);
    return line.IsDown();
}

void CAccountLineNotice::__ShowText(const std::wstring& text, const char* style) {
    if (ZQ::UI::IUIObject* const control = m_text.GetControl())
        control->SetStyle(style);
    m_text.SetText(text);
    m_text.SetVisible(!text.empty());
}

void CAccountLineNotice::__OnLineChanged() {
    constexpr int kNewsTime = 5000;
    if (!m_wasDown && !__GetLine().IsDown())
        return; // the good news stays
    const bool isDown = __Show();
    if (std::exchange(m_wasDown, isDown) == isDown)
        return;
    if (isDown) { // in place of what was being tried
        UI::EMailActionMessagePanel::DisplayEMailActionError(LangUtils::GetMText(
            __GetLine().IsAway() ? "The server can't be reached." : "You are signed out."));
    } else { // the bar will tell of the mail that has come
        __ShowText(LangUtils::GetMText("online_again"), "muted");
        m_endOfNews.StartDelayPost(kNewsTime);
    }
    m_onChanged();
}

} // namespace Varnu::PluginNS
