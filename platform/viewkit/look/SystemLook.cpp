#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/look/Look.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusVariant>
#include <QGuiApplication>

namespace Viewkit {
namespace {

QVariant Unwrapped(QVariant value) {
    while (value.metaType() == QMetaType::fromType<QDBusVariant>())
        value = value.value<QDBusVariant>().variant();
    return value;
}

// The desktop tells whether the person likes it dark. Without an answer the look stays as it is.
void AskDesktop() {
    constexpr unsigned kPrefersDark = 1;
    if (qEnvironmentVariableIsEmpty("DBUS_SESSION_BUS_ADDRESS"))
        return;
    auto question =
        QDBusMessage::createMethodCall("org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop",
                                       "org.freedesktop.portal.Settings", "Read");
    question << "org.freedesktop.appearance"
             << "color-scheme";
    auto* const answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(question), qApp);
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, [answer] {
        const QDBusMessage reply = answer->reply();
        if (reply.type() == QDBusMessage::ReplyMessage && !reply.arguments().isEmpty())
            Look::SetDark(Unwrapped(reply.arguments().first()).toUInt() == kPrefersDark);
        answer->deleteLater();
    });
}

const RunsIn begin(Phase::WithQt, [] {
    AskDesktop();
    QObject::connect(qApp, &QGuiApplication::applicationStateChanged, [](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive) // it may have changed while another program was in front
            AskDesktop();
    });
});

} // namespace
} // namespace Viewkit
