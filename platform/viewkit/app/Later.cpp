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
    if (QCoreApplication::instance())
        (new Step(std::move(step)))->deleteLater();
    else
        Guarded("last step", step);
}

void RunLater() {
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

} // namespace Viewkit
