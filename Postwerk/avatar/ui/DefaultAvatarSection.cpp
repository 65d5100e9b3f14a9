/*
 * Fills the grid's tiles with the built-in pictures and passes a click on with the picture of its
 * tile.
 */
#include "Postwerk/avatar/ui/DefaultAvatarSection.h"

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"

namespace Varnu::UI {
namespace {

class CDefaultAvatarCellView : public CLayoutCellT<CDefaultAvatarCellView> {
public:
    static constexpr char kLayout[] = "setting/user_setting_avatar_cell.xml";

    void OnAttach() { m_image.Attach(FindControl("theme_custom_preview")); }
    void BindData(const CImageProcessor::Image& picture,
                  const CDefaultAvatarSection::ClickCallback& onClick) {
        m_image.SetImage(picture.Get());
        // The handler holds its own copies of picture and callback. It is set at each binding, so
        // a tile that is used again answers for the picture it shows now.
        m_image.SetOnClick([=] { onClick(picture); });
    }

private:
    CImageView m_image;
};

} // namespace

ZQ::UI::IUIObject* CDefaultAvatarSection::GetView(int index, ZQ::UI::IUIObject* reused) {
    auto* const cell = CDefaultAvatarCellView::HandleView(reused);
    cell->BindData(pictures.at(index), onClick);
    return cell->GetControl();
}

} // namespace Varnu::UI
