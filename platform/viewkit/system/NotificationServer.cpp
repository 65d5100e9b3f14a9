/*
 * Sends notifications to the desktop's server over the session bus and brings clicks back to their
 * callbacks. Show first asks what the server can do; with the answer, Send makes the Notify call,
 * and the number in its reply becomes the key in m_shown. OnAction finds the callback by that
 * number, and OnClosed lets the entry go. The method calls are asynchronous, and WhenDone runs the
 * next step when a reply arrives.
 */
#include "platform/viewkit/system/NotificationServer.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/look/Look.h"

#include <QCoreApplication>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

#include <algorithm>

namespace Viewkit {
namespace {

const QString kService = "org.freedesktop.Notifications";
const QString kPath = "/org/freedesktop/Notifications";

// A picture as notification servers read it: sizes, layout of a pixel, pixels.
QVariant PictureHint(const QImage& picture) {
    const QImage pixels = picture.convertToFormat(QImage::Format_RGBA8888);
    QDBusArgument hint;
    hint.beginStructure();
    // The server reads these by position, so their order and types must stay. With four bytes to a
    // pixel, a picture 48 pixels wide gives 192 bytes per line.
    hint << pixels.width() << pixels.height() << int(pixels.bytesPerLine()) << true << 8 << 4
         << QByteArray(reinterpret_cast<const char*>(pixels.constBits()), pixels.sizeInBytes());
    hint.endStructure();
    return QVariant::fromValue(hint);
}

QDBusPendingCall Ask(const char* method, const QVariantList& arguments = {}) {
    auto message = QDBusMessage::createMethodCall(kService, kPath, kService, method);
    message.setArguments(arguments);
    return QDBusConnection::sessionBus().asyncCall(message);
}

QVariantMap Hints(const Notification& notification) {
    QVariantMap hints;
    if (!notification.icon.isNull())
        hints["image-data"] = PictureHint(notification.icon);
    // No sound at all is asked for outright, since a server may otherwise play its own. An empty
    // name stands for the usual mail sound, and any other name goes as it is.
    if (!notification.sound)
        hints["suppress-sound"] = true;
    else
        hints["sound-name"] = notification.sound->isEmpty() ? "message-new-email" : *notification.sound;
    return hints;
}

} // namespace

void Notification::SetTitle(const wchar_t* value) {
    title = FromWide(value);
}

void Notification::SetSubtitle(const wchar_t* value) {
    subtitle = FromWide(value);
}

void Notification::SetText(const wchar_t* value) {
    text = FromWide(value);
}

void Notification::SetIcon(const char* resourceName) {
    icon = Look::Picture(resourceName);
}

void Notification::SetSound(const wchar_t* name) {
    sound = FromWide(name);
}

NotificationServer::NotificationServer() {
    auto bus = QDBusConnection::sessionBus();
    bus.connect(kService, kPath, kService, "ActionInvoked", this, SLOT(OnAction(uint, QString)));
    bus.connect(kService, kPath, kService, "NotificationClosed", this, SLOT(OnClosed(uint, uint)));
}

template <class Answered>
void NotificationServer::WhenDone(const QDBusPendingCall& call, Answered answered) {
    // The watcher is a child of this object, so it goes along if the server object is destroyed
    // before the reply, and `answered` isn't run on an object that is gone. It is deleted later
    // because it is still sending its own signal here.
    auto* watcher = new QDBusPendingCallWatcher(call, this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [watcher, answered] {
        watcher->deleteLater();
        answered(*watcher);
    });
}

void NotificationServer::Show(Notification* notification) {
    // The capture keeps the notification alive until the answer is in, even if the caller has let
    // go of it.
    WhenDone(Ask("GetCapabilities"), [this, held = CMiniComPointerT(notification)](const auto& call) {
        const QDBusPendingReply<QStringList> reply = call;
        if (reply.isError())
            Log("notification", qPrintable(reply.error().message()));
        else
            Send(held, reply.value().contains("body-markup"));
    });
}

void NotificationServer::Send(const CMiniComPointerT<Notification>& notification, bool readsMarkup) {
    // One still shown with the same id is replaced: if it has number 7, then 7 goes along with the
    // call, while 0 asks for a new one. An empty id matches nothing, so such notifications stand
    // side by side.
    const auto former = std::ranges::find_if(m_shown, [&](const auto& shown) {
        return !notification->id.isEmpty() && shown.second->id == notification->id;
    });
    QStringList lines{notification->subtitle, notification->text};
    // Otherwise a missing subtitle would leave an empty line above the text.
    lines.removeAll({});
    // A server that reads markup would take "<" for the start of a tag, so the body is escaped for
    // it below. Others would show the escapes, and get the text as it is.
    const QString body = lines.join('\n');
    // Servers invoke "default" for a click on the notification itself. It is offered only when
    // there is a callback to hear of it.
    const QStringList actions = notification->callback ? QStringList{"default", ""} : QStringList();
    const QVariantList arguments{QCoreApplication::applicationName(),
                                 former == m_shown.end() ? 0u : former->first,
                                 "",
                                 notification->title,
                                 readsMarkup ? body.toHtmlEscaped() : body,
                                 actions,
                                 Hints(*notification),
                                 notification->duration};
    WhenDone(Ask("Notify", arguments), [this, notification](const auto& call) {
        const QDBusPendingReply<uint> reply = call;
        if (reply.isError())
            Log("notification", qPrintable(reply.error().message()));
        else
            m_shown[reply.value()] = notification;
    });
}

void NotificationServer::OnAction(uint number, const QString&) {
    const auto found = m_shown.find(number);
    // Numbers not found in m_shown are passed over, such as those of other programs'
    // notifications.
    if (found == m_shown.end())
        return;
    // Held here, so that it outlives its entry should OnClosed erase that while the callback runs.
    const auto notification = found->second;
    if (const auto callback = notification->callback)
        Guarded("notification", [&] { callback->OnActivateNotification(notification.Get()); });
}

void NotificationServer::OnClosed(uint number, uint) {
    m_shown.erase(number);
}

} // namespace Viewkit
