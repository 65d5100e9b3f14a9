#include "platform/viewkit/control/Control.h"

#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/control/Line.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/look/Book.h"

#include <QApplication>
#include <QStyle>

// How a control shows its state: to the styles, and to a screen reader.

namespace Viewkit {
namespace {

bool AsksForFocus(const std::string& style) {
    const auto found = Look::TheBook().styles.find(style);
    return found != Look::TheBook().styles.end() && found->second.content.contains("[focused=");
}

void Polish(QWidget* widget) {
    if (!widget->testAttribute(Qt::WA_WState_Polished))
        return; // its first time is still to come
    widget->style()->unpolish(widget);
    widget->style()->polish(widget);
    widget->update();
}

} // namespace

void Control::SetSelected(bool selected) {
    if (std::exchange(m_selected, selected) != selected)
        Repolish();
}

void Control::SetState(int state) {
    if (std::exchange(m_state, state) != state)
        Repolish();
}

void Control::SetStyle(const char* name) {
    const std::string wanted = name ? name : "";
    if (std::exchange(m_style, wanted) == wanted)
        return;
    Repolish();
    if (m_widget && m_widget->testAttribute(Qt::WA_WState_Polished)) {
        QEvent change(QEvent::StyleChange); // borders and paddings are measured anew
        QCoreApplication::sendEvent(m_widget, &change);
    }
}

void Control::SetHovered(bool hovered) {
    hovered &= IsRow();
    if (std::exchange(m_hovered, hovered) != hovered)
        Repolish();
}

void Control::ShowFocus() {
    // What a click hides hands its focus on, also to what no click can give it to.
    const bool isMeant = m_widget && (m_widget->focusPolicy() != Qt::TabFocus || LastInput().isKey);
    // A button in a tab has a ring of its own.
    const QWidget* const focus = QApplication::focusWidget();
    const bool isHere = isMeant && focus && (focus == SpokenWidget() || SpokenWidget()->isAncestorOf(focus));
    const bool focused = isHere && AsksForFocus(m_style);
    if (std::exchange(m_focused, focused) != focused)
        Repolish();
}

// Qt looks at these properties only when it is told to.
void Control::Repolish() {
    if (!m_widget)
        return;
    m_widget->setObjectName(QString::fromStdString(m_style));
    m_widget->setProperty("state", m_state);
    m_widget->setProperty("selected", m_selected);
    m_widget->setProperty("hovered", m_hovered);
    m_widget->setProperty("focused", m_focused);
    Polish(m_widget);
    for (QWidget* const child : m_widget->findChildren<QWidget*>()) // rules may name what is around a control
        Polish(child);
}

void Control::SetToolTip(const wchar_t* text) {
    const QString tip = FromWide(text);
    if (m_widget)
        m_widget->setToolTip(tip.isEmpty() ? tip : TipOf(tip));
    SetSpokenName(NameFrom::Tip, tip);
}

void Control::SetSpokenName(NameFrom source, const QString& name) {
    m_spokenNames[static_cast<std::size_t>(source)] = name;
    TellReader();
}

QString Control::SpokenName() const {
    if (m_spokenNames.front().isEmpty() && IsNamedByText() && !m_text.isEmpty())
        return m_text;
    for (const QString& name : m_spokenNames)
        if (!name.isEmpty())
            return name;
    return {};
}

void Control::TellReader() {
    if (const QString name = SpokenName(); m_widget && SpokenWidget()->accessibleName() != name) {
        SpokenWidget()->setAccessibleName(name);
    }
    // Else Qt would have the tip read out with its markup.
    if (const QString& tip = m_spokenNames[static_cast<std::size_t>(NameFrom::Tip)];
        m_widget && m_widget->accessibleDescription() != tip)
        m_widget->setAccessibleDescription(tip);
}

} // namespace Viewkit
