#include "DllUIWrapper/controls/menu/PopupMenuWrapper.h"

#include "DllUIWrapper/form/XmlUIHelper.h"

namespace Varnu::UI {

void CPopupMenuWrapper::Create() {
    _SetMenu(CXmlUIHelper::CreateObject("popupmenu"));
}

void* CPopupMenuWrapper::AddItem(const std::wstring& title, int id, ZQ::UI::INativeDrawable* icon) {
    void* item = m_action(&Action::AddItem, nullptr, title.c_str(), id, icon);
    if (item && !icon)
        SetIconVisable(item, false);
    return item;
}

} // namespace Varnu::UI
