#pragma once

#include "kernel/MiniCom.h"

// Pop-up menus: an object of the class "popupmenu", or one loaded from a menu file.

namespace ZQ::UI {

struct IUIObject;
struct INativeDrawable;

struct ZORVAN_API IMenuCallback : IMiniComBase {
    virtual void OnItemClick(IUIObject* item, int id) = 0; // id: the command id; item: always null
};

struct ZORVAN_API IMenuEventCallback : IMiniComBase {
    virtual void OnMenuWillOpen() = 0;
    virtual void OnMenuDidClose() = 0;
};

struct ZORVAN_API IMenuItemStateCallback : IMiniComBase {
    virtual int CheckItemEnabled(int id) = 0; // 0 enabled, 1 disabled, 2 as it is
};

// "IPopupMenuAction", as long-lived as its menu. A handle (void*) is valid while its item exists; null as
// parent is the top level. Positions count all items in file order, nested ones too, without separators.
struct ZORVAN_API IPopupMenuAction {
    virtual ~IPopupMenuAction() = default;
    // Both return at once. Menu and callback live on until the click has been reported.
    virtual void Popup(int x, int y) = 0; // on the screen
    virtual void PopupAtClick() = 0;
    virtual void SetCallback(IMenuCallback* callback) = 0;
    virtual void SetEventCallback(IMenuEventCallback* callback) = 0;
    virtual void SetStateCallback(IMenuItemStateCallback* callback) = 0;

    virtual void* AddItem(void* parent, const wchar_t* title, int id, INativeDrawable* icon) = 0;
    virtual void AddSeparator() = 0;
    virtual void RemoveItem(void* parent, void* item) = 0; // wherever it hangs
    virtual void* GetHandleByMenuId(int id) = 0;           // null when there is none
    virtual int GetPosition(void* item) = 0;               // -1 when there is none
    virtual int GetItemCount() = 0;

    virtual const wchar_t* GetTitle(int position) = 0; // valid until the title changes
    virtual void SetTitle(int position, const wchar_t* title) = 0;
    virtual void EnableMenuItem(void* item, bool enable) = 0;
    virtual void SetSelected(void* item, bool selected) = 0; // the check mark
    virtual bool IsSelected(void* item) = 0;
    virtual void SetIconVisible(void* item, bool visible) = 0;
};

} // namespace ZQ::UI
