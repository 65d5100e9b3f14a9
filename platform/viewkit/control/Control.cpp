/*
 * Ties each control to one Qt widget and carries calls between the program and Qt in both
 * directions. Qt's events arrive in eventFilter and mouse actions in OnMouse; both leave through
 * Fire and Call, which keep the control, its containers and its window referenced while the
 * program runs. Reference counts decide the lifetime, and the last Release only queues the end, so
 * a control can be taken out of one container and put into another. The widget may go before its
 * control, which is why methods test m_widget first.
 */
#include "platform/viewkit/control/Control.h"

#include "platform/viewkit/app/Later.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/layout/Arrange.h"
#include "platform/viewkit/layout/LayoutFile.h"
#include "platform/viewkit/window/Window.h"

#include <QApplication>
#include <QHash>

namespace Viewkit {
namespace {

// Finds the control for a widget without owning either. The constructor enters a control, and its
// destructor or DropWidgets takes it out.
QHash<const QObject*, Control*>& ByWidget() {
    static auto& controls = *new QHash<const QObject*, Control*>; // controls may go as late as the process
    return controls;
}

} // namespace

// The window is looked up before the loop, which moves `control` up to the outermost one. Each
// control on the way is referenced, so a callback may take any of them out or release it.
Control::CallScope::CallScope(Control* control) : m_window(control->OwnerWindow()) {
    for (; control; control = control->m_container)
        m_controls.emplace_back(control);
    if (!m_window)
        return;
    m_window->AddRef();
    m_window->EnterCall();
}

Control::CallScope::~CallScope() {
    if (!m_window)
        return;
    // LeaveCall needs the window alive, so the reference is given up after it. The controls are
    // released last, when the members are destroyed.
    m_window->LeaveCall();
    m_window->Release();
}

// Takes over the widget, which the destructor deletes. The count starts at 0, so whoever keeps the
// control must call AddRef.
Control::Control(QWidget* widget) : m_widget(widget) {
    ByWidget().insert(widget, this);
    widget->installEventFilter(this);
}

Control::~Control() {
    // Others may hold m_life longer than the control, so it is told first, even if the widget has
    // already gone.
    m_life->alive = false;
    if (!m_widget)
        return;
    ByWidget().remove(m_widget);
    // The derived part is already destroyed here, so signals and events that the dying widget
    // still sends must not reach this object.
    m_widget->disconnect(this);
    m_widget->removeEventFilter(this);
    delete m_widget;
}

Control* Control::Of(const QObject* widget) {
    while (widget) {
        if (Control* const control = ByWidget().value(widget))
            return control;
        // The search ends at a window, so a widget in a dialog is not taken for part of the
        // control that the dialog has as parent.
        const bool outermost = widget->isWidgetType() && static_cast<const QWidget*>(widget)->isWindow();
        widget = outermost ? nullptr : widget->parent();
    }
    return nullptr;
}

void Control::DropWidgets() {
    // Deleting a panel's widget also deletes those inside it. Their QPointers then turn null, and
    // deleting null does nothing.
    std::vector<QPointer<QWidget>> widgets;
    for (const Control* const control : ByWidget()) {
        control->m_life->alive = false;
        widgets.push_back(control->m_widget);
    }
    ByWidget().clear();
    for (const auto& widget : widgets)
        delete widget;
}

long Control::AddRef() {
    return ++m_references;
}

long Control::Release() {
    // One end is queued at a time: if the count goes 1, 0, 1, 0 before it runs, the second 0
    // queues nothing and the first call still finds the control unused.
    const std::int32_t left = --m_references;
    if (left == 0 && !std::exchange(m_endDue, true))
        Later([this] { DestroyIfUnused(); });
    return left;
}

// A view that was taken out may have found another place, or wait to be released once more.
void Control::DestroyIfUnused() {
    m_endDue = false;
    if (m_references > 0)
        return;
    // With the count at 1, an AddRef and Release inside OnDestroy go to 2 and back and never reach
    // 0, which would queue another end for a deleted object. A reference kept after the report
    // does not stop the delete.
    AddRef(); // for whoever holds it for a moment during the report
    if (m_lifeCycle)
        Guarded("life cycle", [this] { m_lifeCycle->OnDestroy(this); });
    delete this;
}

// "8" for all sides, or "left,top,right,bottom".
bool Control::ReadMargins(const QString& value, ZQ::UI::layout_record_t& layout) {
    int* const sides[] = {&layout.left, &layout.top, &layout.right, &layout.bottom};
    const QStringList parts = value.split(',');
    // "8" gives one part, read for all four sides; "1,2,3,4" gives one for each. Two or three
    // parts are refused before anything is written.
    if (parts.size() != 1 && parts.size() != 4)
        return false;
    bool good = true;
    for (int i = 0; good && i < 4; ++i)
        *sides[i] = parts[parts.size() == 1 ? 0 : i].toInt(&good);
    return good;
}

// One word, or "horizontal,vertical".
bool Control::ReadPlace(const QString& value) {
    // The order must match enum Place, with "fill" as Usual. "center,end" gives 2 and 3, so Center
    // across and End down; for a single word both sections are that word. Nothing is stored unless
    // both are known.
    static const QStringList places{"fill", "start", "center", "end"};
    const qsizetype across = places.indexOf(value.section(',', 0, 0)),
                    down = places.indexOf(value.section(',', -1));
    if (across < 0 || down < 0)
        return false;
    m_place = static_cast<Place>(across);
    m_placeDown = static_cast<Place>(down);
    return true;
}

bool Control::SetAttribute(const QString& name, const QString& value) {
    bool good = true;
    // Tried for every attribute, but `good` counts only for those that need a number. A width of
    // "wide" therefore matches no branch and ends in false, like an unknown name.
    const int number = value.toInt(&good);
    if (name == "name")
        m_name = value.toStdString();
    else if (name == "text")
        SetText(TextOfId(value).toStdWString().c_str());
    else if (name == "style")
        SetStyle(value.toUtf8());
    else if (name == "width" && good)
        m_layout.width = number;
    else if (name == "height" && good)
        m_layout.height = number;
    else if (name == "weight" && good)
        m_layout.weight = number;
    else if (name == "visible" && good)
        SetVisible(number);
    else if (name == "tip")
        SetToolTip(TextOfId(value).toStdWString().c_str());
    else if (name == "label")
        SetSpokenName(NameFrom::Label, TextOfId(value));
    else if (name == "shrink")
        m_shrinks = value != "no";
    else if (name == "passive")
        m_widget->setAttribute(Qt::WA_TransparentForMouseEvents, value == "yes");
    else if (name == "place")
        return ReadPlace(value);
    else if (name == "margin")
        return ReadMargins(value, m_layout);
    else
        return false;
    return true;
}

bool Control::AddElement(Control*) {
    return false;
}

void Control::SetContainer(Control* container, QWidget* place) {
    m_container = container;
    if (!m_widget)
        return;
    if (container)
        m_silent = false;
    else
        m_widget->hide();
    // Without a parent the widget would be a window of its own, so it was hidden above. Setting
    // the parent also hides it in Qt, hence ApplyVisible afterwards for one that has a container.
    if (m_widget->parentWidget() != place)
        m_widget->setParent(place);
    if (container)
        ApplyVisible();
}

// What nobody else holds goes at once: to take it out, Qt would style all of it anew, and again at each
// level.
void Control::LeaveEndingContainer() {
    // An end that is already queued still points to this object, so it must not be deleted here
    // even if only the container holds it.
    if (m_references > 1 || m_endDue) {
        SetContainer(nullptr, nullptr);
        Release();
        return;
    }
    m_container = nullptr;
    // Release would queue the end; this only lowers the count to 0, so that the next call deletes
    // the control. Nothing may touch it after that.
    ReleaseUnused();
    DestroyIfUnused();
}

void Control::SetShownByContainer(bool shown) {
    if (m_shownByContainer == shown)
        return;
    m_shownByContainer = shown;
    ApplyVisible();
}

void Control::ApplyVisible() {
    // Both 0 and 2 hide the widget, but 2 keeps its space, see TakesSpace. Without a container
    // nothing is shown, as it would open as a window.
    const bool show = m_visible == 1 && m_shownByContainer;
    if (m_widget && m_container && m_widget->isHidden() == show)
        m_widget->setVisible(show);
}

Window* Control::OwnerWindow() const {
    const Control* outermost = this;
    while (outermost->m_container)
        outermost = outermost->m_container;
    return outermost->m_window;
}

// Goes by the widgets and not by Children(), which is empty unless a class overrides it.
// SetContainer lifts the silence again, but just for the control it is called on.
void Control::SilenceAll() {
    m_silent = true;
    if (!m_widget)
        return;
    for (const QWidget* widget : m_widget->findChildren<QWidget*>())
        if (Control* const control = ByWidget().value(widget))
            control->m_silent = true;
}

void Control::OnMouse(MouseAction& action) {
    using ZQ::UI::GuiEvent;
    if (action.taken || action.kind == MouseAction::Press)
        return;
    const GuiEvent event = action.kind == MouseAction::Click        ? GuiEvent::Click
                           : action.kind == MouseAction::RightClick ? GuiEvent::RightClick
                                                                    : GuiEvent::DoubleClick;
    // Asked before the call, since the handler may remove itself. Without a handler the action
    // stays untaken for the next control around this one.
    action.taken = HasHandler(event);
    Fire(event);
}

bool Control::OnKeyDown(int, bool) {
    return false;
}

void Control::Fire(ZQ::UI::GuiEvent event) {
    // The event is the index, so its value must be below the size of m_handlers. The local copy is
    // used even if the callback sets another handler.
    if (const auto handler = m_handlers[static_cast<std::size_t>(event)])
        Call([&] { handler->Fire(this, nullptr); });
}

bool Control::HasHandler(ZQ::UI::GuiEvent event) const {
    return static_cast<bool>(m_handlers[static_cast<std::size_t>(event)]);
}

void* Control::GetAction(const char*) {
    return nullptr;
}

const char* Control::GetName() {
    return m_name.c_str();
}

void Control::SetLifeCycle(ZQ::UI::IGuiControlLifeCycle* callback) {
    m_lifeCycle = callback;
}

void Control::SetEvent(ZQ::UI::GuiEvent event, ZQ::UI::IGuiNotifyEvent* handler) {
    m_handlers[static_cast<std::size_t>(event)] = handler;
}

void Control::SetLayout(const ZQ::UI::layout_record_t& layout) {
    if (m_layout == layout)
        return;
    m_layout = layout;
    if (m_widget)
        m_widget->updateGeometry();
}

void Control::Relayout() {
    if (m_widget) {
        m_widget->updateGeometry();
        ArrangeAround(m_widget);
    }
}

// Right at every moment: what waits to be arranged around the control is arranged first.
ZQ::Types::ZQRect Control::GetRect() {
    if (!m_widget)
        return {};
    ArrangeAround(m_widget);
    QPoint place = m_widget->mapTo(m_widget->window(), QPoint());
    if (const Window* const window = OwnerWindow())
        place += window->Shift();
    return {place.x(), place.y(), m_widget->width(), m_widget->height()};
}

void Control::SetVisible(ZQ::UI::visibility_type_t visible) {
    if (m_visible == visible)
        return;
    m_visible = visible;
    ApplyVisible();
    // From 0 to 2 the widget stays hidden but begins to take space, so the parent has to arrange
    // again.
    if (m_widget && m_widget->parentWidget()) // also between 0 and 2, where Qt sees no change
        QApplication::postEvent(m_widget->parentWidget(), new QEvent(QEvent::LayoutRequest));
    Fire(ZQ::UI::GuiEvent::VisibleChanged);
}

void Control::SetEnabled(bool enabled) {
    if (m_widget)
        m_widget->setEnabled(enabled);
}

// The control's own flag, whatever a modal window does to those around it.
bool Control::IsEnabled() {
    return m_widget && !m_widget->testAttribute(Qt::WA_ForceDisabled);
}

void Control::SetText(const wchar_t* text) {
    m_text = FromWide(text);
    if (m_widget)
        ShowText(m_text);
    TellReader();
}

void Control::ShowText(const QString&) {}

const wchar_t* Control::GetText() {
    // Kept in a member because the caller gets a bare pointer, which holds until the next GetText
    // on this control.
    m_returnedText = (m_widget ? ShownText() : m_text).toStdWString();
    return m_returnedText.c_str();
}

void Control::SetFocus() {
    if (m_widget)
        m_widget->setFocus(Qt::OtherFocusReason);
}

bool Control::HasFocus() {
    const QWidget* const focus = QApplication::focusWidget();
    return m_widget && focus && (focus == m_widget || m_widget->isAncestorOf(focus));
}

ZQ::UI::IUIObject* Control::FindChild(const char* name) {
    if (!name || !*name)
        return nullptr;
    // Goes deep first: a match inside the first child is found before a second child of the same
    // name. The control itself is not compared.
    for (Control* const child : Children()) {
        if (child->m_name == name)
            return child;
        if (auto* const found = child->FindChild(name))
            return found;
    }
    return nullptr;
}

ZQ::UI::INativeWindow* Control::GetWindow() {
    return OwnerWindow();
}

bool Control::eventFilter(QObject* watched, QEvent* event) {
    using ZQ::UI::GuiEvent;
    // False lets the event go on to the widget, so handlers run before the widget deals with it.
    // Only HandleDrag can stop one by returning true.
    if (watched != m_widget)
        return false;
    switch (event->type()) {
    case QEvent::Resize:
        Fire(GuiEvent::SizeChanged);
        break;
    case QEvent::FocusIn:
        Fire(GuiEvent::GotFocus);
        break;
    case QEvent::FocusOut:
        Fire(GuiEvent::LostFocus);
        break;
    case QEvent::Enter:
        SetHovered(true);
        Fire(GuiEvent::MouseEntered);
        break;
    case QEvent::Leave:
        SetHovered(false);
        Fire(GuiEvent::MouseLeft);
        break;
    case QEvent::MouseButtonPress:
    case QEvent::MouseMove:
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::DragLeave:
    case QEvent::Drop:
        return HandleDrag(event);
    default:
        break;
    }
    return false;
}

} // namespace Viewkit
