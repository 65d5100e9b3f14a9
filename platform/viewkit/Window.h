#pragma once

#include "platform/viewkit/Object.h"

namespace ZQ::UI {

enum class HitTestResult { Client, Caption, Nowhere };

// Told what happens to a window. The toolkit calls Opened, OnDeactivated, OnMinimized, OnClickOnOtherWin,
// KeyDown, Closing, Closed and Destroying; the others keep their place in the order.
struct ZORVAN_API INativeWindowListener : IMiniComBase {
    virtual void OnMoving(Types::ZQRect& rect, bool sizing) = 0;
    virtual void OnSized() = 0;
    virtual void OnEnabled() = 0;
    virtual void OnDisabled() = 0;
    virtual void OnActivated() = 0;
    virtual void OnDeactivated() = 0;
    virtual void Opened() = 0;
    virtual void Closing(bool& cancel) = 0;
    virtual void Closed() = 0;
    virtual void Destroying() = 0;
    virtual void Destroyed() = 0;
    virtual void OnMinimized() = 0;
    virtual void OnClickOnOtherWin(INativeWindow* window) = 0; // a popover, which then closes
    virtual void KeyDown(const Types::NativeWindowKeyInfo& info, bool& handled) = 0;
    virtual void OnGotFocus() = 0;
    virtual void OnLostFocus() = 0;
    virtual void Paint(const Types::ZQRect& rect) = 0;
    virtual void LeftButtonDown(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void LeftButtonUp(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void LeftButtonDoubleClick(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void RightButtonDown(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void RightButtonUp(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void RightButtonDoubleClick(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void MiddleButtonDown(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void MiddleButtonUp(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void MiddleButtonDoubleClick(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void HorizontalWheel(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void VerticalWheel(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void MouseMoving(const Types::NativeWindowMouseInfo& info) = 0;
    virtual void MouseEntered() = 0;
    virtual void MouseLeaved() = 0;
    virtual void KeyUp(const Types::NativeWindowKeyInfo& info) = 0;
    virtual void SysKeyDown(const Types::NativeWindowKeyInfo& info) = 0;
    virtual void SysKeyUp(const Types::NativeWindowKeyInfo& info) = 0;
    virtual void Char(const Types::NativeWindowCharInfo& info) = 0;
    virtual void OnNcHitTest(const Types::NativeWindowMouseInfo& info, HitTestResult& result) = 0;
};

enum ShowState : int {
    ShowMinimized = 0,
    ShowNormal = 1,
    ShowMaximized = 2,
    ShowHidden = 3,
    ShowFullScreen = 4,
};

// A window. It holds itself until it is destroyed: after a close that nobody refused, from the event loop,
// never inside a callback. Its rectangle is the client area on the screen, and control rectangles lie within
// it.
struct ZORVAN_API INativeWindow : IMiniComBase {
    virtual void SetOwner(void* form) = 0;
    virtual void* GetOwner() = 0;
    virtual void AddListener(INativeWindowListener* listener) = 0;
    virtual void RemoveListener(INativeWindowListener* listener) = 0;
    virtual IUIObject* FindControl(const char* name) = 0;

    virtual Types::ZQRect GetRect() = 0;
    virtual void SetRect(const Types::ZQRect& rect) = 0;
    virtual void MoveTo(int x, int y) = 0;
    virtual void SetSizeLimits(const Types::ZQSize& smallest,
                               const Types::ZQSize& largest) = 0; // 0: no limit
    virtual void SetResizable(bool resizable) = 0;

    virtual const char* GetId() = 0;
    virtual void SetTitle(const wchar_t* title) = 0;
    virtual const wchar_t* GetTitle() = 0; // valid until the next call

    virtual void Show() = 0;
    virtual void ShowNoActivate() = 0; // in front, but the keyboard stays where it is
    virtual void Hide() = 0;           // minimizes the main window where no status bar could bring it back
    virtual void SetShowState(int state) = 0;
    virtual int GetShowState() = 0;
    virtual void SetFullScreen(bool fullScreen) = 0;
    virtual void SetOpacity(int opacity) = 0; // 0 to 255
    virtual void SetTopMost(bool topMost) = 0;
    virtual void SetNoTaskBar(bool noTaskBar) = 0;
    virtual void SetEnableActivate(bool enable) = 0;
    virtual bool IsEnableActivate() = 0;
    virtual void SetForeground() = 0; // shows a hidden window too
    virtual bool IsForeground() = 0;

    virtual void SetParent(INativeWindow* parent) = 0; // null detaches it
    virtual INativeWindow* GetParent() = 0;
    virtual void ShowModal(INativeWindow* parent) = 0; // blocks the parent's input and returns at once
    virtual void Close(int reason) = 0;
};

} // namespace ZQ::UI
