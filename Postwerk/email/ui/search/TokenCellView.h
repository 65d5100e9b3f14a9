#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/ControlCell.h"

namespace Varnu::UI {

// One token of the search field.
class CTokenCellView : public CBaseControlSelfFreeCellT<CTokenCellView> {
public:
    static bool IsTokenType(int type);

    void DoInit();
    void OnAttach();
    // `onDelete` runs when the person wants the token gone, and may destroy it.
    void SetInfo(const std::wstring& text, int type, const Callback& onDelete);

    const std::wstring& GetTokenText() const { return m_text; }
    const char* GetQueryKey() const;

private:
    CTextView m_title;
    CButton m_delete;
    std::wstring m_text;
    int m_type = 0;
    Callback m_onDelete;
};

} // namespace Varnu::UI
