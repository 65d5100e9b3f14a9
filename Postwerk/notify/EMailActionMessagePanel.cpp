/*
 * Shows short messages in a bar that hides itself again. DisplayMessage posts to the UI loop and
 * fires onActionMessage there; a panel that has been through Init hears it, shows the text and
 * starts the delay after which the bar goes.
 */
#include "Postwerk/notify/EMailActionMessagePanel.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

constexpr int kHideDelay = 3000;

class CEMailMessagePanel : public EMailActionMessagePanel {
public:
    void Init(ZQ::UI::IUIObject* panel) override {
        m_bar.Attach(panel);
        m_text.Attach(m_bar.FindControl("list_action_msg_text"));
        // Set before the subscription, because the first message already starts the delay.
        m_hide.SetCallback([this] { m_bar.SetVisible(0); });
        m_message = G::GlobalNotificationManager()->onActionMessage.Add([this](const std::wstring& text) {
            m_text.SetText(text);
            m_bar.SetVisible(1);
            m_hide.StartDelayPost(kHideDelay);
        });
    }

private:
    CTextView m_text;
    CPanelView m_bar;
    CDelayPostProxy m_hide;
    CTypedNotifyWrapper m_message;
};

} // namespace

void EMailActionMessagePanel::DisplayMessage(const std::wstring& text, const std::string&) {
    // The text is copied into the task, as the caller's string may be gone when the loop gets to
    // it.
    UILoop::Post([text] { G::GlobalNotificationManager()->onActionMessage.Fire(text); });
}

void EMailActionMessagePanel::DisplayEMailActionError(const std::wstring& text) {
    DisplayMessage(text);
}

boost::shared_ptr<EMailActionMessagePanel> CreateEMailActionMessagePanel() {
    return boost::make_shared<CEMailMessagePanel>();
}

} // namespace Varnu::UI
