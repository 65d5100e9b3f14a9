#include "Postwerk/app/Wiring.h"

#include "Postwerk/desktop/VarnuApplication.h"
#include "Postwerk/desktop/traymessage/TrayMessageManager.h"
#include "Postwerk/notify/AppActions.h"

namespace Varnu {

void InstallAppActions() {
    auto& actions = CAppActions::Table();
    actions.updateBadgeCount = [](const std::string& account, int count) {
        UI::CVarnuApplication::GetInstance()->UpdateBadgeCount(account, count);
    };
    actions.showSendError = [](const auto& context, const std::wstring& text, const std::string& draftId) {
        G::TrayMessageManager()->ShowSendErrMessage(context, text, UI::icon_error, draftId);
    };
}

} // namespace Varnu
