#pragma once

#include "platform/viewkit/Images.h"
#include "platform/viewkit/Menu.h"
#include "platform/viewkit/Object.h"

#include <QPoint>
#include <QRect>
#include <QString>

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace Viewkit {

struct MenuItem {
    static constexpr int kNoId = -1; // of an item that only holds others

    int id = 0;
    std::wstring title;
    QString key; // shortcut in the main menu
    CMiniComPointerT<ZQ::UI::INativeDrawable> icon;
    bool line = false, enabled = true, checked = false, iconVisible = true;
    std::vector<std::unique_ptr<MenuItem>> items;
};

// A menu object. It holds plain data, so it outlives Qt; what the person sees is made anew at each opening.
class Menu : public CBaseMiniComImplT<Menu, ZQ::UI::IQueryObject>, public ZQ::UI::IPopupMenuAction {
public:
    Menu() = default;
    explicit Menu(MenuItem root) : m_root(std::move(root)) {}

    void* GetAction(const char* name) override;

    void Popup(int x, int y) override;
    void PopupAtClick() override;
    void SetCallback(ZQ::UI::IMenuCallback* callback) override { m_callback = callback; }
    void SetEventCallback(ZQ::UI::IMenuEventCallback* callback) override { m_eventCallback = callback; }
    void SetStateCallback(ZQ::UI::IMenuItemStateCallback* callback) override { m_stateCallback = callback; }

    void* AddItem(void* parent, const wchar_t* title, int id, ZQ::UI::INativeDrawable* icon) override;
    void AddSeparator() override;
    void RemoveItem(void* parent, void* item) override;
    void* GetHandleByMenuId(int id) override;
    int GetPosition(void* item) override;
    int GetItemCount() override;

    const wchar_t* GetTitle(int position) override;
    void SetTitle(int position, const wchar_t* title) override;
    void EnableMenuItem(void* item, bool enable) override;
    void SetSelected(void* item, bool selected) override;
    bool IsSelected(void* item) override;
    void SetIconVisible(void* item, bool visible) override;

    using Picked = std::function<void(int position)>;
    struct Opening {
        QPoint place = {};  // of the corner, on the screen
        QRect control = {}; // beside which it opens instead, as its list
        int current = -1;   // position of the item to begin at
        Picked picked = {}; // hears of a choice before the callback
    };
    void Open(const Opening& opening);

    // For whatever shows the menu. The program may change items in WillOpen; DidClose and Choose reach it
    // from the event loop, in the order of the calls.
    void WillOpen();
    void DidClose();
    void UpdateStates();
    void Choose(const MenuItem* item, const Picked& picked = {});
    const MenuItem& Root() const { return m_root; }

private:
    MenuItem* At(int position);
    MenuItem* Find(void* handle); // null unless it is an item of this menu

    MenuItem m_root;
    CMiniComPointerT<ZQ::UI::IMenuCallback> m_callback;
    CMiniComPointerT<ZQ::UI::IMenuEventCallback> m_eventCallback;
    CMiniComPointerT<ZQ::UI::IMenuItemStateCallback> m_stateCallback;
};

} // namespace Viewkit
