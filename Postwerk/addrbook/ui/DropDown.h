#pragma once

#include "DllUIWrapper/form/FormScreenUtils.h"
#include "DllUIWrapper/form/XmlForm.h"

namespace Varnu::UI::AddrBook {

// Shows a pop-up that is built at the foot of a control. The layout's shift takes it clear of that.
inline void DropDown(CXmlForm& form, const ZQ::Types::ZQRect& control) {
    constexpr int kOverlap = 20;
    form.MoveTo(control.x, control.y + control.height - kOverlap);
    CFormScreenUtils::LimitInWorkSpace(&form);
    form.Show();
}

} // namespace Varnu::UI::AddrBook
