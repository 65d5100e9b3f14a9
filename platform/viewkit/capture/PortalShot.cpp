/*
 * Sends the Screenshot call over the session bus and turns whatever happens next into one
 * callback. The constructor listens for the response, watches for the portal's end and then makes
 * the call. A response or the loss of the portal leads to Answer, a failed call to the other
 * function. Emptying m_answered marks the matter as settled, so whichever comes first wins.
 */
#include "platform/viewkit/capture/PortalShot.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusServiceWatcher>
#include <QUrl>

namespace Viewkit {
namespace {

const QString kService = "org.freedesktop.portal.Desktop";
const QString kPath = "/org/freedesktop/portal/desktop";

} // namespace

PortalShot::PortalShot(std::function<void(const QImage&)> answered, std::function<void()> unavailable)
    : m_answered(std::move(answered)) {
    static int count = 0;
    // The count makes each request's path its own. For the bus name ":1.42" the first path ends in
    // "/request/1_42/capture1".
    const QString token = QString("capture%1").arg(++count);
    auto bus = QDBusConnection::sessionBus();
    // The response can overtake the reply that names the request, so its name is worked out in advance.
    ListenTo(kPath + "/request/" + bus.baseService().mid(1).replace('.', '_') + '/' + token);

    auto* const portal =
        new QDBusServiceWatcher(kService, bus, QDBusServiceWatcher::WatchForUnregistration, this);
    // A portal that goes away sends no response, and the caller would wait for ever.
    connect(portal, &QDBusServiceWatcher::serviceUnregistered, this, [this] { Answer({}); });

    auto call =
        QDBusMessage::createMethodCall(kService, kPath, "org.freedesktop.portal.Screenshot", "Screenshot");
    call.setArguments({QString(), QVariantMap{{"handle_token", token}, {"interactive", true}}});
    const auto onReply = [this, unavailable](const QDBusPendingReply<QDBusObjectPath>& reply) {
        if (!reply.isError())
            ListenTo(reply.value().path());
        else if (std::exchange(m_answered, {}))
            unavailable();
    };
    // Without a bus the call has failed already, and no watcher would ever tell.
    const QDBusPendingCall pending = bus.asyncCall(call);
    // Queued, so the callback runs after the constructor has returned and the caller has stored
    // its pointer.
    if (!bus.isConnected())
        QMetaObject::invokeMethod(
            this, [=] { onReply(pending); }, Qt::QueuedConnection);
    else
        connect(new QDBusPendingCallWatcher(pending, this), &QDBusPendingCallWatcher::finished, this,
                [=] { onReply(pending); });
}

void PortalShot::ListenTo(const QString& request) {
    // The reply mostly confirms the path already listened to; a second connection to it would
    // deliver the response twice.
    if (std::exchange(m_request, request) != request)
        QDBusConnection::sessionBus().connect(kService, request, "org.freedesktop.portal.Request", "Response",
                                              this, SLOT(OnResponse(uint, QVariantMap)));
}

void PortalShot::OnResponse(uint code, const QVariantMap& results) {
    // A file that cannot be read also gives a null picture.
    Answer(code == 0 ? QImage(QUrl(results["uri"].toString()).toLocalFile()) : QImage());
}

void PortalShot::Answer(const QImage& picture) {
    if (const auto answered = std::exchange(m_answered, {}))
        answered(picture);
}

} // namespace Viewkit
