#include "Postwerk/email/ui/editor/cloud/CloudFilePluginProxy.h"

#include "CloudFile/StoreSettings.h"
#include "DllUIWrapper/helper/LazyInstance.h"
#include "kernel/Extcore.h"

namespace Varnu::PluginNS {
namespace {

class CCloudFilePluginProxy : public ICloudFilePluginProxy, public CLazyInstanceT<CCloudFilePluginProxy> {
public:
    ICloudFilePlugin* GetPlugin() override {
        return CloudFileNS::CStoreHost::Front().IsSet() ? m_plugin.Get() : nullptr;
    }

    void ShowForm(const std::string& folder) override {
        if (auto* const plugin = GetPlugin())
            plugin->PopForSelect(folder.c_str(), nullptr, nullptr);
    }

private:
    const CMiniComPointerT<ICloudFilePlugin> m_plugin =
        ExtcoreNS::CreateComponent<ICloudFilePlugin>(kCloudFilePluginId);
};

} // namespace
} // namespace Varnu::PluginNS

Varnu::PluginNS::ICloudFilePluginProxy* G::CloudFilePluginProxy() {
    return Varnu::PluginNS::CCloudFilePluginProxy::GetInstancePtr();
}
