/*
 * Shows a list's rows as child widgets of a scroll area's viewport and passes Qt's events on to
 * the list. A resize or a scroll only marks the list stale and posts a LayoutRequest; when that
 * arrives, UpdateNow has the list fill itself. Focus and key events set m_byKeys, which decides
 * whether the ring may show. Detach makes the list pointer null, hence the tests before its use.
 */
#include "platform/viewkit/table/CellArea.h"

#include "platform/viewkit/control/Line.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/look/Look.h"
#include "platform/viewkit/table/CellList.h"

#include <QCursor>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>
#include <QWindow>

namespace Viewkit {
namespace {

class Ring : public QWidget {
public:
    explicit Ring(QWidget* parent) : QWidget(parent) {
        // The ring lies over the row it marks, so clicks must pass through it.
        setAttribute(Qt::WA_TransparentForMouseEvents);
        hide();
    }

protected:
    void paintEvent(QPaintEvent*) override {
        constexpr int kRadius = 6;
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(Look::Color("accent").value_or(Qt::gray), 2));
        // The pen is 2 wide and centred on its path; drawn 1 inside, it is not cut off at the
        // edge.
        painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), kRadius, kRadius);
    }
};

} // namespace

CellArea::CellArea(CellList* list) : m_list(list), m_ring(new Ring(viewport())) {
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setAutoFillBackground(false); // shows what lies below, or the style's ground
}

// Posted events run before the next drawing.
void CellArea::UpdateSoon() {
    QCoreApplication::postEvent(this, new QEvent(QEvent::LayoutRequest));
}

// The bar lies over the rows' right edge, so nothing moves when it comes.
void CellArea::SetBarRange(int range) {
    verticalScrollBar()->setRange(0, range);
    // A bar 12 wide gives a right margin of -12, so the viewport keeps its full width beneath it.
    // Setting the margin lays the area out again, so it is done only on a change.
    if (const int margin = range > 0 ? -verticalScrollBar()->sizeHint().width() : 0;
        margin != viewportMargins().right())
        setViewportMargins(0, 0, margin, 0);
}

void CellArea::ShowRing(const QRect& around) {
    if (around.isEmpty())
        return m_ring->hide();
    m_ring->setGeometry(around);
    // Views put into the viewport later would otherwise lie above the ring.
    m_ring->raise();
    m_ring->show();
}

// Until the next click, wherever that is. Qt speaks of Tab also when a click hides what had the focus.
bool CellArea::IsSteeredByKeys() {
    m_byKeys = m_byKeys && LastInput().isKey;
    return m_byKeys && hasFocus();
}

void CellArea::SetSteeredByKeys(bool byKeys) {
    // ShowCurrentRow asks IsSteeredByKeys, which clears the flag again if the last input was not a
    // key.
    m_byKeys = byKeys;
    if (m_list)
        m_list->ShowCurrentRow();
}

QSize CellArea::sizeHint() const {
    const QSize usual = QAbstractScrollArea::sizeHint();
    return fitsRows && m_list ? QSize(usual.width(), m_list->ContentHeight(width()) + 2 * frameWidth())
                              : usual;
}

QSize CellArea::minimumSizeHint() const {
    return fitsRows ? QSize(0, 0) : QAbstractScrollArea::minimumSizeHint();
}

void CellArea::UpdateNow() {
    if (m_list)
        m_list->Update();
    // Comes after the update, when the rows have their new places. The exchange stands first, so
    // the flag is cleared even when the pointer is elsewhere.
    if (std::exchange(m_scrolled, false) && viewport()->underMouse() && !QGuiApplication::mouseButtons())
        TellPointer();
}

// Qt tells rows of the pointer only when that moves.
void CellArea::TellPointer() {
    const QPoint position = QCursor::pos();
    QMouseEvent move(QEvent::MouseMove, window()->mapFromGlobal(position), position, Qt::NoButton,
                     Qt::NoButton, {});
    QCoreApplication::sendEvent(window()->windowHandle(), &move);
}

bool CellArea::event(QEvent* event) {
    if (event->type() == QEvent::LayoutRequest) {
        UpdateNow();
    } else if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) {
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        SetSteeredByKeys(m_byKeys || reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason);
    }
    return QAbstractScrollArea::event(event);
}

void CellArea::resizeEvent(QResizeEvent*) {
    if (m_list)
        m_list->Rearrange();
}

void CellArea::showEvent(QShowEvent* event) {
    QAbstractScrollArea::showEvent(event);
    // Update does nothing while the area is hidden and leaves the list stale; the fill is made up
    // for here.
    UpdateNow();
}

// The program may scroll just before it reloads, when it no longer has the rows that would come into sight.
void CellArea::scrollContentsBy(int, int dy) {
    viewport()->scroll(0, dy);
    m_scrolled = true;
    if (m_list)
        m_list->Rearrange();
}

void CellArea::paintEvent(QPaintEvent*) {
    constexpr int kGap = 12;
    if (!m_list || !m_list->IsEmpty())
        return;
    const QImage picture = emptyPicture.empty() ? QImage() : Look::Picture(emptyPicture);
    const QSize size = picture.deviceIndependentSize().toSize();
    const QFont face = Look::Font("strong").value_or(font());
    const int line = Look::LineHeight(face), width = viewport()->width();
    // Two fifths of the free height go above: in a height of 400, a picture of 100 and a line of
    // 18 leave 270, so top is 108. Too little room gives 0.
    const int top = std::max(viewport()->height() - size.height() - kGap - line, 0) * 2 / 5;
    QPainter painter(viewport());
    painter.drawImage((width - size.width()) / 2, top, picture);
    painter.setPen(Look::Color("text").value_or(Qt::gray));
    PaintLine(painter, QRect(kGap, top + size.height() + kGap, width - 2 * kGap, line), emptyText, face,
              Qt::AlignHCenter);
}

void CellArea::keyPressEvent(QKeyEvent* event) {
    // The key may run the program's code, so the list is held until the call is over.
    const CMiniComPointerT<CellList> list = m_list;
    if (list && list->OnListKey(event->key(), event->modifiers()))
        SetSteeredByKeys(true);
    else
        QAbstractScrollArea::keyPressEvent(event);
}

} // namespace Viewkit
