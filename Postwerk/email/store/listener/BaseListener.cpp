#include "Postwerk/email/store/listener/BaseListener.h"

#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"

#include <utility>

namespace Varnu::PluginNS {

void CBaseListener::__TryHandle() {
    if (std::exchange(m_pending, true))
        return;
    using Loop = EMailNS::CEMailWriteDatabaseLoop;
    Loop::GetInstance()->SafePriorityPost(Loop::kListenerPriority, [this, context = GetContext()] {
        // The account's services own the listener.
        if (const auto services = context->AppRes()) {
            m_pending = false;
            __BatchProcess();
        }
    });
}

void CBaseListener::_PostToUI(ui_task_t task) const {
    UILoop::Post([context = GetContext(), task = std::move(task)] {
        const auto services = context->AppRes();
        const auto notify = context->UINotifyManager();
        if (services && notify)
            task(*services, *notify);
    });
}

} // namespace Varnu::PluginNS
