#include "Postwerk/email/ui/correspondent/CorrespondentMenu.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/ui/correspondent/ContactRenderItem.h"
#include "Postwerk/email/ui/list/RowText.h"
#include "Postwerk/email/ui/menu/AccountMenu.h"
#include "Postwerk/email/ui/menu/ChosenMails.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/main/EMailPlugin.h"

#include <algorithm>

namespace Varnu::PluginNS {
namespace {

using context_ptr = CEMailMenuUtils::context_ptr;

// As in "menu/dialoga_userlist_menu.xml". A category's entry is its record id above kCategories.
enum command_t {
    kWrite = 1,
    kMarkRead,
    kLeaveCategory = 5,
    kDeleteMails,
    kHide,
    kShow,
    kMoveTo = 20,
    kCategories = 500
};

void DeleteMails(const context_ptr& context, CApplicationResource& services, const CEMailAddress& sender) {
    const CChosenMails mails =
        CChosenMails(context, 0,
                     RecordIdsOf(services.EMailInfoManager()->GetFromEmailsByAddress(sender.GetRecordId())))
            .Quietly();
    const std::wstring question =
        AnyFormatString(LangUtils::GetMText("Sure to delete all emails sent from \"%1%(%2%)\"?"),
                        RowText::OneLine(sender.GetDisplayName()), RowText::OneLine(sender.GetEMail()));
    if (!Confirm(question))
        return;
    mails.MoveToTrash();
    CEMailPlugin::GetInstance()->UIPart()->ShowDefaultPage();
}

void DoCommand(const context_ptr& context, CApplicationResource& services, CEMailAddress& address,
               int command) {
    switch (command) {
    case kWrite:
        return services.EMailReplyManager()->SendEMailTo(address.GetEMail());
    case kMarkRead:
        return CChosenMails(context, 0,
                            services.EMailDatabaseManager()->QueryEMailConversationFromAllUnread(
                                {address.GetRecordId()}))
            .MarkRead(true);
    case kLeaveCategory:
        return address.ChangeAddressType(0);
    case kDeleteMails:
        return DeleteMails(context, services, address);
    case kHide:
    case kShow:
        return address.SetHidden(command == kHide);
    default:
        if (command > kCategories)
            address.ChangeAddressType(command - kCategories);
    }
}

void OfferCategories(CAccountMenu& menu, const IEmailContactGroupManager& categories, int ownId) {
    const auto own = ownId > 0 ? categories.GetContactGroupById(ownId) : nullptr;
    if (own)
        menu.ModifyTitleByMenuId(
            kLeaveCategory, AnyFormatString(LangUtils::GetMText("Remove From %1%"), own->GetWGroupTitle()));
    menu.KeepOnlyIf(own != nullptr, kLeaveCategory);

    contact_group_list_t targets = categories.GetSystemGroupList();
    std::ranges::sort(targets, {}, &CEMailContactGroup::GetRecordId);
    for (const auto& target : targets)
        if (target != own)
            menu.AddItem(menu.GetHandleByMenuId(kMoveTo), target->GetWGroupTitle(),
                         kCategories + target->GetRecordId(), target->GetGroupMenuIconName());
}

void PopupForAddress(const context_ptr& context, const CContactAddressRenderItem& item,
                     const boost::function<void()>& closed) {
    const bool hidden = item.address->IsHidden();
    CAccountMenu menu(context, "menu/dialoga_userlist_menu.xml");
    menu.KeepOnlyIf(hidden, kShow);
    menu.KeepOnlyIf(!hidden && !item.vip, kHide);
    if (hidden || item.vip) {
        menu.RemoveMenuItem(kLeaveCategory);
        menu.RemoveMenuItem(kMoveTo);
    } else {
        OfferCategories(menu, *context->AppRes()->EmailContactGroupManager(), item.address->GetGroupId());
    }
    menu.Popup(
        [context, address = item.address](CApplicationResource& services, int command) {
            DoCommand(context, services, *address, command);
        },
        closed);
}

} // namespace

void PopupCorrespondentMenu(const context_ptr& context, const CContactBaseRenderItem& item,
                            const boost::function<void()>& closed) {
    if (!context || !context->AppRes())
        return;
    if (const auto* const group = dynamic_cast<const CContactGroupRenderItem*>(&item))
        CEMailMenuUtils::PopupEMailContactRightMenu(context, group->category->GetRecordId(), closed);
    else
        PopupForAddress(context, static_cast<const CContactAddressRenderItem&>(item), closed);
}

} // namespace Varnu::PluginNS
