/*
 * Declares a notification, which is a record that its setters fill, and the object that takes it
 * to the desktop's server. Setters change nothing on the screen; Show reads the fields when it
 * sends them. Replies and the slots arrive through Qt's event loop, so the server object has to
 * live on after Show returns.
 */
#pragma once

#include "platform/viewkit/Notifications.h"

#include <QImage>
#include <QObject>
#include <QString>

#include <map>
#include <optional>

class QDBusPendingCall;

namespace Viewkit {

class Notification : public CBaseMiniComImplT<Notification, ZQ::Services::INativeUserNotification> {
public:
    QString title, subtitle, text, id;
    // Unset and empty differ: the first asks for silence, the second for the default sound.
    std::optional<QString> sound;
    QImage icon;
    int duration = -1; // the server's own choice
    CMiniComPointerT<ZQ::Services::INativeUserNotificationCallback> callback;

    void SetTitle(const wchar_t* value) override;
    void SetSubtitle(const wchar_t* value) override;
    void SetText(const wchar_t* value) override;
    void SetCallback(ZQ::Services::INativeUserNotificationCallback* value) override { callback = value; }
    void SetIcon(const char* resourceName) override;
    void SetId(const char* value) override { id = QString::fromUtf8(value); }
    void SetSound(const wchar_t* name) override;
    void SetDuration(int milliseconds) override { duration = milliseconds; }
};

// Shows notifications through the desktop's notification server, without ever waiting for it.
class NotificationServer : public QObject {
    Q_OBJECT
public:
    NotificationServer();
    void Show(Notification* notification);

private slots:
    void OnAction(uint number, const QString& action);
    void OnClosed(uint number, uint reason);

private:
    void Send(const CMiniComPointerT<Notification>& notification, bool readsMarkup);
    template <class Answered>
    void WhenDone(const QDBusPendingCall& call, Answered answered);

    // An entry comes with the reply to Notify and goes when the server reports the notification
    // closed. Until then it keeps the callback alive for a click.
    std::map<uint, CMiniComPointerT<Notification>> m_shown; // by the server's number
};

} // namespace Viewkit
