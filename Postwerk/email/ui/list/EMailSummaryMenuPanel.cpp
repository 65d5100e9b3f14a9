/*
 * Swaps the time of a row for its buttons while the pointer is on it, and starts the menu or a
 * reply to all for the row's conversation. SetData supplies the conversation and the folder that
 * both commands work with; until then they do nothing.
 */
#include "Postwerk/email/ui/list/EMailSummaryMenuPanel.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"

namespace Varnu::UI::EMailNS::Cell {

void CEMailSummaryMenuPanel::OnAttach() {
    m_time.Attach(FindControl("email_time"));
    m_menu.Attach(FindControl("menu_all"), [this] { PopupAll(); });
    m_buttons.Attach(FindControl("menu_panel_btns"));
    m_replyAll.Attach(FindControl("btn_reply_all"), [this] { __OnBtnReplyAll(); });
    SetOnGotHoverCallback([this] { __ShowButtons(true); });
    SetOnLoseHoverCallback([this] { __ShowButtons(false); });
}

void CEMailSummaryMenuPanel::SetData(const boost::shared_ptr<PluginNS::CEMailGroup>& group, int folderId) {
    // While mail pours in, the same row is filled again and again: its buttons stay under the pointer.
    if (group != m_group)
        Reset();
    // Replaced even if it is the same group, while the buttons are hidden only for another one.
    m_group = group;
    m_folderId = folderId;
}

void CEMailSummaryMenuPanel::PopupAll() {
    if (m_group)
        PluginNS::CEMailMenuUtils::PopupForEmailGroup(GetContext(), m_group->GetGroupId(), m_folderId);
}

void CEMailSummaryMenuPanel::__ShowButtons(bool show) {
    // Both always get opposite values, because they share one place.
    m_buttons.SetVisible(show ? 1 : 2);
    m_time.SetVisible(show ? 2 : 1);
}

// Without a group, or when no mail to answer is found in it, the click does nothing.
void CEMailSummaryMenuPanel::__OnBtnReplyAll() {
    if (const auto mail = m_group ? PluginNS::AnsweredMail::Of(*m_group, m_folderId) : nullptr)
        GetContext()->AppRes()->EMailActionManager()->ReplyAllUsingEMail(mail->GetRecordId());
}

} // namespace Varnu::UI::EMailNS::Cell
