#include "Postwerk/main/AccountLineNotice.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <utility>

namespace Varnu::PluginNS {

void CAccountLineNotice::_OnContextChanged() {
    const auto hub = GetContext() ? GetContext()->UINotifyManager() : nullptr;
    m_lineChanged = hub ? hub->onAccountLineChanged.Add([this] { __Tell(true); }) : UI::CTypedNotifyWrapper();
    __Tell(false);
}

void CAccountLineNotice::__Tell(bool isNews) {
    const auto network = GetContext() ? GetContext()->NetworkSolution() : nullptr;
    const account_line_t line = network ? network->GetLine() : account_line_t();
    G::GlobalNotificationManager()->onStandingMessage.Fire(line.GetText());
    if (std::exchange(m_wasDown, line.IsDown()) && isNews && !line.IsDown())
        UI::EMailActionMessagePanel::DisplayMessage(LangUtils::GetMText("online_again"));
}

} // namespace Varnu::PluginNS
