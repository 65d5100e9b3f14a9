#pragma once

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/SimpleControls.h"

namespace Varnu::UI::AddrBook {

// The field of "addrbook/filter_box.xml". Its cross takes the place of its icon while it is in use.
class CFilterBox {
public:
    void Attach(const CBaseControl& around, const std::function<void(const std::wstring&)>& changed) {
        m_field.Attach(around.FindControl("filter_edit"));
        m_clear.Attach(around.FindControl("search_close_btn"), [this] { Clear(); });
        m_icon.Attach(around.FindControl("search_icon_img"));
        m_field.SetOnGotFocusCallback([this] { __ShowInUse(true); });
        m_field.SetOnLoseFocusCallback(
            [this](ZQ::UI::IUIObject*) { __ShowInUse(!m_field.GetText().empty()); });
        m_field.SetOnTextChanged([this, changed] {
            __ShowInUse(!m_field.GetText().empty());
            changed(m_field.GetText());
        });
    }

    void Clear() { m_field.SetText(L""); }
    void SetFocus() { m_field.SetFocus(); }

private:
    void __ShowInUse(bool inUse) {
        m_icon.SetVisible(inUse ? 2 : 1);
        m_clear.SetVisible(inUse ? 1 : 2);
    }

    CEditView m_field;
    CButton m_clear;
    CImageView m_icon;
};

} // namespace Varnu::UI::AddrBook
