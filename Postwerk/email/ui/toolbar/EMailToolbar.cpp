#include "Postwerk/email/ui/toolbar/EMailToolbar.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/ui/menu/ChosenMails.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <algorithm>

namespace Varnu::UI {

using namespace PluginNS;

void CEMailToolbar::Attach(ZQ::UI::IUIObject* toolbar) {
    m_panel.Attach(toolbar);
    const auto bind = [this](CButton& button, const char* name, const CBaseControl::Callback& onClick) {
        button.Attach(m_panel.FindControl(name));
        button.SetOnClick(onClick);
    };
    const auto bindReply = [&](CButton& button, const char* name, void (*open)(CEMailReplyManager&, int)) {
        bind(button, name, [this, open] {
            const auto group = __GetGroup();
            if (const auto mail = group ? group->GetEMail() : nullptr)
                open(*GetContext()->AppRes()->EMailReplyManager(), mail->GetRecordId());
        });
        button.SetEnabled(false);
    };
    bind(m_delete, "tab_delete", [this] { __OnDelete(); });
    bind(m_archive, "tab_archive", [this] { __GetShownMails().MoveToType(folder_allmail); });
    bind(m_spam, "tab_spam", [this] { __GetShownMails().MoveToType(folder_junk); });
    bindReply(m_reply, "tab_reply", [](CEMailReplyManager& replies, int id) { replies.ReplyEMail(id); });
    bindReply(m_replyAll, "tab_replyAll",
              [](CEMailReplyManager& replies, int id) { replies.ReplyAllEMail(id); });
    bindReply(m_forward, "tab_forward",
              [](CEMailReplyManager& replies, int id) { replies.ForwardEMail(id); });
    __OnEMailSystemFolderChanged();
}

void CEMailToolbar::_OnContextChanged() {
    // The ids were those of the other account.
    m_folderId = m_groupId = 0;
    __OnEMailSystemFolderChanged();
    const auto hub = GetContext() ? GetContext()->UINotifyManager() : nullptr;
    m_foldersChanged = hub ? hub->onEMailSystemFolderChanged.Add([this] { __OnEMailSystemFolderChanged(); })
                           : CTypedNotifyWrapper();
}

void CEMailToolbar::__OnEMailSystemFolderChanged() {
    const auto services = GetContext() ? GetContext()->AppRes() : nullptr;
    const auto has = [&](int type) { return services && services->EMailFolderMapping()->GetFolderId(type); };
    m_archive.SetVisible(has(folder_allmail));
    m_spam.SetVisible(has(folder_junk));
    m_delete.SetVisible(has(folder_trash));
}

void CEMailToolbar::SetContextInfo(int folderId, int groupId) {
    const auto services = GetContext() ? GetContext()->AppRes() : nullptr;
    if (groupId == 0 || !services)
        return;
    m_folderId = folderId;
    m_groupId = groupId;
    m_folderType = services->EMailFolderMapping()->GetFolderType(folderId);

    for (CButton* button : {&m_delete, &m_reply, &m_replyAll, &m_forward})
        button->SetEnabled(true);
    m_archive.SetEnabled(m_folderType != folder_allmail);
    m_spam.SetEnabled(__CanBeSpam());
    const std::wstring caption =
        LangUtils::GetMText(m_folderType == folder_trash ? "Delete Permanent" : "Move to Trash");
    m_delete.SetText(caption);
    m_delete.SetToolTip(caption);
}

void CEMailToolbar::DoEMailFolderSwitch() {
    for (CButton* button : {&m_delete, &m_archive, &m_spam, &m_reply, &m_replyAll, &m_forward})
        button->SetEnabled(false);
}

bool CEMailToolbar::__CanBeSpam() const {
    if (m_folderId != 0)
        return m_folderType != folder_junk && m_folderType != folder_sent;
    const auto group = __GetGroup();
    const auto folders = GetContext()->AppRes()->EMailFolderMapping();
    return group && std::ranges::any_of(group->GetEMailList(), [&](const auto& mail) {
               return !mail->HasLinkItemFor(folders->GetFolderId(folder_sent)) &&
                      !mail->HasLinkItemFor(folders->GetFolderId(folder_junk));
           });
}

boost::shared_ptr<CEMailGroup> CEMailToolbar::__GetGroup() const {
    const auto services = GetContext() ? GetContext()->AppRes() : nullptr;
    return services ? services->EMailGroupManager()->GetGroup(m_groupId) : nullptr;
}

CChosenMails CEMailToolbar::__GetShownMails() const {
    const auto group = __GetGroup();
    return {GetContext(), m_folderId, group ? MailsInFolder(*group, m_folderId) : std::vector<int>()};
}

void CEMailToolbar::__OnDelete() {
    if (m_folderType == folder_trash)
        __GetShownMails().DeleteForGood();
    else
        __GetShownMails().MoveToTrash();
}

} // namespace Varnu::UI
