#include "DllUIWrapper/controls/menu/PopupButtonWrapper.h"

#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupMenuWrapper.h"

namespace Varnu::UI {

void CPopupButtonWrapper::SetChoices(const std::vector<std::wstring>& titles,
                                     const boost::function<void(int)>& picked) {
    CPopupMenuWrapper menu;
    menu.Create();
    for (int index = 0; const std::wstring& title : titles)
        menu.AddItem(title, index++);
    if (picked)
        menu.SetCallback(new CMenuFunction(m_life.Guard(picked)));
    SetMenu(&menu);
}

} // namespace Varnu::UI
