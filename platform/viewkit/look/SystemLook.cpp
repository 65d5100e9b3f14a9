/*
 * Asks the desktop portal over D-Bus whether dark is preferred. DesktopIsDark waits briefly for
 * the answer; AskDesktop does not wait, runs once Qt is there and whenever the program comes to
 * the front, and passes the answer to Look::SetDark. Both send the same question and read the
 * reply through SaysDark.
 */
#include "platform/viewkit/look/SystemLook.h"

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
    // The value may come as a variant within a variant, so it is peeled until something else is
    // left.
    while (value.metaType() == QMetaType::fromType<QDBusVariant>())
        value = value.value<QDBusVariant>().variant();
    return value;
}

bool HasDesktop() {
    return !qEnvironmentVariableIsEmpty("DBUS_SESSION_BUS_ADDRESS");
}

QDBusMessage Question() {
    return QDBusMessage::createMethodCall("org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop",
                                          "org.freedesktop.portal.Settings", "Read")
           << "org.freedesktop.appearance"
           << "color-scheme";
}

std::optional<bool> SaysDark(const QDBusMessage& reply) {
    constexpr unsigned kPrefersDark = 1;
    // An error, which a timeout also gives, is no answer. A reply with 0 or 2 is one, and means
    // not dark.
    if (reply.type() != QDBusMessage::ReplyMessage || reply.arguments().isEmpty())
        return std::nullopt;
    return Unwrapped(reply.arguments().first()).toUInt() == kPrefersDark;
}

// Without an answer the look stays as it is.
void AskDesktop() {
    if (!HasDesktop())
        return;
    // The watcher must live until the reply comes, so it belongs to qApp and deletes itself
    // afterwards.
    auto* const answer =
        new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(Question()), qApp);
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, [answer] {
        if (const auto dark = SaysDark(answer->reply()))
            Look::SetDark(*dark);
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

std::optional<bool> DesktopIsDark() {
    constexpr int kPatience = 20; // milliseconds
    return HasDesktop() ? SaysDark(QDBusConnection::sessionBus().call(Question(), QDBus::Block, kPatience))
                        : std::nullopt;
}

} // namespace Viewkit
