/*
 * Keeps child controls in order and mirrors them into the widget that lays them out. The panel
 * holds its children by smart pointer, the widget only by plain pointer, so adding and removing
 * both end in Rearrange, which copies the list over and asks for a new layout. A child has one
 * container at a time: AddChild takes it from its former panel first, then puts its widget into
 * the Tab order behind what was last.
 */
#include "platform/viewkit/control/Panel.h"

#include "platform/viewkit/layout/ElementRegistry.h"

#include <QCoreApplication>
#include <QEvent>

#include <algorithm>
#include <cstring>

namespace Viewkit {
namespace {

const Element<Panel> panel("panel");

// Relies on the widgets inside lying next to each other in Qt's ring of focus. A widget is not its
// own ancestor, so the walk ends even if it comes round to the start.
QWidget* LastInside(QWidget* widget) {
    QWidget* last = widget;
    while (widget->isAncestorOf(last->nextInFocusChain()))
        last = last->nextInFocusChain();
    return last;
}

} // namespace

void PutBehind(QWidget* previous, QWidget* added) {
    if (previous->nextInFocusChain() == added)
        return;
    const auto isStop = [](const QWidget* widget) { return widget->focusPolicy() != Qt::NoFocus; };
    // Collected before any is moved, since setTabOrder changes the very chain that this loop
    // follows.
    std::vector<QWidget*> stops; // Qt moves nothing else
    for (QWidget* inside = added; inside == added || added->isAncestorOf(inside);
         inside = inside->nextInFocusChain())
        if (isStop(inside))
            stops.push_back(inside);
    while (!isStop(previous) && !previous->isWindow())
        previous = previous->previousInFocusChain();
    if (!isStop(previous))
        return;
    for (QWidget* stop : stops) {
        QWidget::setTabOrder(previous, stop);
        previous = stop;
    }
}

Panel::Panel() : Control(new PanelWidget) {}

Panel::~Panel() {
    // The widget's plain pointers go first, before the children they point to can end.
    if (Widget())
        Area()->controls.clear();
    // The exchange empties m_children before the first child is told, so a call back into this
    // panel finds no children.
    for (auto& child : std::exchange(m_children, {}))
        child.Detach()->LeaveEndingContainer();
}

bool Panel::SetAttribute(const QString& name, const QString& value) {
    Arrangement& arrangement = Area()->arrangement;
    if (name == "dir") {
        // The names must stay in the order of Direction, as the index is cast to it. "row" gives
        // 1; an unknown name gives -1, which becomes 0, the column, and false is returned.
        const int direction = QStringList{"column", "row", "stack", "flow"}.indexOf(value);
        arrangement.direction = static_cast<Direction>(std::max(direction, 0));
        return direction >= 0;
    }
    if (name == "gap") {
        bool good = false;
        arrangement.gap = value.toInt(&good);
        return good;
    }
    if (name == "padding") {
        ZQ::UI::layout_record_t sides;
        const bool good = ReadMargins(value, sides);
        arrangement.padding = QMargins(sides.left, sides.top, sides.right, sides.bottom);
        return good;
    }
    if (name == "own_stop") {
        m_hasOwnStop = value == "yes";
        return true;
    }
    if (name == "tab_after") // the loader's, once all is there
        return true;
    return Control::SetAttribute(name, value);
}

bool Panel::AddElement(Control* child) {
    AddChild(child);
    return true;
}

std::vector<Control*> Panel::Children() const {
    std::vector<Control*> children;
    for (const auto& child : m_children)
        children.push_back(child.Get());
    return children;
}

void* Panel::GetAction(const char* name) {
    // The result is an untyped pointer, so the cast must pick the very base that the caller will
    // cast back to; with several bases their addresses differ.
    if (std::strcmp(name, "IContainerAction") == 0)
        return static_cast<ZQ::UI::IContainerAction*>(this);
    if (std::strcmp(name, "IBackgroundColorAction") == 0)
        return static_cast<ZQ::UI::IBackgroundColorAction*>(this);
    return Control::GetAction(name);
}

void Panel::AddChild(ZQ::UI::IUIObject* child) {
    auto* const control = static_cast<Control*>(child);
    if (!control || !Widget())
        return;
    // The former panel may hold the last reference, so this one keeps the control alive between
    // the two lists.
    const CMiniComPointerT<Control> held(control);
    if (auto* const former = dynamic_cast<Panel*>(control->Container()))
        former->RemoveChild(control);
    // Read after the removal above, so a child added again to its own panel goes behind the
    // others, not behind itself.
    QWidget* const before = m_children.empty() ? nullptr : m_children.back()->Widget();
    m_children.push_back(held);
    control->SetContainer(this, Widget());
    if (control->Widget()) // in its place, not after all that was there before
        PutBehind(before ? LastInside(before) : Widget(), control->Widget());
    Rearrange();
}

void Panel::RemoveChild(ZQ::UI::IUIObject* child) {
    const auto found = std::ranges::find(m_children, child, &CMiniComPointerT<Control>::Get);
    if (found == m_children.end())
        return;
    // Erasing drops the list's reference, but the control is still needed for SetContainer.
    const CMiniComPointerT<Control> held = *found;
    m_children.erase(found);
    held->SetContainer(nullptr, nullptr);
    Rearrange();
}

void Panel::Rearrange() {
    if (!Widget())
        return;
    Area()->controls = Children();
    Area()->updateGeometry();
    // Only queued, so the caller can finish its changes first. Qt's queue owns the event and
    // deletes it.
    QCoreApplication::postEvent(Area(), new QEvent(QEvent::LayoutRequest));
}

ZQ::UI::IUIObject* Panel::GetChildAt(int index) {
    return index >= 0 && index < GetChildCount() ? m_children[index].Get() : nullptr;
}

void Panel::SetBackgroundColor(unsigned int color) {
    if (!Widget())
        return;
    // Red is in the lowest byte: 0xFF8000 gives red 0, green 128 and blue 255.
    Area()->background = QColor(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
    Area()->update();
}

} // namespace Viewkit
