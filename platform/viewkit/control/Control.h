#pragma once

#include "platform/viewkit/Exchange.h"
#include "platform/viewkit/Window.h"
#include "platform/viewkit/app/Barrier.h"

#include <QPointer>
#include <QWidget>

#include <array>
#include <atomic>
#include <optional>
#include <string>
#include <vector>

namespace Viewkit {

class Window;

// Where a control stands across the direction of its panel. Usual: it fills the room when it can grow, else
// it stands in the middle of a row and at the start of a column.
enum class Place { Usual, Start, Center, End };

// A mouse action on its way from the innermost control up to the window.
struct MouseAction {
    enum Kind { Press, Click, RightClick, DoubleClick };
    Kind kind;
    QPoint position; // on the screen
    Qt::KeyboardModifiers modifiers;
    bool again = false; // of a press: the second one of a double click
    // A control has handled it; those around it still see it go by. One that is there to be clicked or typed
    // into takes the press already.
    bool taken = false;
};

// Base of every control: owns a widget and answers for it as IUIObject. Derived classes add their actions in
// GetAction and call the program only through Call.
class Control : public QObject, public ZQ::UI::IUIObject {
public:
    explicit Control(QWidget* widget);
    ~Control() override;

    QWidget* Widget() const { return m_widget; }
    // The innermost control that the widget belongs to, or null.
    static Control* Of(const QObject* widget);
    static void DropWidgets(); // at the end of Qt; controls that somebody still holds do nothing from then on

    // For the layout loader: false for an attribute or a child that this control does not know.
    virtual bool SetAttribute(const QString& name, const QString& value);
    virtual bool AddElement(Control* child);

    // For what holds other controls. The container keeps the reference; the control knows where it hangs and
    // moves its widget into `place`. Null takes it out at once.
    void SetContainer(Control* container, QWidget* place);
    void LeaveEndingContainer(); // takes it out and releases the container's reference
    Control* Container() const { return m_container; }
    void SetShownByContainer(bool shown); // for pages and folded rows, beside the control's own visible flag
    virtual std::vector<Control*> Children() const { return {}; } // for the search by name, in file order
    Window* OwnerWindow() const;
    void SetOwnerWindow(Window* window) { m_window = window; } // on the outermost control of a window

    // Mouse actions come here first for the innermost control, then for each one around it. A key comes to
    // the control with the focus; true ends its way.
    virtual void OnMouse(MouseAction& action);
    virtual void BeforeMouse(const MouseAction&) {} // to all of them before that, from the outermost in
    virtual bool OnKeyDown(int key, bool ctrl);
    virtual void OnLookChanged() {} // after a change of the theme

    virtual bool HoldsRows() const { return false; }
    virtual bool IsText() const { return false; }
    bool IsRow() const { return m_container && m_container->HoldsRows(); }
    void ShowFocus(); // the keyboard's focus has come or gone, here or within

    // Where a screen reader gets the name from, the best first. The control's own text comes after Label.
    enum class NameFrom { Label, Tip, TextBefore, Hint };
    void SetSpokenName(NameFrom source, const QString& name);
    QString SpokenName() const;

    void Fire(ZQ::UI::GuiEvent event);
    bool HasHandler(ZQ::UI::GuiEvent event) const;

    // Runs a callback of the program: the control, what it lies in and its window outlive it, and nothing
    // that it throws gets out. Once the window is being destroyed, nothing is called any more.
    template <class F>
    void Call(F&& callback) {
        if (m_silent)
            return;
        const CallScope scope(this);
        Guarded("control", std::forward<F>(callback));
    }
    void SilenceAll(); // with everything in it

    // IMiniComBase
    long AddRef() override;
    long Release() override;
    void ReleaseUnused() {
        --m_references;
    } // a maker lets go of a new object, which stays for whoever takes it
    bool QueryInterface(const char*, void**) override { return false; }

