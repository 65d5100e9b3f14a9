#include "Postwerk/desktop/trayicon/TrayIconWrapper.h"

#include "DllUIWrapper/controls/ControlEvents.h"
#include "DllUIWrapper/form/XmlUIHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Images.h"

namespace Varnu::UI {

using ZQ::Services::INativeImage;
using ZQ::UI::ITrayIcon;

ITrayIcon* CTrayIconWrapper::__Item() {
    if (m_item)
        return m_item.Get();
    const CMiniComPointerT<ZQ::UI::IQueryObject> object = CXmlUIHelper::CreateCommonObject("trayicon");
    m_item = object ? static_cast<ITrayIcon*>(object->GetAction("ITrayIcon")) : nullptr;
    if (m_item) {
        m_item->SetOnClick(new CClickEventWrapper([this] { __OnDbClick(); }));
        m_item->SetOnMenu(new CClickEventWrapper([this] { __OnMenuPopup(); }));
        m_item->SetOnMiddleClick(new CClickEventWrapper([this] { __OnDbClick(); }));
    }
    return m_item.Get();
}

void CTrayIconWrapper::Install() {
    if (ITrayIcon* const item = __Item())
        item->Show();
}

void CTrayIconWrapper::Uninstall() {
    if (m_item)
        m_item->Leave();
    m_item.Reset();
}

void CTrayIconWrapper::SetIcon(const std::string& resourceName) {
    auto* const images = CDllApplication::GetServices()->GetImageService();
    const CMiniComPointerT<INativeImage> image = images->GetImageByName(resourceName.c_str());
    SetIcon(image.Get());
}

void CTrayIconWrapper::SetIcon(INativeImage* image) {
    ITrayIcon* const item = __Item();
    if (!item || !image)
        return;
    auto* const images = CDllApplication::GetServices()->GetImageService();
    const CMiniComPointerT<ZQ::UI::INativeDrawable> drawable = images->CreateDrawable(image);
    item->SetDrawable(drawable.Get());
}

void CTrayIconWrapper::SetTitle(const std::wstring& title) {
    if (ITrayIcon* const item = __Item())
        item->SetTitle(title.c_str());
}

void CTrayIconWrapper::SetBadge(int count) {
    if (ITrayIcon* const item = __Item())
        item->SetBadge(count);
}

ZQ::Types::ZQPoint CTrayIconWrapper::GetBounds() {
    return m_item ? m_item->GetPosition() : ZQ::Types::ZQPoint();
}

void CTrayIconWrapper::__OnMenuPopup() {
    if (m_popupMenu)
        CallCopy(m_onMenuPopup);
}

void CTrayIconWrapper::__OnDbClick() {
    CallCopy(m_onClick);
}

} // namespace Varnu::UI
