/*
 * Binds the six buttons to the mails in sight and keeps their state in step with them. SetShown
 * brings in what is read, SetSelected a choice of several; __GetFiled lets the latter win for
 * delete, archive and spam, while the replies look at the shown mail alone. Visibility follows the
 * account's folders, enabling and the delete caption follow the mails. A new context renews both,
 * a folder notice the former, a change of mail links the latter.
 */
#include "Postwerk/email/ui/toolbar/EMailToolbar.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::UI {

using namespace PluginNS;

void CEMailToolbar::Attach(ZQ::UI::IUIObject* toolbar) {
    m_panel.Attach(toolbar);
    const auto bind = [this](CButton& button, const char* name, const CBaseControl::Callback& onClick) {
        button.Attach(m_panel.FindControl(name), onClick);
    };
    const auto bindReply = [&](CButton& button, const char* name, void (*open)(CEMailReplyManager&, int)) {
        bind(button, name, [this, open] {
            // AwaitNext empties m_shown without touching the buttons, so a click can still come
            // when there is no mail to answer.
            if (const auto mail = m_shown.GetAnsweredMail())
                open(*GetContext()->AppRes()->EMailReplyManager(), mail->GetRecordId());
        });
        button.SetEnabled(false);
    };
    bind(m_delete, "tab_delete", [this] { Delete(false); });
    bind(m_archive, "tab_archive", [this] { __GetFiled().GetChosen().MoveToType(folder_allmail); });
    bind(m_spam, "tab_spam", [this] { __GetFiled().GetChosen().MoveToType(folder_junk); });
    bindReply(m_reply, "tab_reply", [](CEMailReplyManager& replies, int id) { replies.ReplyEMail(id); });
    bindReply(m_replyAll, "tab_replyAll",
              [](CEMailReplyManager& replies, int id) { replies.ReplyAllEMail(id); });
    bindReply(m_forward, "tab_forward",
              [](CEMailReplyManager& replies, int id) { replies.ForwardEMail(id); });
    __OnEMailSystemFolderChanged();
}

void CEMailToolbar::_OnContextChanged() {
    // The ids were those of the other account.
    m_shown = m_several = {};
    __UpdateButtons();
    __OnEMailSystemFolderChanged();
    const auto hub = GetContext() ? GetContext()->UINotifyManager() : nullptr;
    // Assigned with or without a hub, so that the former account's wrapper is replaced in either
    // case.
    m_foldersChanged = hub ? hub->onEMailSystemFolderChanged.Add([this] { __OnEMailSystemFolderChanged(); })
                           : CTypedNotifyWrapper();
    const auto update = [this](const auto&) {
        // After AwaitNext m_shown is empty: a change that arrives then doesn't grey the buttons
        // before the next mail is there.
        if (m_several.IsNothing() && !m_shown.IsNothing())
            __UpdateButtons();
    };
    m_mailsMoved = hub ? hub->onEMailLinkerDbChange.Add(update) : CTypedNotifyWrapper();
}

void CEMailToolbar::__OnEMailSystemFolderChanged() {
    const auto services = GetContext() ? GetContext()->AppRes() : nullptr;
    // A folder id of 0 counts as "no such folder" and hides the button, as does a missing account.
    const auto has = [&](int type) { return services && services->EMailFolderMapping()->GetFolderId(type); };
    m_archive.SetVisible(has(folder_allmail));
    m_spam.SetVisible(has(folder_junk));
    m_delete.SetVisible(services != nullptr); // the trash is made when it is first needed
}

void CEMailToolbar::SetShown(const CMailInSight& shown) {
    m_shown = shown;
    __UpdateButtons();
}

void CEMailToolbar::SetSelected(const CMailInSight& several) {
    m_several = several;
    __UpdateButtons();
}

void CEMailToolbar::__UpdateButtons() {
    for (CButton* button : {&m_reply, &m_replyAll, &m_forward})
        button->SetEnabled(!m_shown.IsNothing());
    const bool any = !__GetFiled().IsNothing();
    const int type = any ? __GetFiled().GetFolderType() : int(folder_normal);
    m_delete.SetEnabled(any);
    // Several conversations can be archived from any folder type but folder_allmail; a single
    // choice is asked itself as well.
    m_archive.SetEnabled(any && type != folder_allmail &&
                         (!m_several.IsNothing() || m_shown.GetChosen().CanBeArchived()));
    m_spam.SetEnabled(any && __CanBeSpam(type));
    if (!any)
        return;
    // In the trash the button reads "Delete Permanent", elsewhere "Move to Trash". With nothing
    // chosen the return above leaves the last caption.
    const std::wstring caption =
        LangUtils::GetMText(type == folder_trash ? "Delete Permanent" : "Move to Trash");
    m_delete.SetText(caption);
    m_delete.SetToolTip(caption);
}

bool CEMailToolbar::__CanBeSpam(int folderType) const {
    // Within one folder its type decides for all the mails. With id 0 there is no such folder, so
    // the mails' own links are looked at: one in neither the sent nor the junk folder is what
    // counts.
    if (__GetFiled().GetFolderId() != 0)
        return folderType != folder_junk && folderType != folder_sent;
    const auto folders = GetContext()->AppRes()->EMailFolderMapping();
    return __GetFiled().HasMail([&](CEMailInfo& mail) {
        return !mail.HasLinkItemFor(folders->GetFolderId(folder_sent)) &&
               !mail.HasLinkItemFor(folders->GetFolderId(folder_junk));
    });
}

} // namespace Varnu::UI
