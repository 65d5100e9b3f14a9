#include "Postwerk/desktop/menu/WindowMenu.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Window.h"

namespace Varnu::UI {
namespace {

constexpr int kWindowList = 1005;
constexpr int kFirstWindow = 10000;

class CMenuCallback : public CBaseMiniComImplT<CMenuCallback, ZQ::UI::IMenuCallback> {
public:
    explicit CMenuCallback(const CWindowMenu& menu) : m_menu(menu) {}
    void OnItemClick(ZQ::UI::IUIObject*, int id) override { m_menu.Choose(id); }

private:
    const CWindowMenu& m_menu;
};

class CMenuEventCallback : public CBaseMiniComImplT<CMenuEventCallback, ZQ::UI::IMenuEventCallback> {
public:
    explicit CMenuEventCallback(CWindowMenu& menu) : m_menu(menu) {}
    void OnMenuWillOpen() override { m_menu.ListWindows(); }
    void OnMenuDidClose() override {}

private:
    CWindowMenu& m_menu;
};

} // namespace

ZQ::UI::IPopupMenuAction* CWindowMenu::Load(const std::string& file, action_map_t actions) {
    m_actions = std::move(actions);
    m_menu.LoadMenu(file);
    if (!GetRaw())
        return nullptr;
    auto* const menu = static_cast<ZQ::UI::IPopupMenuAction*>(GetRaw()->GetAction("IPopupMenuAction"));
    menu->SetCallback(new CMenuCallback(*this));
    menu->SetEventCallback(new CMenuEventCallback(*this));
    return menu;
}

void CWindowMenu::ListWindows() {
    for (std::size_t i = 0; i < m_windows.size(); ++i)
        m_menu.RemoveMenuItem(kFirstWindow + int(i));
    m_windows.clear();
    void* const parent = m_menu.GetHandleByMenuId(kWindowList);
    for (const auto& window : CDllApplication::GetWindows()) {
        const std::wstring title = window->GetTitle();
        if (title.empty())
            continue;
        m_menu.AddItem(parent, title, kFirstWindow + int(m_windows.size()));
        m_windows.push_back(window.Get());
    }
}

void CWindowMenu::Choose(int id) const {
    if (const auto action = m_actions.find(id); action != m_actions.end())
        return action->second();
    const std::size_t index = id - kFirstWindow;
    if (id < kFirstWindow || index >= m_windows.size())
        return;
    for (const auto& window : CDllApplication::GetWindows())
        if (window.Get() == m_windows[index])
            return window->SetForeground();
}

} // namespace Varnu::UI
