#include "Postwerk/email/store/listener/BaseListener.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PostToAccount.h"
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
    // On its way the task is copied again and again, and what it holds can be much.
    PostToAccount(GetContext(), [task = std::make_shared<const ui_task_t>(std::move(task))](
                                    CApplicationResource& services) {
        (*task)(services, *services.GetContext()->UINotifyManager());
    });
}

} // namespace Varnu::PluginNS
