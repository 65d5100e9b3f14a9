#include "DllUIWrapper/controls/menu/PopupXmlMenuWrapper.h"

#include "DllUIWrapper/form/XmlUIHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Images.h"
#include "platform/viewkit/Services.h"

namespace Varnu::UI {

void CPopupXmlMenuWrapper::LoadMenu(const std::string& file) {
    _SetMenu(CDllApplication::GetServices()->GetXmlUIService()->LoadMenu(file.c_str()));
}

void* CPopupXmlMenuWrapper::AddItem(void* parent, const std::wstring& title, int id,
                                    const std::string& icon) {
    CMiniComPointerT<ZQ::UI::INativeDrawable> drawable;
    ResHelper::LoadResourceDrawable(icon, drawable.Receive());
    return m_action(&Action::AddItem, parent, title.c_str(), id, drawable.Get());
}

bool CPopupXmlMenuWrapper::RemoveMenuItem(int id) {
    void* item = GetHandleByMenuId(id);
    if (item)
        RemoveItem(nullptr, item);
    return item != nullptr;
}

void CPopupXmlMenuWrapper::ModifyTitleByMenuId(int id, const std::wstring& title) {
    if (void* item = GetHandleByMenuId(id))
        ModifyTitle(GetIndexByHandle(item), title);
}

} // namespace Varnu::UI
