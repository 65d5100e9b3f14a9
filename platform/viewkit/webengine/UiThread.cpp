/*
 * Brings functions to the UI thread, which is the one that initialises this library's static data;
 * from other threads they travel as a Task through the application's task service.
 */
#include "platform/viewkit/webengine/UiThread.h"

#include "platform/viewkit/Application.h"
#include "platform/viewkit/Services.h"

#include <thread>

namespace Viewkit {
namespace {

// This library is loaded with the first browser view.
const std::thread::id kUiThread = std::this_thread::get_id();

class Task : public CBaseMiniComImplT<Task, ZQ::Services::IAyncTask> {
public:
    explicit Task(std::function<void()> function) : m_function(std::move(function)) {}
    void Run() override { m_function(); }

private:
    std::function<void()> m_function;
};

} // namespace

// From another thread this returns before the function has run, so the function must own what it
// uses. On the UI thread it runs inside the caller.
void OnUiThread(std::function<void()> function) {
    if (std::this_thread::get_id() == kUiThread)
        function();
    else
        ZQ::UI::GetApplication()->GetServiceContainer()->GetTaskService()->Post(
            new Task(std::move(function)));
}

} // namespace Viewkit
