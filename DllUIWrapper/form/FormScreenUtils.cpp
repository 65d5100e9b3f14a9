#include "DllUIWrapper/form/FormScreenUtils.h"

#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/PlatformWindowFeature.h"
#include "platform/viewkit/Services.h"

#include <algorithm>
#include <cstdlib>

namespace Varnu::UI {

using ZQ::Services::INativeScreen;
using ZQ::Types::ZQPoint;
using ZQ::Types::ZQRect;

namespace {

// One direction of LimitInRect. What is too large ends with the bound, unless it would begin before both the
// bound and 0.
int Limit(int position, int size, int bound, int boundSize) {
    if (position < bound)
        return bound;
    if (position + size > bound + boundSize)
        return std::max(bound + boundSize - size, std::min(bound, 0));
    return position;
}

void LimitForm(CXmlForm* form, ZQRect (INativeScreen::*area)()) {
    CMiniComPointerT<INativeScreen> screen;
    CDllApplication::GetServices()->GetScreenService()->GetScreen(form->GetNativeWindow(), screen.Receive());
    if (!screen)
        return;
    ZQRect rect = form->GetWindowRect();
    CFormScreenUtils::LimitInRect((screen.Get()->*area)(), rect);
    form->MoveTo(rect.x, rect.y);
}

ZQRect OfMainScreen(ZQRect (INativeScreen::*area)()) {
    CMiniComPointerT<INativeScreen> screen;
    CDllApplication::GetServices()->GetScreenService()->GetMainScreen(screen.Receive());
    return screen ? (screen.Get()->*area)() : ZQRect();
}

} // namespace

void CFormScreenUtils::LimitInScreen(CXmlForm* form) {
    LimitForm(form, &INativeScreen::GetRect);
}

void CFormScreenUtils::LimitInWorkSpace(CXmlForm* form) {
    LimitForm(form, &INativeScreen::GetWorkArea);
}

bool CFormScreenUtils::LimitInRect(const ZQRect& bound, ZQRect& rect) {
    rect.x = Limit(rect.x, rect.width, bound.x, bound.width);
    rect.y = Limit(rect.y, rect.height, bound.y, bound.height);
    return true;
}

ZQRect CFormScreenUtils::GetWorkspaceRect() {
    return OfMainScreen(&INativeScreen::GetWorkArea);
}

void CFormScreenUtils::GetScreenCenter(ZQRect& rect) {
    ZQPoint center;
    GetScreenCenterPt(center);
    rect.x = center.x - rect.width / 2;
    rect.y = center.y - rect.height / 2;
}

void CFormScreenUtils::GetScreenCenterPt(ZQPoint& point) {
    const ZQRect rect = OfMainScreen(&INativeScreen::GetRect);
    point = {rect.x + rect.width / 2, rect.y + rect.height / 2};
}

ZQPoint CFormScreenUtils::GetPointerPosition() {
    CMiniComPointerT<ZQ::UI::IPlatformWindowFeature> feature;
    CDllApplication::GetApplication()->QueryInterface("IPlatformWindowFeature", feature.ReceiveVoid());
    return feature ? feature->GetPointerPosition() : ZQPoint();
}

ZQRect CFormScreenUtils::GetScreenRect(ZQ::UI::IUIObject* control) {
    ZQRect rect = control->GetRect();
    if (ZQ::UI::INativeWindow* window = control->GetWindow()) {
        const ZQRect origin = window->GetRect();
        rect.x += origin.x;
        rect.y += origin.y;
    }
    return rect;
}

void CFormCascadeUtils::ArrageForm(const std::vector<CXmlForm*>& forms) {
    constexpr int step = 32;
    ZQPoint center;
    CFormScreenUtils::GetScreenCenterPt(center);
    const int middle = static_cast<int>(forms.size()) / 2;
    for (int i = 0; i < static_cast<int>(forms.size()); ++i) {
        const int shift = step * std::abs(i - middle);
        forms[i]->MoveTo(center.x - shift, center.y - shift);
    }
}

} // namespace Varnu::UI
