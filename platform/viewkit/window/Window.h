#pragma once

#include "platform/viewkit/Window.h"
#include "platform/viewkit/control/Control.h"

#include <QElapsedTimer>
#include <QPointer>

#include <vector>

namespace Viewkit {

// A top-level window around the control tree of its layout.
class Window : public QObject, public ZQ::UI::INativeWindow {
public:
    // `root` is the outermost control; its widget becomes the window.
    explicit Window(Control* root);

    QWidget* Widget() const { return m_root ? m_root->Widget() : nullptr; }
    // The one that this widget or its parents belong to, or null.
    ZORVAN_API static Window* Of(const QWidget* widget);
    // Whether this is the other window, or stands in its chain of parents.
    bool IsAbove(const Window* other) const;

    // Whether the widget lies in this window, or in a dialog or window that was opened from it.
    bool Belongs(const QWidget* place) const;

    void SetLayoutAttributes(const std::string& id, bool frame, QPoint shift);
    void StartWith(QSize size); // in the middle, before anyone placed it
    QPoint Shift() const { return m_shift; }
    bool IsOpen() const { return m_root && !m_closed; }
    bool HasTaskBarEntry() const { return !m_noTaskBar; }
    void SetPopover(bool popover) { m_popover = popover; }
    bool IsPopover() const { return m_popover; }

    // Tells the listeners; they and the window outlive the call.
    template <class F>
    void Tell(F&& what) {
        const CMiniComPointerT<Window> held(this);
        const auto listeners = m_listeners;
        ++m_calls;
        for (const auto& listener : listeners)
            Guarded("window listener", [&] { what(listener.Get()); });
        LeaveCall();
    }
    void EnterCall() { ++m_calls; }
    void LeaveCall();

    void Destroy(); // at once; from the event loop only

    long AddRef() override { return ++m_references; }
    long Release() override;
    bool QueryInterface(const char* name, void** out) override;

    void SetOwner(void* form) override { m_owner = form; }
    void* GetOwner() override { return m_owner; }
    void AddListener(ZQ::UI::INativeWindowListener* listener) override;
    void RemoveListener(ZQ::UI::INativeWindowListener* listener) override;
    ZQ::UI::IUIObject* FindControl(const char* name) override;
    ZQ::Types::ZQRect GetRect() override;
    void SetRect(const ZQ::Types::ZQRect& rect) override;
    void MoveTo(int x, int y) override;
    void SetSizeLimits(const ZQ::Types::ZQSize& smallest, const ZQ::Types::ZQSize& largest) override;
    void SetResizable(bool resizable) override;
    const char* GetId() override { return m_id.c_str(); }
    void SetTitle(const wchar_t* title) override;
    const wchar_t* GetTitle() override { return m_title.c_str(); }
    void Show() override;
    void ShowNoActivate() override;
    void Hide() override;
    void SetShowState(int state) override;
    int GetShowState() override;
    void SetFullScreen(bool fullScreen) override;
    void SetOpacity(int opacity) override;
    void SetTopMost(bool topMost) override;
    void SetNoTaskBar(bool noTaskBar) override;
    void SetEnableActivate(bool enable) override;
    bool IsEnableActivate() override { return m_enableActivate; }
    void SetForeground() override;
    bool IsForeground() override;
    void SetParent(ZQ::UI::INativeWindow* parent) override;
    ZQ::UI::INativeWindow* GetParent() override { return m_parent; }
    void ShowModal(ZQ::UI::INativeWindow* parent) override;
    void Close(int reason) override;

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void Appear();
    void FocusFirstField();
    void PlaceInMiddle();
    void StepAside();
    void FitScreen();
    void ApplyFlags();
    void Vanish(int reason);
    void ScheduleDestroy();
    bool IsBusy() const; // a callback of this window or of one that goes with it is running

    std::atomic<std::int32_t> m_references{0};
    CMiniComPointerT<Control> m_root; // null once the window is destroyed
    Window* m_parent = nullptr;
    std::vector<CMiniComPointerT<ZQ::UI::INativeWindowListener>> m_listeners;
    void* m_owner = nullptr;
    std::string m_id;
    std::wstring m_title;
    QPoint m_shift;                       // from the asked place to the real one
    Qt::WindowFlags m_flags = Qt::Window; // as they were asked for; Qt adds to them
    QPointer<QWidget> m_hiddenFocus;      // where it was when the window was hidden
    QElapsedTimer m_leftFront;
    int m_calls = 0; // callbacks of the program that run now
    bool m_frame = true, m_topMost = false, m_noTaskBar = false, m_enableActivate = true, m_resizable = true;
    bool m_popover = false, m_placed = false, m_opened = false, m_closing = false, m_closed = false,
         m_destroyDue = false;
};

} // namespace Viewkit
