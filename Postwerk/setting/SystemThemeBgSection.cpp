/*
 * Supplies the grid with theme tiles, each with a name, a preview and a mark on the theme in
 * sight. GetView takes a reused or new cell and binds it to an id; a click on the tile or its
 * preview passes that id to the callback.
 */
#include "Postwerk/setting/SystemThemeBgSection.h"

#include "DllUIWrapper/controls/Controls.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "Postwerk/theme/ThemeManager.h"
#include "platform/viewkit/Theme.h"

namespace Varnu::UI {
namespace {

// The built-in look follows the desktop, and looks like one of these two.
std::string GetThemeInSight() {
    const std::string chosen = G::ThemeManager()->GetCurrent();
    if (!chosen.empty())
        return chosen;
    return CDllApplication::GetServices()->GetThemeService()->IsDark() ? "Night" : "Daylight";
}

using ClickCallback = ISettingThemeBgPanelAction::ClickCallback;

class CSystemThemeBgCellView : public CLayoutCellT<CSystemThemeBgCellView> {
public:
    static constexpr char kLayout[] = "setting/system_setting_themebg_cell.xml";

    void OnAttach() {
        m_name.Attach(FindControl("theme_name"));
        m_preview.Attach(FindControl("theme_custom_preview"), [this] { __OnClicked(); });
        SetOnClick([this] { __OnClicked(); });
    }

    void BindData(const std::string& id, const ClickCallback& onClick) {
        m_onClick = onClick;
        // Set before the early return below: after a change of theme the ids are the same but the
        // mark has moved. Only a cell that gets another id loads its text and preview anew.
        m_preview.GetControl()->SetSelected(id == GetThemeInSight());
        if (std::exchange(m_id, id) == id)
            return;
        m_name.SetText(LangUtils::GetMText(id));
        m_preview.SetImage(CImageProcessor::Image(G::ThemeManager()->GetPreviewImg(id)).Get());
    }

private:
    // Works on a copy of the id, because the callback can change the theme, and the cells may be
    // bound anew while it runs.
    void __OnClicked() { CallCopy(m_onClick, std::string(m_id)); }

    CImageView m_preview;
    CTextView m_name;
    std::string m_id;
    ClickCallback m_onClick;
};

} // namespace

ZQ::UI::IUIObject* CSystemThemeBgSection::GetView(int index, ZQ::UI::IUIObject* reused) {
    auto* const cell = CSystemThemeBgCellView::HandleView(reused);
    cell->BindData(ids.at(index), onClick);
    return cell->GetControl();
}

} // namespace Varnu::UI
