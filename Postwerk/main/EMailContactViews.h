/*
 * Attach must run before an account is set or a view is asked for, because it creates the shared
 * list objects; after that the account reaches them through _OnContextChanged, and the Show
 * methods choose what they display.
 */
#pragma once

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/RadioGroupWrapper.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"

namespace Varnu::PluginNS {

class IEMailUIFormSectionManager;
class IEmailContactGroupListViewAction;
class IMainContactListViewAction;

// Mail by correspondent: that part of the left bar, and the two lists that it leads to. UI thread.
class CEMailContactViews : public CBaseContextObject {
public:
    void Attach(IEMailUIFormSectionManager& sectionManager);
    void ShowEverybody();
    void ShowCategory(int categoryId);

private:
    void _OnContextChanged() override;
    void __ShowVips();
    void __ShowList(const char* entry, const char* captionId);
    void __PopupVipMenu();
    void __ShowCategoryTitle();
    void __OnCategoryDeleted();

    UI::CRadioGroupWrapper m_entries;
    UI::CCheckbox m_head;
    UI::CButton m_tools, m_everybody, m_vips;
    boost::shared_ptr<IEmailContactGroupListViewAction> m_categories;
    boost::shared_ptr<IMainContactListViewAction> m_list, m_categoryList;
    // The category shown last, 0 before the first.
    int m_categoryId = 0;
    // Both belong to the hub of the present account and are replaced when it changes.
    UI::CTypedNotifyWrapper m_categoryRenamed, m_categoryDeleted;
};

} // namespace Varnu::PluginNS
