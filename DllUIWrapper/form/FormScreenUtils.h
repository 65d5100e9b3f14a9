#pragma once

#include "platform/viewkit/Types.h"

#include <vector>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

class CXmlForm;

// Where forms and controls lie on the screen.
class CFormScreenUtils {
public:
    // Move the form inside its screen, or inside what the desktop's bars leave of it.
    static void LimitInScreen(CXmlForm* form);
    static void LimitInWorkSpace(CXmlForm* form);
    // Moves `rect` inside `bound`; its size stays.
    static bool LimitInRect(const ZQ::Types::ZQRect& bound, ZQ::Types::ZQRect& rect);

    // These go by the main screen.
    static ZQ::Types::ZQRect GetWorkspaceRect();
    static void GetScreenCenter(ZQ::Types::ZQRect& rect);
    static void GetScreenCenterPt(ZQ::Types::ZQPoint& point);

    static ZQ::Types::ZQPoint GetPointerPosition();
    // The control's rectangle in the coordinates that CXmlForm::MoveTo takes.
    static ZQ::Types::ZQRect GetScreenRect(ZQ::UI::IUIObject* control);
};

class CFormCascadeUtils {
public:
    // Spreads the forms around the middle of the main screen.
    static void ArrageForm(const std::vector<CXmlForm*>& forms);
};

} // namespace Varnu::UI
