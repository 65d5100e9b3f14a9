#include "DllUIWrapper/controls/TextView.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Images.h"

namespace Varnu::UI {

void CTextView::SetFont(const std::string& name) {
    CMiniComPointerT<ZQ::UI::INativeFont> font;
    if (CDllApplication::GetServices()->GetResourceService()->LoadFont(name.c_str(), font.Receive()))
        SetNativeFont(font.Get());
}

void CTextView::ChangeTextColor(const std::string& name) {
    CMiniComPointerT<ZQ::UI::INativeColor> color;
    if (CDllApplication::GetServices()->GetResourceService()->LoadColor(name.c_str(), color.Receive()))
        m_action(&Action::SetTextColor, color.Get());
}

} // namespace Varnu::UI
