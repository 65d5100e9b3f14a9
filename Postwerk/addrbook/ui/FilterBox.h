#pragma once

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/table/TableViewWrapper.h"

namespace Varnu::UI::AddrBook {

// The field of "addrbook/filter_box.xml". Its cross takes the place of its icon while it is in use. Down and
// Return lead into the table of what was found.
class CFilterBox {
public:
    void Attach(const CBaseControl& around, ZQ::UI::IUIObject* found,
                const std::function<void(const std::wstring&)>& changed) {
        m_found.Attach(found);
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
        m_field.SetOnKeyDownCallback([this](int key, bool* handled) {
            *handled =
                key == ZQ::Types::KeyDown || (key == ZQ::Types::KeyReturn && !m_field.GetText().empty());
            if (*handled)
                m_found.GoInto();
        });
    }

    void Clear() { m_field.SetText(L""); }
    void SetFocus() { m_field.SetFocus(); }
    // Takes a letter or digit that was typed into the table: the beginning of the next name.
    bool TakeKey(const ZQ::Types::NativeWindowKeyInfo& info) {
        const auto key = static_cast<wchar_t>(info.key);
        const bool isWord = (key >= L'0' && key <= L'9') || (key >= L'A' && key <= L'Z');
        if (info.ctrl || !isWord || !m_found.GetControl()->HasFocus())
            return false;
        m_field.SetText(std::wstring(1, key <= L'9' ? key : key - L'A' + L'a'));
        m_field.SetFocus();
        return true;
    }

private:
    void __ShowInUse(bool inUse) {
        m_icon.SetVisible(inUse ? 2 : 1);
        m_clear.SetVisible(inUse ? 1 : 2);
    }

    CEditView m_field;
    CButton m_clear;
    CImageView m_icon;
    CTableViewWrapper m_found;
};

} // namespace Varnu::UI::AddrBook
