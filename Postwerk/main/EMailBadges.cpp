#include "Postwerk/main/EMailBadges.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/ui/correspondent/KnownPeople.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <algorithm>

namespace Varnu::PluginNS {

void CEMailBadges::Attach(ZQ::UI::IUIObject* root) {
    m_inbox.Attach(root->FindChild("email_badge"));
    m_drafts.Attach(root->FindChild("drafts_badge"));
    m_sendError.Attach(root->FindChild("img_senderror"));
    m_junk.Attach(root->FindChild("junk_badge"));
    m_folders.Attach(root->FindChild("folder_badge"));
    m_dialoga.Attach(root->FindChild("dialoga_badge"));
    m_vip.Attach(root->FindChild("vip_badge"));
}

void CEMailBadges::_OnContextChanged() {
    m_subscriptions.clear();
    if (!GetContext())
        return;
    const auto hub = GetContext()->UINotifyManager();
    m_subscriptions.push_back(hub->onEMailFolderDbChanged.Add([this](const auto&) { __InitFolderBadges(); }));
    m_subscriptions.push_back(
        hub->onEMailDraftBeanDbChanged.Add([this](const auto&) { __InitDraftBadge(); }));
    m_subscriptions.push_back(hub->onAddressUseenChanged.Add([this](const auto&) { __InitDialogaBadge(); }));
    m_subscriptions.push_back(
        G::GlobalNotificationManager()->onVIPContactGroupTypeChanged.Add([this] { __InitDialogaBadge(); }));
    Refresh();
}

void CEMailBadges::Refresh() {
    if (!GetContext())
        return;
    GuardedCall([this] { __InitFolderBadges(); });
    GuardedCall([this] { __InitDraftBadge(); });
    GuardedCall([this] { __InitDialogaBadge(); });
}

void CEMailBadges::__InitFolderBadges() {
    const auto folders = GetContext()->AppRes()->EMailFolderManager();
    const auto unread = [&](int type) {
        const auto folder = folders->GetFolderByFolderType(type);
        return folder ? folder->GetUnseenCount() : 0;
    };
    m_inbox.SetBareCount(unread(folder_inbox));
    m_junk.SetCount(unread(folder_junk));
    int inOwnFolders = 0;
    for (const auto& folder : folders->GetNormalFolderList())
        inOwnFolders += folder->GetUnseenCount();
    m_folders.SetCount(inOwnFolders);
}

void CEMailBadges::__InitDraftBadge() {
    const auto drafts = GetContext()->AppRes()->EMailDraftManager();
    m_drafts.SetCount(drafts->GetDraftCount());
    m_sendError.SetVisible(drafts->GetSendErrorCount() > 0);
}

void CEMailBadges::__InitDialogaBadge() {
    const auto hasUnreadMail = [](const auto& senders) { return senders->GetUnreadCount() > 0; };
    const auto categories = GetContext()->AppRes()->EmailContactGroupManager()->GetContactGroupList();
    const bool fromVip = std::ranges::any_of(KnownPeople::GetVips(GetContext()), hasUnreadMail);
    m_vip.SetVisible(fromVip ? 1 : 2);
    m_dialoga.SetVisible(fromVip || std::ranges::any_of(categories, hasUnreadMail) ? 1 : 2);
}

} // namespace Varnu::PluginNS
