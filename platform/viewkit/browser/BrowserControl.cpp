#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/browser/ChromeAppFeature.h"
#include "platform/viewkit/layout/ElementRegistry.h"

#include <dlfcn.h>

#include <cstring>

namespace Viewkit {
namespace {

MakeEngineView LoadEngine() {
    void* library = dlopen(BROWSER_LIBRARY, RTLD_NOW);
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
