#pragma once

#include "kernel/MiniCom.h"
#include "platform/viewkit/Types.h"

// What every visible thing has in common. UI thread only.
namespace ZQ::UI {

struct IUIObject;
struct INativeWindow;
struct IDragSiteCallback;
struct IDragDropCallback;

// An object that offers action interfaces by name, for example "IPopupMenuAction".
struct ZORVAN_API IQueryObject : IMiniComBase {
    // Null when the object has no such interface. The result lives as long as the object and carries no
    // reference.
    virtual void* GetAction(const char* name) = 0;
};

struct ZORVAN_API IGuiNotifyEvent : IMiniComBase {
    virtual void Fire(IUIObject* sender, IMiniComBase* argument) = 0;
};

struct ZORVAN_API IGuiControlLifeCycle : IMiniComBase {
    virtual void OnDestroy(IUIObject* object) = 0; // once, before the children go
};

// Tells whether an object is still there; it can be asked as long as somebody holds it.
struct ZORVAN_API IGuiObjectLife : IMiniComBase {
    virtual bool IsAlive() = 0;
};

enum class GuiEvent {
    Click,
    RightClick,
    DoubleClick,
    SizeChanged,
    VisibleChanged,
    GotFocus,
    LostFocus,
    MouseEntered,
    MouseLeft,
};

// 1 shown, 0 hidden without space, 2 hidden with its space kept. This is the control's own flag, whatever the
// window or page around it does.
using visibility_type_t = int;

// What the control asks of the panel around it. Width and height 0: as large as the content needs.
struct layout_record_t {
    int width = 0, height = 0;
    int weight = 0; // share of the free space
    int left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const layout_record_t&) const = default;
};

// A control, or a view with controls in it. Its container holds one reference, and whoever else keeps it
// holds another. A new one has none; it goes, from the event loop, when the last one is released.
struct ZORVAN_API IUIObject : IQueryObject {
    virtual const char* GetName() = 0;
    virtual void SetLifeCycle(IGuiControlLifeCycle* callback) = 0;
    virtual IGuiObjectLife* GetLife() = 0; // for whoever keeps a pointer without a reference
    virtual void SetUserData(void* data) = 0;
    virtual void* GetUserData() = 0;

    // One handler for each event. A new one replaces it, null removes it.
    virtual void SetEvent(GuiEvent event, IGuiNotifyEvent* handler) = 0;

    virtual layout_record_t GetLayout() = 0;
    virtual void SetLayout(const layout_record_t& layout) = 0;
    virtual void Relayout() = 0;
    virtual Types::ZQRect GetRect() = 0; // within the window

    virtual void SetVisible(visibility_type_t visible) = 0;
    virtual visibility_type_t GetVisible() = 0;
    virtual void SetEnabled(bool enabled) = 0;
    virtual bool IsEnabled() = 0;

    // Texts show as they are, without markup. A returned text is valid until the next call for one.
    virtual void SetText(const wchar_t* text) = 0;
    virtual const wchar_t* GetText() = 0;
    virtual void SetToolTip(const wchar_t* text) = 0;

    virtual void SetFocus() = 0;
    virtual bool HasFocus() = 0;

    // What the look can tell apart: a flag, a number, and the name of the style.
    virtual void SetSelected(bool selected) = 0;
    virtual bool IsSelected() = 0;
    virtual void SetState(int state) = 0;
    virtual int GetState() = 0;
    virtual void SetStyle(const char* name) = 0;
    virtual const char* GetStyle() = 0;

    virtual IUIObject* GetParent() = 0;
    // The first control of that name inside this one, in the order of the layout; cells of lists are left
    // out.
    virtual IUIObject* FindChild(const char* name) = 0;
    virtual INativeWindow* GetWindow() = 0;

    virtual void SetDragSite(IDragSiteCallback* source) = 0;
    virtual void SetDropTarget(IDragDropCallback* target) = 0;
    virtual void StartDrag() = 0;
};

} // namespace ZQ::UI
