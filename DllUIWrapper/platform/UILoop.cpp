/*
 * Wraps functions as task objects and passes them to the application's task service, which is
 * looked up at each call. RunInThread alone goes round the service.
 */
#include "DllUIWrapper/platform/UILoop.h"

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Services.h"

namespace Varnu {

namespace {

using Task = boost::function<void()>;

class CTaskWrapper : public CFunctionObjectT<CTaskWrapper, ZQ::Services::IAyncTask, Task> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void Run() override { _Call(); }
};

ZQ::Services::INativeTaskService* Tasks() {
    return CDllApplication::GetServices()->GetTaskService();
}

} // namespace

bool UILoop::Post(const Task& task) {
    const CMiniComPointerT<CTaskWrapper> wrapper = new CTaskWrapper(task);
    return Tasks()->Post(wrapper.Get());
}

UILoop::Handle UILoop::DelayPost(const Task& task, int milliseconds) {
    const CMiniComPointerT<CTaskWrapper> wrapper = new CTaskWrapper(task);
    return Tasks()->DelayPost(wrapper.Get(), milliseconds);
}

// Null is skipped here, so CTimerPostProxy::Stop and UIPostScope::Reset can pass a handle that was
// never set.
void UILoop::CancelPost(Handle handle) {
    if (handle)
        Tasks()->Cancel(handle);
}

void UILoop::Stop() {
    Tasks()->Stop();
}

// An empty task is skipped, since calling an empty boost::function throws.
void UILoop::RunInThread(const Task& task) {
    if (task)
        task();
}

} // namespace Varnu
