#pragma once

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/SimpleControls.h"

namespace Varnu::UI {

// One item of a radio group. As a tab it has the children "close" and "badge".
class CRadioBoxView : public CActionControlT<CRadioBoxView, ZQ::UI::ICheckableAction> {
public:
    CRadioBoxView() : CActionControlT("ICheckableAction") {}

    void SetIconDrawable(ZQ::UI::INativeDrawable* icon) { m_action(&Action::SetIcon, icon); }
    void SetTitle(const std::wstring& title) { SetText(title); }
    bool IsChecked() const { return m_action(&Action::IsChecked); }
    void SetChecked(bool checked) { m_action(&Action::SetChecked, checked); }

    // Keeps clicks on the close button from the item.
    void SetupEvent();
    void ShowCloseButton(bool show) { m_close.SetVisible(show); }
    void ShowBadge(bool show);

private:
    CButton m_close;
    CImageView m_badge;
};

} // namespace Varnu::UI
