/*
 * Gives callers one object from which to ask for the toolkit's services. The object keeps no
 * state: a getter passes its interface type to Get, which calls what g_service holds for that
 * type. This is looked up anew at each call, so a service that is registered after the container
 * was fetched is still found through it.
 */
#include "platform/viewkit/app/Services.h"

#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/Exchange.h"
#include "platform/viewkit/HotKeys.h"
#include "platform/viewkit/Images.h"
#include "platform/viewkit/Notifications.h"
#include "platform/viewkit/Theme.h"
#include "platform/viewkit/app/Registry.h"

namespace Viewkit {
namespace {

template <class Service>
Service* Get() {
    // g_service<Service> can be unset, and calling it then would be an error. The getters hand on
    // the null that stands for this, so their callers have to be ready for it.
    return g_service<Service> ? g_service<Service>() : nullptr;
}

using namespace ZQ::Services;
using namespace ZQ::UI;

class ServiceContainer : public INativeServiceContainer {
public:
    INativeTaskService* GetTaskService() override { return Get<INativeTaskService>(); }
    INativePathService* GetPathService() override { return Get<INativePathService>(); }
    INativeScreenService* GetScreenService() override { return Get<INativeScreenService>(); }
    INativeMultiLangService* GetMultiLangService() override { return Get<INativeMultiLangService>(); }
    INativeXmlUIService* GetXmlUIService() override { return Get<INativeXmlUIService>(); }
    INativeResourceService* GetResourceService() override { return Get<INativeResourceService>(); }
    INativeDialogService* GetDialogService() override { return Get<INativeDialogService>(); }
    INativeClipboardService* GetClipboardService() override { return Get<INativeClipboardService>(); }
    INativeImageService* GetImageService() override { return Get<INativeImageService>(); }
    INativeDrawingService* GetDrawingService() override { return Get<INativeDrawingService>(); }
    INativeUserNotificationService* GetUserNotificationService() override {
        return Get<INativeUserNotificationService>();
    }
    INativeHotKeyService* GetHotKeyService() override { return Get<INativeHotKeyService>(); }
    INativeThemeService* GetThemeService() override { return Get<INativeThemeService>(); }
};

} // namespace

INativeServiceContainer* Services() {
    return Eternal<ServiceContainer>();
}

} // namespace Viewkit
