#include "Postwerk/account/ui/AccountCellView.h"

#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupMenuWrapper.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/setting/UserInfoSettingForm.h"

namespace Varnu::UI::AccountNS {

using PluginNS::folder_inbox;

void AccountCellView::OnAttach() {
    m_avatar = IEMailAvatarViewAction::CreateNew();
    m_avatar->Attach(FindControl("account_avatar"));
    m_badge.Attach(FindControl("badge"));
    m_down.Attach(FindControl("down"));
    SetRClick([this] { __BtnRClick(); });
}

void AccountCellView::Show(const boost::shared_ptr<CEMailContext>& context) {
    m_context = context;
    m_folderChanged = {};
    m_inboxFound = {};
    m_lineChanged = {};
    const auto notify = context ? context->UINotifyManager() : nullptr;
    if (!notify)
        return;
    m_folderChanged = notify->onEMailFolderDbChanged.Add([this](const auto& change) {
        const auto services = m_context->AppRes();
        if (services && change->updateSet.contains(services->EMailFolderMapping()->GetFolderId(folder_inbox)))
            __InitBadge();
    });
    m_inboxFound = notify->onEMailSystemFolderChanged.Add([this] { __InitBadge(); });
    m_lineChanged = notify->onAccountLineChanged.Add([this] { __ShowLine(); });
    m_address = context->EMailAccountManager()->GetAccount();
    __ShowLine();
    m_avatar->SetContext(context);
    m_avatar->SetEMail(m_address);
    __InitBadge();
}

void AccountCellView::__InitBadge() {
    int unread = 0;
    // An account whose store can't be read still gets its row, and so do the others.
    GuardedCall([&] { unread = __CountUnread(); });
    CAppActions::Table().updateBadgeCount(m_address, unread);
    m_badge.SetBadge(unread);
    m_badge.SetVisible(unread > 0);
}

int AccountCellView::__CountUnread() const {
    const auto services = m_context->AppRes();
    const auto inbox =
        services ? services->EMailFolderManager()->GetFolderByFolderType(folder_inbox) : nullptr;
    return inbox ? inbox->GetUnseenCount() : 0;
}

// Only the account in front has a line below the lists that says so.
void AccountCellView::__ShowLine() {
    const auto network = m_context->NetworkSolution();
    const std::wstring text = network ? network->GetLine().GetText() : L"";
    m_down.SetVisible(!text.empty());
    SetToolTip(CCodecConvertHelper::Utf8ToUnicode(m_address) + (text.empty() ? L"" : L"\n" + text));
}

void AccountCellView::__BtnRClick() {
    if (!m_context)
        return;
    CPopupMenuWrapper menu;
    menu.Create();
    menu.SetCallback(
        new CMenuFunction([context = m_context](int) { IUserInfoSettingFormAction::ShowSetting(context); }));
    menu.AddItem(LangUtils::GetMText("User setting"), 1);
    menu.PopupAtClick();
}

} // namespace Varnu::UI::AccountNS
