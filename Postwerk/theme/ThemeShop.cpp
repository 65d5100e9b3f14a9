/*
 * Passes the requests of other plug-ins on to the theme manager. Changes are posted to the UI
 * loop, where the manager expects them, and take effect after the call has returned. The two
 * questions are answered at once on the caller's thread, which the manager's lock allows.
 */
#include "Postwerk/theme/ThemeShop.h"

#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/theme/ThemeManager.h"

namespace Varnu::UI {

ThemeShopImpl* ThemeShopImpl::CreateInstance() {
    // Threads of other plug-ins may use it as long as the process runs.
    static const auto& shop = *new CMiniComPointerT<ThemeShopImpl>(new ThemeShopImpl);
    return shop.Get();
}

void ThemeShopImpl::GetInstalledThemeList(IDllList** out) {
    std::vector<std::string> ids;
    G::ThemeManager()->GetThemeList(ids);
    DllUtils::StringListToDllList(ids, out);
}

void ThemeShopImpl::DeleteTheme(const char* id) {
    // The id is copied into the task, as the caller's buffer may be gone when the loop runs it.
    UILoop::Post([id = std::string(id)] { G::ThemeManager()->DeleteTheme(id); });
}

void ThemeShopImpl::AddTheme(const char* id) {
    UILoop::Post([id = std::string(id)] { G::ThemeManager()->AddTheme(id); });
}

void ThemeShopImpl::ApplyTheme(const char* id) {
    UILoop::Post([id = std::string(id)] { G::ThemeManager()->ChangeTheme(id); });
}

const char* ThemeShopImpl::GetCurrentTheme() {
    m_current = G::ThemeManager()->GetCurrent();
    return m_current.c_str();
}

} // namespace Varnu::UI
