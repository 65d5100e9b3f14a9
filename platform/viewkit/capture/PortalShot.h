#pragma once

#include <QImage>
#include <QObject>
#include <QVariantMap>

#include <functional>

namespace Viewkit {

// Asks the desktop's portal for a picture of the screen, in which the person chooses the part. One of the two
// functions is called, once, and later.
class PortalShot : public QObject {
    Q_OBJECT
public:
    // A null picture: cancelled or failed.
    PortalShot(std::function<void(const QImage&)> answered, std::function<void()> unavailable);

private slots:
    void OnResponse(uint code, const QVariantMap& results);

private:
    void ListenTo(const QString& request);
    void Answer(const QImage& picture);

    std::function<void(const QImage&)> m_answered;
    QString m_request;
};

} // namespace Viewkit
