#include "platform/viewkit/dialog/MessageBox.h"

#include <QApplication>
#include <QLabel>
#include <QPointer>
#include <QScreen>
#include <QTimer>
#include <QWindow>

#include <algorithm>

namespace Viewkit {

void ShowToast(const QString& whole) {
    constexpr int kAboveEdge = 56, kWidest = 480, kMostLetters = 1000; // it goes when they are read
    const QString text = whole.left(kMostLetters);
    static QPointer<QLabel> last;
    delete last;

    auto* const toast = new QLabel(text);
    last = toast;
    toast->setTextFormat(Qt::PlainText);
    toast->setObjectName("toast");
    toast->setWindowFlags(Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowTransparentForInput |
                          Qt::WindowDoesNotAcceptFocus);
    toast->setAttribute(Qt::WA_ShowWithoutActivating);
    toast->setAttribute(Qt::WA_DeleteOnClose);
    toast->ensurePolished();
    if (toast->sizeHint().width() > kWidest) {
        toast->setWordWrap(true);
        toast->setFixedWidth(kWidest);
    }
    toast->adjustSize();

    const QWidget* const front = QApplication::activeWindow();
    const QRect around = front ? front->geometry() : QGuiApplication::primaryScreen()->availableGeometry();
    toast->move(around.center().x() - toast->width() / 2, around.bottom() - kAboveEdge - toast->height());
    toast->show();
    // Qt tells it to X11 only when it changes. Otherwise the message takes the clicks on what lies behind it.
    for (const bool isOn : {false, true})
        toast->windowHandle()->setFlag(Qt::WindowTransparentForInput, isOn);
    // As long as people read. A byte is a Latin letter, and a third of a Chinese word.
    const int duration = std::max(3000, int(text.toUtf8().size()) * 80);
    QTimer::singleShot(duration, toast, &QWidget::close);
}

} // namespace Viewkit
