/*
 * Fills a popup button with the sender names of the accounts and passes a pick to the window's
 * action. Show rebuilds the whole menu around m_shown, and Attach has it run again whenever the
 * account list or a nickname changes.
 */
#include "Postwerk/email/ui/editor/window/EMailSenderNameView.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::PluginNS {

void CEMailSenderNameView::Attach(ZQ::UI::IUIObject* button, const context_ptr& context,
                                  IChangeAccountAction* action) {
    m_button.Attach(button);
    // Set before the first Show, which copies it into the menu's callback.
    m_picked = m_life.Guard(Picked([this, action](const context_ptr& account) {
        m_shown = account;
        action->ChangeAccount(account);
    }));
    Show(context);
    const auto hub = G::GlobalNotificationManager();
    m_listChanged = hub->onContextListChanged.Add([this] { Show(m_shown); });
    m_nickNameChanged = hub->onNickNameChanged.Add([this](int) { Show(m_shown); });
}

void CEMailSenderNameView::Show(const context_ptr& context) {
    m_shown = context;
    const auto accounts = G::ContextManager()->GetList();
    std::vector<std::wstring> titles;
    for (const auto& account : accounts)
        titles.push_back(CCodecConvertHelper::Utf8ToUnicode(GetFromName(*account)));
    // The callback keeps its own copy of the list, so an index still means the account that stood
    // there when the titles were made.
    m_button.SetChoices(titles, [accounts, picked = m_picked](int index) { picked(accounts[index]); });
    m_button.SetSelectedIndex(int(std::ranges::find(accounts, m_shown) - accounts.begin()));
}

std::string CEMailSenderNameView::GetFromName(CEMailContext& context) {
    return ReplyUtils::GetSender(context);
}

} // namespace Varnu::PluginNS
