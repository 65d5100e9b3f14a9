/*
 * Gives out the one cloud file plug-in and tells it when an account has been deleted. GetPlugin()
 * notes the folders of the accounts on each call, because the later notice brings just an id.
 */
#include "Postwerk/email/ui/editor/cloud/CloudFilePluginProxy.h"

#include "CloudFile/StoreSettings.h"
#include "DllUIWrapper/helper/LazyInstance.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "kernel/Extcore.h"

#include <map>

namespace Varnu::PluginNS {
namespace {

class CCloudFilePluginProxy : public ICloudFilePluginProxy, public CLazyInstanceT<CCloudFilePluginProxy> {
public:
    ICloudFilePlugin* GetPlugin() override {
        for (const auto& context : G::ContextManager()->GetList())
            m_folders[context->GetContextId()] = context->GetFolder();
        // Null as long as no store host is set, so callers have to check, as ShowForm() does.
        return CloudFileNS::CStoreHost::Front().IsSet() ? m_plugin.Get() : nullptr;
    }

    void ShowForm(const std::string& folder) override {
        if (auto* const plugin = GetPlugin())
            plugin->PopForSelect(folder.c_str(), nullptr, nullptr);
    }

private:
    const CMiniComPointerT<ICloudFilePlugin> m_plugin =
        ExtcoreNS::CreateComponent<ICloudFilePlugin>(kCloudFilePluginId);
    std::map<int, std::string> m_folders; // of the accounts that may have used the plug-in, by their ids
    // Declared last, so it is made after the plug-in and the map that its callback uses, and
    // destroyed before them.
    const UI::CTypedNotifyWrapper m_contextDeleted =
        G::GlobalNotificationManager()->onContextDeleted.Add([this](int id) {
            // extract() also removes the entry, and gives an empty node for an id that was never
            // noted.
            if (const auto folder = m_folders.extract(id); folder && m_plugin)
                m_plugin->OnAccountRemoved(folder.mapped().c_str());
        });
};

} // namespace
} // namespace Varnu::PluginNS

Varnu::PluginNS::ICloudFilePluginProxy* G::CloudFilePluginProxy() {
    return Varnu::PluginNS::CCloudFilePluginProxy::GetInstancePtr();
}
