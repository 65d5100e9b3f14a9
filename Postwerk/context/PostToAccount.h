#pragma once

#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"

namespace Varnu {

// Runs the task with the account's services on the UI thread, unless the account has stopped by then, or
// there is none. Any thread.
template <class Task>
void PostToAccount(const boost::shared_ptr<CEMailContext>& context, Task task) {
    UILoop::Post([context, task = std::move(task)] {
        if (const auto services = context ? context->AppRes() : nullptr)
            task(*services);
    });
}

} // namespace Varnu