    // IUIObject
    void* GetAction(const char* name) override;
    const char* GetName() override;
    void SetLifeCycle(ZQ::UI::IGuiControlLifeCycle* callback) override;
    ZQ::UI::IGuiObjectLife* GetLife() override { return m_life.Get(); }
    void SetUserData(void* data) override { m_userData = data; }
    void* GetUserData() override { return m_userData; }
    void SetEvent(ZQ::UI::GuiEvent event, ZQ::UI::IGuiNotifyEvent* handler) override;
    ZQ::UI::layout_record_t GetLayout() override { return m_layout; }
    void SetLayout(const ZQ::UI::layout_record_t& layout) override;
    void Relayout() override;
    ZQ::Types::ZQRect GetRect() override;
    void SetVisible(ZQ::UI::visibility_type_t visible) override;
    ZQ::UI::visibility_type_t GetVisible() override { return m_visible; }
    void SetEnabled(bool enabled) override;
    bool IsEnabled() override;
    void SetText(const wchar_t* text) override;
    const wchar_t* GetText() override;
    void SetToolTip(const wchar_t* text) override;
    void SetFocus() override;
    bool HasFocus() override;
    void SetSelected(bool selected) override;
    bool IsSelected() override { return m_selected; }
    void SetState(int state) override;
    int GetState() override { return m_state; }
    void SetStyle(const char* name) override;
    const char* GetStyle() override { return m_style.c_str(); }
    ZQ::UI::IUIObject* GetParent() override { return m_container; }
    ZQ::UI::IUIObject* FindChild(const char* name) override;
    ZQ::UI::INativeWindow* GetWindow() override;
    void SetDragSite(ZQ::UI::IDragSiteCallback* source) override;
    void SetDropTarget(ZQ::UI::IDragDropCallback* target) override;
    void StartDrag() override;

    // Whether the panel around it gives it a place.
    bool TakesSpace() const { return m_visible != 0 && m_shownByContainer; }
    Place PlaceAcross() const { return m_place; }
    Place PlaceDown() const { return m_placeDown; } // in a stack, where PlaceAcross is the horizontal one
    bool Shrinks() const { return m_shrinks; }
    static bool ReadMargins(const QString& value, ZQ::UI::layout_record_t& layout);

protected:
    // The shown text; controls whose widget has one override both.
    virtual void ShowText(const QString& text);
    virtual QString ShownText() const { return m_text; }
    virtual bool IsNamedByText() const { return IsText(); }
    virtual QWidget* SpokenWidget() const { return m_widget; }

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Life : CBaseMiniComImplT<Life, ZQ::UI::IGuiObjectLife> {
        bool IsAlive() override { return alive; }
        bool alive = true; // until the control or its widget goes
    };
    class CallScope {
    public:
        explicit CallScope(Control* control);
        ~CallScope();

    private:
        std::vector<CMiniComPointerT<Control>> m_controls; // the caller and what it lies in, such as a row
        Window* m_window;                                  // referenced too
    };

    void DestroyIfUnused();
    void ApplyVisible();
    void Repolish();
    bool ReadPlace(const QString& value);
    void SetHovered(bool hovered);
    void TellReader();
    bool HandleDrag(QEvent* event); // ControlDrag.cpp, with the three operations on drags
    bool HandleDragStart(const QMouseEvent& event);
    bool HandleDrop(QDropEvent& event);

    std::atomic<std::int32_t> m_references{0};
    QPointer<QWidget> m_widget;
    const CMiniComPointerT<Life> m_life = new Life;
    Control* m_container = nullptr;
    Window* m_window = nullptr;
    std::string m_name, m_style;
    QString m_text;
    std::wstring m_returnedText;
    ZQ::UI::layout_record_t m_layout;
    std::array<QString, 4> m_spokenNames;
    Place m_place = Place::Usual, m_placeDown = Place::Usual;
    ZQ::UI::visibility_type_t m_visible = 1;
    bool m_shownByContainer = true, m_selected = false, m_silent = false, m_endDue = false;
    bool m_shrinks = true, m_hovered = false, m_focused = false;
    int m_state = 1;
    void* m_userData = nullptr;
    CMiniComPointerT<ZQ::UI::IGuiControlLifeCycle> m_lifeCycle;
    CMiniComPointerT<ZQ::UI::IDragSiteCallback> m_dragSite;
    CMiniComPointerT<ZQ::UI::IDragDropCallback> m_dropTarget;
    std::optional<QPoint> m_dragStart;
    std::array<CMiniComPointerT<ZQ::UI::IGuiNotifyEvent>, 9> m_handlers;
};

} // namespace Viewkit
