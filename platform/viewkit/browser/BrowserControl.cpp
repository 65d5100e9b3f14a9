#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/browser/ChromeAppFeature.h"
#include "platform/viewkit/layout/ElementRegistry.h"

#include <dlfcn.h>

#include <cstring>

namespace Viewkit {
namespace {

// The engine's library lies beside the toolkit's own.
MakeEngineView LoadEngine() {
    Dl_info toolkit{};
    dladdr(reinterpret_cast<void*>(&LoadEngine), &toolkit);
    const std::string path(toolkit.dli_fname);
    void* library = dlopen((path.substr(0, path.rfind('/') + 1) + BROWSER_LIBRARY).c_str(), RTLD_NOW);
    if (!library)
        Log("browser", dlerror());
    return library ? reinterpret_cast<MakeEngineView>(dlsym(library, kMakeEngineView)) : nullptr;
}

EngineView MakeView() {
    static const MakeEngineView make = LoadEngine();
    return make ? make(Eternal<ChromeAppFeature>()->Factories()) : EngineView{new QWidget};
}

class BrowserControl : public Control {
public:
    BrowserControl() : BrowserControl(MakeView()) {}

    void* GetAction(const char* name) override {
        return std::strcmp(name, "IChromeViewAction") == 0 ? m_action : Control::GetAction(name);
    }

private:
    explicit BrowserControl(const EngineView& view) : Control(view.widget), m_action(view.action) {}

    IChromeViewAction* const m_action;
};

const Element<BrowserControl> element("browser");

} // namespace
} // namespace Viewkit
