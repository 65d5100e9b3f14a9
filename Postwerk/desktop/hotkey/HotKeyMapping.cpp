#include "Postwerk/desktop/hotkey/HotKeyMapping.h"

#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/desktop/hotkey/HotKeyFuncUtils.h"
#include "platform/json11/ParseOrNull.h"

namespace Varnu::HotKeyNS {

void CHotKeyMapping::Init() {
    Register(FSOrFileContentHelper::Load(CGlobalPathManager::GetResFolderFile("config.fs@hotkey.json")));
}

void CHotKeyMapping::Register(const std::string& table) {
    const auto bindings = json11::ParseOrNull(table);
    auto* const service = CDllApplication::GetServices()->GetHotKeyService();
    for (const auto& binding : bindings.array_items()) {
        const auto callback = CHotKeyFuncUtils::GetInstance()->Get(binding["function"].string_value());
        const std::string &key = binding["key"].string_value(), &view = binding["view"].string_value(),
                          &window = binding["window"].string_value();
        if (!service || !callback)
            continue;
        if (!view.empty())
            service->RegisterForView(key.c_str(), view.c_str(), callback.Get());
        else if (!window.empty())
            service->RegisterForWindow(key.c_str(), window.c_str(), callback.Get());
        else
            service->RegisterForApplication(key.c_str(), callback.Get());
    }
}

} // namespace Varnu::HotKeyNS
