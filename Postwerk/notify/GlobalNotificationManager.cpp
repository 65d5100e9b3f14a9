#include "Postwerk/notify/GlobalNotificationManager.h"

Varnu::UI::IGlobalNotificationManager* G::GlobalNotificationManager() {
    return Varnu::UI::IGlobalNotificationManager::GetInstancePtr();
}
