/*
 * Shows the menu of a contact category and the card of a single address. The category is looked up
 * before the menu is built, because its title goes into two items and its type decides whether it
 * can be deleted. A chosen command goes to a helper or to the category form. Deleting asks first
 * and then fires an event for whoever shows the categories.
 */
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/addrbook/ui/ABModuleMain.h"
#include "Postwerk/email/model/RecordIds.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/ui/category/ContactCategoryForm.h"
#include "Postwerk/email/ui/menu/AccountMenu.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::PluginNS {
namespace {

using context_ptr = CEMailMenuUtils::context_ptr;

// As in "menu/email_contact_right.xml".
enum command_t { kMarkRead = 1, kManage, kDelete };

void MarkRead(CApplicationResource& services, CEMailContactGroup& category) {
    // A category without addresses ends here, before a query with an empty set.
    const auto addressIds = RecordIdsOf<id_set_t>(category.GetAddressList());
    if (addressIds.empty())
        return;
    // The mails are found by their senders' address ids in the database at the time of the
    // command, so what came in while the menu was open is included.
    const auto unread = services.EMailDatabaseManager()->QueryEMailConversationFromAllUnread(addressIds);
    services.EMailActionManager()->MakeEMailAsReaded({unread.begin(), unread.end()}, true);
}

void Delete(const context_ptr& context, int categoryId) {
    // The order matters: the account may stop while the question is open, so the services are
    // checked after the answer and fetched anew below.
    if (!Confirm("Do you want to delete this category?") || !context->AppRes())
        return;
    context->AppRes()->EmailContactGroupManager()->DeleteContactGroup(categoryId);
    // Fired after the deletion has been asked for, so that a listener doesn't read the categories
    // too early.
    context->UINotifyManager()->onContactGroupDeleted.Fire();
}

} // namespace

void CEMailMenuUtils::PopupEMailContactRightMenu(const context_ptr& context, int categoryId,
                                                 const boost::function<void()>& closed) {
    const auto services = context->AppRes();
    const auto category =
        services ? services->EmailContactGroupManager()->GetContactGroupById(categoryId) : nullptr;
    // Without services or category no menu opens, and this function doesn't call closed either.
    if (!category)
        return;
    CAccountMenu menu(context, "menu/email_contact_right.xml");
    menu.ModifyTitleByMenuId(kManage,
                             AnyFormatString(LangUtils::GetMText("Manage %1%"), category->GetWGroupTitle()));
    menu.ModifyTitleByMenuId(kDelete,
                             AnyFormatString(LangUtils::GetMText("Delete %1%"), category->GetWGroupTitle()));
    // Categories of other types keep their title and can be managed, but not deleted.
    menu.KeepOnlyIf(category->GetGroupType() == CEMailContactGroup::Custom, kDelete);
    // The category is the one found when the menu opened, while the services are those handed in
    // with the command. Delete gets the id, as it may have to wait for an answer.
    menu.Popup(
        [=](CApplicationResource& now, int command) {
            if (command == kMarkRead)
                MarkRead(now, *category);
            else if (command == kManage)
                IContactCategryFormAction::Popup(context, categoryId);
            else if (command == kDelete)
                Delete(context, categoryId);
        },
        closed);
}

void CEMailMenuUtils::PopupForEMailAddress(const context_ptr& context, const std::string& nickName,
                                           const std::string& address) {
    // An empty address has no card to show.
    if (!address.empty())
        IABModuleMain::GetOrCreateABModule()->GetABModuleUIPart()->PopupContactCardFrom(context, nickName,
                                                                                        address, false);
}

} // namespace Varnu::PluginNS
