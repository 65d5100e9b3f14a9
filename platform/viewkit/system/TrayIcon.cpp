/*
 * Shows an icon in the desktop's tray, paints a count on it and turns clicks into events.
 * SetDrawable and SetBadge only store their part and then have ShowIcon put the two together.
 * OnActivated notes where the click was before it fires the event, so that a handler can ask
 * GetPosition where to open its menu. The tray items belong to s_bar, which deletes those left at
 * the end of the program.
 */
#include "platform/viewkit/TrayIcon.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/image/Image.h"
#include "platform/viewkit/window/Window.h"

#include <QCursor>
#include <QPainter>
#include <QPointer>
#include <QSystemTrayIcon>

#include <cstring>

namespace Viewkit {
namespace {

using namespace ZQ::UI;

// Holds what is shown, until the end of the program at the latest.
QObject* s_bar = nullptr;
const RunsIn begin(Phase::WithQt, [] { s_bar = new QObject; });
const RunsIn end(Phase::AtEnd, [] { delete std::exchange(s_bar, nullptr); });

// Paints the number on a red pill in the lower right corner; zero or less leaves the icon as it
// is.
QPixmap WithNumber(QPixmap icon, int number) {
    if (number <= 0 || icon.isNull())
        return icon;
    // The painter works in these units too. A picture of 44 pixels with a ratio of 2 counts as 22,
    // and with 44 the pill would land outside it.
    const QSizeF size = icon.deviceIndependentSize();
    // For an icon of 22 by 22 the pill starts at 6.6, 8.8 and measures 15.4 by 13.2, which ends
    // exactly at the corner. Its digits are 10 pixels high, from 10.56 cut down.
    const QRectF place(size.width() * 0.3, size.height() * 0.4, size.width() * 0.7, size.height() * 0.6);
    QPainter painter(&icon);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(214, 40, 40));
    painter.drawRoundedRect(place, place.height() / 2, place.height() / 2);
    QFont font;
    font.setBold(true);
    font.setPixelSize(int(place.height() * 0.8));
    painter.setFont(font);
    painter.setPen(Qt::white);
    // There is room for two digits, so 100 and 250 both show as 99.
    painter.drawText(place, Qt::AlignCenter, number > 99 ? "99" : QString::number(number));
    return icon;
}

class TrayIcon : public CBaseMiniComImplT<TrayIcon, ITrayIcon> {
public:
    TrayIcon() : m_item(new QSystemTrayIcon(s_bar)) {
        QObject::connect(m_item, &QSystemTrayIcon::activated, m_item,
                         [this](auto reason) { OnActivated(reason); });
    }
    ~TrayIcon() override {
        if (m_item)
            m_item->deleteLater(); // perhaps from its own click
    }

    void* GetAction(const char* name) override {
        return std::strcmp(name, "ITrayIcon") == 0 ? static_cast<ITrayIcon*>(this) : nullptr;
    }

    void SetDrawable(INativeDrawable* drawable) override {
        m_icon = PixelsOf(drawable);
        ShowIcon();
    }
    void SetTitle(const wchar_t* title) override {
        if (m_item)
            m_item->setToolTip(FromWide(title));
    }
    void SetOnClick(IGuiNotifyEvent* event) override { m_onClick = event; }
    void SetOnMenu(IGuiNotifyEvent* event) override { m_onMenu = event; }
    void SetOnMiddleClick(IGuiNotifyEvent* event) override { m_onMiddleClick = event; }
    void SetBadge(int count) override {
        m_badge = count;
        ShowIcon();
    }
    void Show() override {
        if (m_item)
            m_item->show();
    }
    void Leave() override {
        if (m_item)
            m_item->hide();
    }
    // Where the item was at its last activation, and 0, 0 before the first.
    ZQ::Types::ZQPoint GetPosition() override { return {m_position.x(), m_position.y()}; }

private:
    void ShowIcon() {
        if (m_item)
            m_item->setIcon(WithNumber(QPixmap::fromImage(m_icon), m_badge));
    }

    void OnActivated(QSystemTrayIcon::ActivationReason reason) {
        // Many desktops don't tell where the item is, but the pointer is there.
        const QRect place = m_item->geometry();
        m_position = place.isValid() ? place.bottomLeft() : QCursor::pos();
        // The handler may release the last outside reference to this icon, which must last until
        // the call is over.
        const CMiniComPointerT<TrayIcon> self(this);
        if (const auto event = EventOf(reason))
            Guarded("status bar", [&] { event->Fire(nullptr, nullptr); });
    }

    // Returns a counted pointer, so an event that its own handler replaces through a setter stays
    // alive while it fires.
    CMiniComPointerT<IGuiNotifyEvent> EventOf(QSystemTrayIcon::ActivationReason reason) const {
        switch (reason) {
        case QSystemTrayIcon::Trigger:
            return m_onClick;
        case QSystemTrayIcon::Context:
            return m_onMenu;
        case QSystemTrayIcon::MiddleClick:
            return m_onMiddleClick;
        default: // the second half of a double click, whose first half came as a click
            return {};
        }
    }

    // Becomes null when s_bar deletes the item first, which is why each use checks it.
    const QPointer<QSystemTrayIcon> m_item;
    // Kept without the number: each new count is painted on a fresh copy, and 0 brings the plain
    // icon back.
    QImage m_icon;
    int m_badge = 0;
    QPoint m_position;
    CMiniComPointerT<IGuiNotifyEvent> m_onClick, m_onMenu, m_onMiddleClick;
};

const ProvidesClass provider("trayicon", []() -> IQueryObject* { return new TrayIcon; });

} // namespace
} // namespace Viewkit
