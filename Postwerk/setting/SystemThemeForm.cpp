/*
 * Runs the window in which a theme is chosen from a grid. A click changes the theme at once
 * through the theme manager, and the mark in the grid follows when onThemeChanged comes back. A
 * button leads to the shop if a plug-in brings one. One window is open at a time, found again
 * through a weak pointer.
 */
#include "Postwerk/setting/SystemThemeForm.h"

#include "DllUIWrapper/controls/Controls.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/SingletonSupport.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/setting/SystemThemeBgPanel.h"
#include "Postwerk/theme/ThemeManager.h"
#include "kernel/Extcore.h"

#include <boost/make_shared.hpp>

#include <algorithm>

namespace Varnu::UI {
namespace {

// The shop is created once, with the singleton, and shared by later windows. It is null when no
// component has that id, and both users check for that.
struct CPluginShopWrapper : CSingletonSupportT<CPluginShopWrapper> {
    const CMiniComPointerT<IPluginShop> shop = ExtcoreNS::CreateComponent<IPluginShop>(kPluginShopId);
};

class CSystemThemeForm : public CXmlFormT<CSystemThemeForm> {
public:
    CSystemThemeForm() : CXmlFormT("setting/system_theme_form.xml") {}

    void BuildUI() override {
        CXmlFormT::BuildUI();
        m_caption.Attach(FindControl("caption_tex"));
        SetWindowsText(m_caption.GetText(), true);
        std::vector<std::string> ids;
        G::ThemeManager()->GetThemeList(ids);
        std::ranges::sort(ids);
        // Set before Attach, which fills the grid, because each cell copies the callback when it
        // is bound.
        m_panel->SetOnThemeBgCellClicked([](const std::string& id) { G::ThemeManager()->ChangeTheme(id); });
        m_panel->Attach(FindControl("theme_panel"), ids);
        m_themeChanged =
            G::GlobalNotificationManager()->onThemeChanged.Add([this] { m_panel->NotifySelectChanged(); });
        m_restore.Attach(FindControl("btn_restore_default"), [] { G::ThemeManager()->ResetDefault(); });
        m_more.Attach(FindControl("btn_more"), __GetMore);
        m_more.SetVisible(bool(CPluginShopWrapper::GetInstance()->shop));
    }

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = _CloseOnEscape(info);
    }

private:
    static void __GetMore() {
        if (const auto& shop = CPluginShopWrapper::GetInstance()->shop)
            shop->Show();
    }

    const boost::shared_ptr<ISettingThemeBgPanelAction> m_panel = ISettingThemeBgPanelAction::CreateNew();
    CTextView m_caption;
    CButton m_restore, m_more;
    CTypedNotifyWrapper m_themeChanged;
};

} // namespace

void ISystemThemeFormAction::ShowThemeSetting() {
    static boost::weak_ptr<CSystemThemeForm> g_form;
    if (const auto open = g_form.lock())
        return open->BringWindowToTop();
    // Must come before BuildUI, which reads the list of themes for the grid.
    G::ThemeManager()->InstallShippedThemes();
    const auto form = boost::make_shared<CSystemThemeForm>();
    form->BuildUI();
    form->Show();
    g_form = form;
}

} // namespace Varnu::UI
