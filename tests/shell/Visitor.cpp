#include "Postwerk/theme/ThemeShop.h"
#include "ZorvanPlugin/PlatformUINotificationService.h"
#include "kernel/Extcore.h"

#include <iostream>
#include <thread>

// A plug-in as others write them. It prints the events that it hears, and as soon as there is a main window
// it applies each theme that is named on its input.
namespace {

void ApplyThemes() {
    const auto shop = ExtcoreNS::CreateComponent<IThemeShop>("com.zorvan.theme.shop");
    for (std::string id; std::getline(std::cin, id);)
        shop->ApplyTheme(id.c_str());
}

class CListener : public CBaseMiniComImplT<CListener, IPlatformNotifyItem> {
public:
    explicit CListener(const char* event) : m_event(event) {}
    void Fire(IMiniComBase* window) override {
        std::cout << m_event << std::endl;
        if (window)
            std::thread(&ApplyThemes).detach();
    }

private:
    const char* const m_event;
};

[[maybe_unused]] const bool listens = [] {
    for (const char* event : {"core.ui.mainform", "app.onexit"})
        G::PlatformUINotificationService()->Add(event, new CListener(event), 0);
    return true;
}();

} // namespace
