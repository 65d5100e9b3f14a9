#include "platform/viewkit/webengine/KeyOrder.h"

#include <QCoreApplication>
#include <QKeyEvent>

namespace Viewkit {
namespace {

constexpr int kLookMilliseconds = 100, kPatienceMilliseconds = 60'000;

// No keyboard has it, and no page does anything about it. PageScripts knows its name.
constexpr int kMarkKey = Qt::Key_F24;

bool IsMark(const QEvent& event) {
    return event.type() == QEvent::KeyPress && static_cast<const QKeyEvent&>(event).key() == kMarkKey;
}

bool ChangesPage(const QEvent& event) {
    return event.type() == QEvent::KeyPress || event.type() == QEvent::InputMethod ||
           event.type() == QEvent::MouseButtonPress || event.type() == QEvent::Drop;
}

// As Chinese is written.
bool WritesWithoutKey(const QEvent& event) {
    return event.type() == QEvent::InputMethod &&
           !static_cast<const QInputMethodEvent&>(event).commitString().isEmpty();
}

// The person turns to the page, away from it, or to something else there.
bool IsTurn(const QEvent& event) {
    switch (event.type()) {
    case QEvent::MouseButtonPress:
        return true;
    case QEvent::KeyPress: {
        const int key = static_cast<const QKeyEvent&>(event).key();
        return key == Qt::Key_Tab || key == Qt::Key_Backtab || key == Qt::Key_Escape;
    }
    case QEvent::FocusIn:
    case QEvent::FocusOut:
        return static_cast<const QFocusEvent&>(event).reason() <= Qt::BacktabFocusReason; // by mouse or key
    default:
        return false;
    }
}

} // namespace

KeyOrder::KeyOrder(QWidget& view, Ask ask) : m_view(view), m_ask(std::move(ask)) {
    view.installEventFilter(this);
    m_lookForField.callOnTimeout(this, [this] {
        if (!m_hasLostField || m_patience.hasExpired())
            GiveBack();
        else if (!m_holding && HasField())
            m_ask([this] { GiveBack(); }); // behind what makes the page ready
    });
}

bool KeyOrder::HasField() const {
    const QWidget* const keyboard = m_view.focusProxy();
    return keyboard && keyboard->inputMethodQuery(Qt::ImEnabled).toBool();
}

void KeyOrder::Hold() {
    m_holding = true;
    m_isMarked = true;
    m_marks = 0;
    std::erase_if(m_held, [](const auto& event) { return IsMark(*event); });
}

void KeyOrder::Release() {
    m_holding = false;
    for (const auto& event : std::exchange(m_held, {}))
        if (QWidget* const receiver = m_view.focusProxy())
            QCoreApplication::sendEvent(receiver, event.get()); // now, or the next key would overtake it
}

int KeyOrder::Mark() {
    if (std::exchange(m_isMarked, true))
        return m_marks;
    Send();
    return ++m_marks;
}

void KeyOrder::Send() {
    auto mark = std::make_unique<QKeyEvent>(QEvent::KeyPress, kMarkKey, Qt::NoModifier);
    if (m_holding)
        m_held.push_back(std::move(mark));
    else if (QObject* const receiver = m_view.focusProxy())
        receiver->event(mark.get()); // it is nobody else's business
}

// The engine takes the command of an announced key, such as Ctrl+V, and runs it with the next key that it
// gets. So it hears of a key only when the program has left it that key.
bool KeyOrder::Announce(QEvent& event) {
    const auto& key = static_cast<QKeyEvent&>(event);
    if (key.modifiers() & Qt::AltModifier)
        return false; // no command, but perhaps the way to a menu
    // Other programs make a link by Ctrl+K, choose a font by Ctrl+D and attach a file by Ctrl+Shift+A. The
    // engine would delete words, or take the caret away.
    const bool deletes = key.matches(QKeySequence::DeleteEndOfLine) ||
                         (key.matches(QKeySequence::Delete) && key.key() != Qt::Key_Delete);
    const bool isForeign = deletes || key.matches(QKeySequence::Deselect);
    m_announced.reset(isForeign ? nullptr : event.clone());
    event.accept();
    return true;
}

void KeyOrder::KeepUntilRead(const QEvent& event) {
    m_unread.emplace(++m_lastKey, event.clone());
    // When the page has got it.
    QTimer::singleShot(0, this, [this, key = m_lastKey] {
        m_ask([this, key] { m_unread.erase(m_unread.begin(), m_unread.upper_bound(key)); });
    });
}

bool KeyOrder::OnPageLost() {
    m_hasLostField |= std::exchange(m_isWriting, false);
    for (auto& [key, event] : std::exchange(m_unread, {}))
        m_lost.push_back(std::move(event));
    m_patience.setRemainingTime(kPatienceMilliseconds);
    m_lookForField.start(kLookMilliseconds);
    return m_hasLostField;
}

// Nothing to who has turned elsewhere.
void KeyOrder::GiveBack() {
    m_lookForField.stop();
    const auto lost = std::exchange(m_lost, {});
    if (!m_hasLostField || !HasField())
        return;
    m_hasLostField = false;
    for (const auto& event : lost)
        if (QWidget* const receiver = m_view.focusProxy())
            QCoreApplication::sendEvent(receiver, event.get());
}

bool KeyOrder::IsLostLetter(const QEvent& event) {
    const bool isKey = event.type() == QEvent::KeyPress && !IsMark(event), isTurn = IsTurn(event);
    if (isKey)
        m_isWriting = HasField();
    else if (WritesWithoutKey(event))
        m_isWriting = true;
    else if (event.type() == QEvent::FocusOut && isTurn)
        m_isWriting = false;
    const bool isKept = m_lookForField.isActive();
    if (isTurn || (m_isWriting && !isKept))
        m_hasLostField = false;
    if (m_hasLostField && isKey && isKept)
        m_lost.emplace_back(event.clone());
    return m_hasLostField && isKey;
}

bool KeyOrder::KeepKeyboard(const QEvent& event) {
    if (event.type() == QEvent::ChildRemoved && !m_view.window()->focusWidget())
        m_view.setFocus(); // or the window would take the next keys for commands
    const bool isLost = IsLostLetter(event);
    if (!m_hasLostField)
        m_view.clearFocus();
    return isLost;
}

// The keys go to an inner widget, which the engine replaces now and then.
bool KeyOrder::eventFilter(QObject* watched, QEvent* event) {
    if (watched == &m_view && event->type() == QEvent::ChildAdded)
        static_cast<QChildEvent*>(event)->child()->installEventFilter(this);
    if (watched == &m_view && m_hasLostField && !m_view.focusProxy())
        return KeepKeyboard(*event);
    if (watched != m_view.focusProxy())
        return false;
    if (event->type() == QEvent::ShortcutOverride)
        return Announce(*event);
    if (IsLostLetter(*event))
        return true;
    if (ChangesPage(*event) && !IsMark(*event))
        m_isMarked = false;
    if (m_holding && event->type() == QEvent::KeyPress) {
        m_announced.reset();
        m_held.emplace_back(event->clone());
        return true;
    }
    if (event->type() == QEvent::KeyPress ? m_isWriting && !IsMark(*event) : WritesWithoutKey(*event))
        KeepUntilRead(*event);
    if (event->type() != QEvent::KeyPress)
        return false;
    if (const auto announced = std::exchange(m_announced, nullptr))
        watched->event(announced.get());
    return false;
}

} // namespace Viewkit
