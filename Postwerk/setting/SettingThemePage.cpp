/*
 * Shows a preview of the current theme beside a button that goes back to the default and one that
 * opens the window with all themes. The constructor only attaches the panel; Init finds the
 * controls and must run before the page is of use. The buttons don't touch the preview, which
 * follows onThemeChanged.
 */
#include "Postwerk/setting/SettingThemePage.h"

#include "DllUIWrapper/controls/Controls.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/setting/SystemThemeForm.h"
#include "Postwerk/theme/ThemeManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

class CSettingThemePage : public ISettingThemePageAction {
public:
    explicit CSettingThemePage(ZQ::UI::IUIObject* view) { m_panel.Attach(view); }

    void Init() override {
        m_restore.Attach(m_panel.FindControl("btn_restore_default"),
                         [] { G::ThemeManager()->ResetDefault(); });
        m_more.Attach(m_panel.FindControl("btn_more"), ISystemThemeFormAction::ShowThemeSetting);
        m_preview.Attach(m_panel.FindControl("current_theme_preview"));
        // Called once by hand, because the notification tells only of later changes.
        __OnThemeChanged();
        m_themeChanged = G::GlobalNotificationManager()->onThemeChanged.Add([this] { __OnThemeChanged(); });
    }

private:
    void __OnThemeChanged() {
        const std::string current = G::ThemeManager()->GetCurrent();
        // An empty name stands for the built-in look, which has a fixed picture. A theme without a
        // preview leaves the former picture in place.
        if (current.empty())
            m_preview.SetResourceDrawable("root_8");
        else if (const CImageProcessor::Image preview = G::ThemeManager()->GetPreviewImg(current))
            m_preview.SetImage(preview.Get());
    }

    CControlPanel m_panel;
    CButton m_restore, m_more;
    CImageView m_preview;
    CTypedNotifyWrapper m_themeChanged;
};

} // namespace

boost::shared_ptr<ISettingThemePageAction> ISettingThemePageAction::CreateNew(ZQ::UI::IUIObject* view) {
    return boost::make_shared<CSettingThemePage>(view);
}

} // namespace Varnu::UI
