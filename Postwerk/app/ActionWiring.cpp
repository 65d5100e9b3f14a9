#include "Postwerk/app/Wiring.h"

#include "Postwerk/desktop/VarnuApplication.h"
#include "Postwerk/notify/AppActions.h"

namespace Varnu {

void InstallAppActions() {
    auto& actions = CAppActions::Table();
    actions.updateBadgeCount = [](const std::string& account, int count) {
        UI::CVarnuApplication::GetInstance()->UpdateBadgeCount(account, count);
    };
}

} // namespace Varnu
