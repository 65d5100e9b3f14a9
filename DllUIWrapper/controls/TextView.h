#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "platform/viewkit/Controls.h"

namespace Varnu::UI {

class CTextView : public CActionControlT<CTextView, ZQ::UI::ITextViewAction> {
public:
    CTextView() : CActionControlT("ITextViewAction") {}
    void EnabledMultiLine(bool enable) { m_action(&Action::SetSingleLine, !enable); }
    // Fonts and colours of the look, by name; unknown names change nothing.
    void SetFont(const std::string& name);
    void ChangeTextColor(const std::string& name);
    void SetNativeFont(ZQ::UI::INativeFont* font) { m_action(&Action::SetFont, font); }
};

} // namespace Varnu::UI
