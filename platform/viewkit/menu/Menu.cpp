/*
 * Keeps a menu as a tree of plain items and finds them by handle, id or position. A handle is the
 * address of an item, which stays the same while others come and go, because each item is held by
 * its own pointer. Positions count the whole tree in the order of Walk, submenus included.
 * Whatever shows the menu calls WillOpen before it reads the items, and DidClose and Choose
 * afterwards.
 */
#include "platform/viewkit/menu/Menu.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Later.h"
#include "platform/viewkit/app/Registry.h"

#include <cstring>

namespace Viewkit {
namespace {

using namespace ZQ::UI;

const ProvidesClass s_class("popupmenu", []() -> IQueryObject* { return new Menu; });

// Goes through the items in file order, lines left out, until `visit` returns true; gives that item.
template <class Visit>
MenuItem* Walk(MenuItem& parent, const Visit& visit) {
    for (const auto& item : parent.items) {
        if (item->line)
            continue;
        if (visit(*item))
            return item.get();
        if (MenuItem* found = Walk(*item, visit))
            return found;
    }
    return nullptr;
}

bool Remove(MenuItem& parent, const void* handle) {
    // An item goes with everything below it. Deeper levels are searched only when the handle is
    // not among the direct children.
    return std::erase_if(parent.items, [&](const auto& item) { return item.get() == handle; }) > 0 ||
           std::ranges::any_of(parent.items, [&](const auto& item) { return Remove(*item, handle); });
}

} // namespace

void* Menu::GetAction(const char* name) {
    // The cast moves the pointer to the IPopupMenuAction part; once it is a void* nothing can
    // correct it.
    return std::strcmp(name, "IPopupMenuAction") == 0 ? static_cast<IPopupMenuAction*>(this) : nullptr;
}

void* Menu::AddItem(void* parent, const wchar_t* title, int id, INativeDrawable* icon) {
    // Find() only compares addresses, so an unknown parent gives null and nothing is added.
    MenuItem* above = parent ? Find(parent) : &m_root;
    if (!above)
        return nullptr;
    auto& item = above->items.emplace_back(std::make_unique<MenuItem>());
    item->id = id;
    item->title = title ? title : L"";
    item->icon = icon;
    return item.get();
}

void Menu::AddSeparator() {
    m_root.items.emplace_back(std::make_unique<MenuItem>())->line = true;
}

void Menu::RemoveItem(void*, void* item) {
    Remove(m_root, item);
}

void* Menu::GetHandleByMenuId(int id) {
    return Walk(m_root, [&](const MenuItem& item) { return item.id == id; });
}

int Menu::GetPosition(void* handle) {
    // With A holding B and C, then a line, then D, the positions are 0, 1, 2 and 3.
    int position = -1;
    return Walk(m_root, [&](const MenuItem& item) { return ++position, &item == handle; }) ? position : -1;
}

int Menu::GetItemCount() {
    int count = 0;
    Walk(m_root, [&](const MenuItem&) { return ++count, false; });
    return count;
}

const wchar_t* Menu::GetTitle(int position) {
    const MenuItem* item = At(position);
    return item ? item->title.c_str() : L"";
}

void Menu::SetTitle(int position, const wchar_t* title) {
    if (MenuItem* item = At(position))
        item->title = std::wstring(title ? title : L""); // a copy first: it may be the item's own text
}

void Menu::EnableMenuItem(void* handle, bool enable) {
    if (MenuItem* item = Find(handle))
        item->enabled = enable;
}

void Menu::SetSelected(void* handle, bool selected) {
    if (MenuItem* item = Find(handle))
        item->checked = selected;
}

bool Menu::IsSelected(void* handle) {
    const MenuItem* item = Find(handle);
    return item && item->checked;
}

void Menu::SetIconVisible(void* handle, bool visible) {
    if (MenuItem* item = Find(handle))
        item->iconVisible = visible;
}

MenuItem* Menu::At(int position) {
    // Counts down: in the same menu, 2 passes A and B and stops at C.
    return position < 0 ? nullptr : Walk(m_root, [&](const MenuItem&) { return position-- == 0; });
}

MenuItem* Menu::Find(void* handle) {
    return Walk(m_root, [&](const MenuItem& item) { return &item == handle; });
}

void Menu::WillOpen() {
    // The local copy keeps the callback alive if it sets another one meanwhile. The states come
    // after it, for it may add items.
    if (const auto callback = m_eventCallback)
        Guarded("menu", [&] { callback->OnMenuWillOpen(); });
    UpdateStates();
}

void Menu::DidClose() {
    if (const auto callback = m_eventCallback)
        Later([callback] { callback->OnMenuDidClose(); });
}

void Menu::UpdateStates() {
    const auto callback = m_stateCallback;
    if (!callback)
        return;
    // The ids are gathered first because the callback may change the menu, which would break a
    // walk under way. Each item is then sought anew.
    std::vector<int> ids;
    Walk(m_root, [&](const MenuItem& item) {
        if (item.id != MenuItem::kNoId)
            ids.push_back(item.id);
        return false;
    });
    for (const int id : ids) {
        // 0 enables, 2 leaves the item as it is, and other values disable it. Starting at 2 means
        // that a call without a result changes nothing.
        int state = 2;
        Guarded("menu", [&] { state = callback->CheckItemEnabled(id); });
        if (state != 2)
            EnableMenuItem(GetHandleByMenuId(id), state == 0);
    }
}

void Menu::Choose(const MenuItem* item, const Picked& picked) {
    // Sought by address, so an item removed while the menu was open is dropped before it is read.
    // Id and position are copied for the event loop, since the item may be gone by then.
    const int position = GetPosition(const_cast<MenuItem*>(item));
    if (position < 0)
        return;
    Later([menu = CMiniComPointerT<Menu>(this), id = item->id, position, picked] {
        if (picked)
            picked(position);
        if (const auto callback = menu->m_callback)
            callback->OnItemClick(nullptr, id);
    });
}

} // namespace Viewkit
