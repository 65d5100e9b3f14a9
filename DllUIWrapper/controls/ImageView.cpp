#include "DllUIWrapper/controls/ImageView.h"

#include "DllUIWrapper/form/XmlUIHelper.h"
#include "platform/viewkit/Images.h"

namespace Varnu::UI {

void CImageView::SetResourceDrawable(const std::string& name) {
    CMiniComPointerT<ZQ::UI::INativeDrawable> drawable;
    if (ResHelper::LoadResourceDrawable(name, drawable.Receive()))
        m_action(&Action::SetDrawable, drawable.Get());
}

} // namespace Varnu::UI
