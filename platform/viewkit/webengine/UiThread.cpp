#include "platform/viewkit/webengine/UiThread.h"

#include "platform/viewkit/Application.h"
#include "platform/viewkit/Services.h"

#include <QCoreApplication>
#include <QThread>

namespace Viewkit {
namespace {

class Task : public CBaseMiniComImplT<Task, ZQ::Services::IAyncTask> {
public:
    explicit Task(std::function<void()> function) : m_function(std::move(function)) {}
    void Run() override { m_function(); }

private:
    std::function<void()> m_function;
};

} // namespace

void OnUiThread(std::function<void()> function) {
    static const Qt::HANDLE uiThread = QThread::currentThreadId(); // first called by the first view
    if (QThread::currentThreadId() == uiThread)
        function();
    else
        ZQ::UI::GetApplication()->GetServiceContainer()->GetTaskService()->Post(
            new Task(std::move(function)));
}

} // namespace Viewkit
