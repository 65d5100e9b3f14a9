/*
 * Leads from the contact entries of the left bar to two contact lists and keeps the window caption
 * in step with them. Attach has to run first, since it creates the list objects that the other
 * methods use without a null test. A click or a call from outside fills one of the lists, brings
 * its view to the front and fires the new caption. Renamed and deleted groups are heard of through
 * subscriptions, which are renewed with each account.
 */
#include "Postwerk/main/EMailContactViews.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/ui/category/ContactToolMenuPanel.h"
#include "Postwerk/email/ui/category/EmailContactGroupListView.h"
#include "Postwerk/email/ui/correspondent/MainContactListView.h"
#include "Postwerk/email/ui/list/RowText.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/helper/TraceService.h"
#include "Postwerk/main/EMailUIFormSectionManager.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::PluginNS {
namespace {

using UI::CMainUISwitchMonitor;

} // namespace

void CEMailContactViews::Attach(IEMailUIFormSectionManager& sectionManager) {
    ZQ::UI::IUIObject* const root = sectionManager.GetEMailRootUI();
    m_entries.Attach(root->FindChild("left_menu_group"));
    // Both lists begin without an account, hence the nullptr; _OnContextChanged hands it to them
    // later.
    m_list = AttachContactListView(nullptr, root->FindChild("contact_listview"));
    m_categoryList = AttachContactListView(nullptr, root->FindChild("contactgroup_listview"));
    m_categories =
        AttachContactGroupListView(root->FindChild("email_contactgroup_listview_part"), sectionManager);

    // Shared by the right click on the head and the click on the tool button. GetContext() is read
    // at the click, so the menu follows a change of account.
    const auto popupTools = [this] { CContactToolMenuPanel::DoMenuPopup(GetContext()); };
    m_head.Attach(root->FindChild("cbx_dialoga_group"), [this] { m_categories->ShowGroupView(); });
    m_head.SetRClick(popupTools);
    m_tools.Attach(root->FindChild("btn_contact_tool"), popupTools);
    m_everybody.Attach(root->FindChild("btn_contact_list"), [this] { ShowEverybody(); });
    m_vips.Attach(root->FindChild("btn_important_list"), [this] { __ShowVips(); });
    m_vips.SetRClick([this] { __PopupVipMenu(); });
}

void CEMailContactViews::_OnContextChanged() {
    m_head.SetChecked(false);
    // Each part has a guard of its own, so that one that fails does not keep the next from getting
    // the new account, or null.
    for (CBaseContextObject* part :
         std::initializer_list<CBaseContextObject*>{m_categories.get(), m_list.get(), m_categoryList.get()})
        GuardedCall([&] { part->SetContext(GetContext()); });
    // Given up before the null test, so that nothing of the former account is listened to when
    // there is no new one.
    m_categoryRenamed = {};
    m_categoryDeleted = {};
    if (!GetContext())
        return;
    const auto hub = GetContext()->UINotifyManager();
    m_categoryRenamed =
        hub->onContactGroupTitleChangeDbChanged.Add([this](const auto&) { __ShowCategoryTitle(); });
    m_categoryDeleted = hub->onContactGroupDeleted.Add([this] { __OnCategoryDeleted(); });
}

void CEMailContactViews::ShowEverybody() {
    if (!GetContext())
        return;
    m_list->ShowDefaultView();
    __ShowList("btn_contact_list", "Dialoga");
    TraceService::PostEvent(*GetContext()->EMailAccountManager(),
                            {{"action", "dialoga"}, {"detail_info", "click dialoga"}});
}

void CEMailContactViews::__ShowVips() {
    m_list->ShowVipView();
    __ShowList("btn_important_list", "VIP");
}

void CEMailContactViews::__ShowList(const char* entry, const char* captionId) {
    // This also runs without a click, as when __OnCategoryDeleted calls ShowEverybody, so the
    // entry is checked here by its control's name.
    m_entries.SetCheckedItem(entry);
    CMainUISwitchMonitor::Show(UI::view_contact_list);
    G::GlobalNotificationManager()->onCaptionChanged.Fire(LangUtils::GetMText(captionId));
}

void CEMailContactViews::__PopupVipMenu() {
    if (const auto vip = GetContext()->AppRes()->EmailContactGroupManager()->GetVip())
        CEMailMenuUtils::PopupEMailContactRightMenu(GetContext(), vip->GetRecordId());
}

void CEMailContactViews::ShowCategory(int categoryId) {
    // Kept for later, because a rename looks the title up again by this id.
    m_categoryId = categoryId;
    m_categoryList->ShowGroupView(categoryId);
    // The view has to change before the title is set: __ShowCategoryTitle returns early while
    // another view is showing.
    CMainUISwitchMonitor::Show(UI::view_contact_group);
    __ShowCategoryTitle();
}

void CEMailContactViews::__ShowCategoryTitle() {
    // A rename can come while something else is shown, whose caption must not be overwritten.
    if (CMainUISwitchMonitor::GetShowingType() != UI::view_contact_group)
        return;
    // If the category is no longer found, the caption stays as it is.
    if (const auto category =
            GetContext()->AppRes()->EmailContactGroupManager()->GetContactGroupById(m_categoryId))
        G::GlobalNotificationManager()->onCaptionChanged.Fire(RowText::OneLine(category->GetWGroupTitle()));
}

// A folder, the calendar or the address book can't have shown it, and stay as they are.
void CEMailContactViews::__OnCategoryDeleted() {
    const int shown = CMainUISwitchMonitor::GetShowingType();
    // The handler isn't told which category was deleted, so it leaves the category view in any
    // case.
    if (shown == UI::view_contact_group)
        ShowEverybody();
    else if (shown == UI::view_contact_list)
        CMainUISwitchMonitor::Show(shown);
}

} // namespace Varnu::PluginNS
