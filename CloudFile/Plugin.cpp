/*
 * Exports the plug-in's two interfaces and passes their calls on to the library's singletons.
 * Transfers of single objects go to the avatar manager, while the net-disk calls find the
 * account's context by its key and give it to the form code. Neither class keeps state of its own,
 * so what must last lies in the contexts and the managers. The static objects at the end register
 * both classes and tie the singletons to the library's lifetime.
 */
#include "CloudFile/ICloudFile.h"
#include "CloudFile/StoreSettings.h"
#include "CloudFile/context/ContextManager.h"
#include "CloudFile/form/CloudFileFormAction.h"
#include "CloudFile/sync/CloudFileAvatarManager.h"
#include "CloudFile/sync/CloudFileNetworkManager.h"
#include "DllUIWrapper/helper/AtExitManager.h"
#include "kernel/Extcore.h"

#include <boost/make_shared.hpp>

namespace Varnu {
namespace {

using CloudFileNS::cloud_file_type_t;

class CloudFileManagerImpl : public CBaseMiniComImplT<CloudFileManagerImpl, ICloudFileManager> {
public:
    void Upload(cloud_file_type_t type, const char* json, IMiniStream* stream,
                ICloudFileProgress* progress) override {
        G::CloudFileAvatarManager()->Upload(type, json, stream, progress);
    }
    void Download(cloud_file_type_t type, const char* json, IMiniStream* stream,
                  ICloudFileProgress* progress) override {
        G::CloudFileAvatarManager()->Download(type, json, stream, progress);
    }
    void Stop() override { G::CloudFileAvatarManager()->Stop(); }
};

class CloudFilePluginImpl : public CBaseMiniComImplT<CloudFilePluginImpl, ICloudFilePlugin> {
public:
    void PopForSelect(const char* contextKey, ZQ::UI::INativeWindow*,
                      ICloudFilePluginDelegate* delegate) override {
        // The null file list is what selects the net-disk window instead of an upload. The
        // caller's parent window isn't passed on.
        ShowForUploading(contextKey, nullptr, nullptr, delegate);
    }
    void ShowForUploading(const char* contextKey, IDllList* files, ZQ::UI::INativeWindow* parent,
                          ICloudFilePluginDelegate* delegate) override {
        // Without store settings the call ends silently: no window opens and the delegate hears
        // nothing.
        if (!CloudFileNS::CStoreHost::Front().IsSet())
            return;
        if (const auto context = G::ContextManager()->GetContext(contextKey))
            UI::ICloudFileFormAction::ShowForSelect(context, parent, delegate, files);
    }

    void OnAccountRemoved(const char* contextKey) override {
        // Walks the existing contexts instead of calling GetContext, which would make a context
        // for an account that never used its cloud files.
        for (const context_ptr& context : G::ContextManager()->GetList()) {
            if (context->GetAccount() != contextKey)
                continue;
            context->CloudFileNetworkManager()->CancelAllUploads();
            // The windows close through this notice, which has to be posted because its
            // subscribers live on the UI thread.
            context->PostNotice([](CNotifyManager& hub) { hub.OnAccountRemoved.Fire(); });
        }
    }
};

// Deletes the library's singletons when it is unloaded.
class CCloudFilePluginMain {
    const boost::shared_ptr<CAtExitManager> m_atExit = boost::make_shared<CAtExitManager>();
};

EXTCORE_REGISTER(CloudFileManagerImpl, kCloudFileManagerId);
const CCloudFilePluginMain g_plugin;
EXTCORE_REGISTER(CloudFilePluginImpl, kCloudFilePluginId);

} // namespace
} // namespace Varnu
