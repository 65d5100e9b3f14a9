#include "platform/viewkit/app/Later.h"

#include "platform/viewkit/app/Barrier.h"

#include <QCoreApplication>

namespace Viewkit {
namespace {

// Qt deletes an object "later" at just the moment that is wanted here.
class Step : public QObject {
public:
    explicit Step(std::function<void()> step) : m_step(std::move(step)) {}
    ~Step() override { Guarded("delayed step", m_step); }

private:
    std::function<void()> m_step;
};

} // namespace

void Later(std::function<void()> step) {
    if (!QCoreApplication::instance()) {
        Guarded("last step", step);
        return;
    }
    auto* const object = new Step(std::move(step));
    object->moveToThread(QCoreApplication::instance()->thread()); // the last reference may go on any thread
    object->deleteLater();
}

void RunLater() {
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

} // namespace Viewkit
