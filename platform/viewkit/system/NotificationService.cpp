/*
 * Creates notifications and delivers them through a single NotificationServer, which is made at
 * the first delivery and dropped at the end of the program.
 */
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/system/NotificationServer.h"

#include <memory>

namespace Viewkit {
namespace {

class NotificationService : public ZQ::Services::INativeUserNotificationService {
public:
    bool CreateUserNotification(ZQ::Services::INativeUserNotification** out) override {
        *out = new Notification;
        (*out)->AddRef();
        // The reference just added belongs to the caller, who has to release it.
        return true;
    }

    void Deliver(ZQ::Services::INativeUserNotification* notification) override {
        if (!m_server)
            m_server = std::make_unique<NotificationServer>();
        // The cast relies on the notification having come from CreateUserNotification.
        m_server->Show(static_cast<Notification*>(notification));
    }

    void Forget() { m_server.reset(); }

private:
    std::unique_ptr<NotificationServer> m_server;
};

const ProvidesService<ZQ::Services::INativeUserNotificationService, NotificationService> provider;
const RunsIn forget(Phase::AtEnd, [] { Eternal<NotificationService>()->Forget(); });

} // namespace
} // namespace Viewkit
