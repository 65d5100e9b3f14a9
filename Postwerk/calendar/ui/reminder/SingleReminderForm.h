#pragma once

#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/calendar/ui/reminder/ReminderForm.h"

namespace Varnu::UI {

// Reminds of one meeting, above all other windows, for as long as its reminder is due. It lives as long as
// its window. UI thread.
class CSingleReminderForm : public CReminderFormT<CSingleReminderForm> {
public:
    static boost::shared_ptr<CSingleReminderForm> ShowForm(const boost::shared_ptr<CEMailContext>& context,
                                                           const std::string& meetingId);
    CSingleReminderForm(const boost::shared_ptr<CEMailContext>& context, const std::string& meetingId);

    void BuildUI() override;

private:
    void _OnAnswered() override { Close(); }
    PluginNS::meeting_info_ptr __Meeting() const;
    void __FollowMeeting();
    void __UpdateUI();
    void __MoveToCorner();
    void __Open();

    CPanelView m_panel;
    Reminders::CReminderCard m_card;
    CDelayPostProxy m_refresh;
    UIPostScope m_closing;
    bool m_isOpened = false;
    CTypedNotifyWrapper m_meetingsChanged;
};

} // namespace Varnu::UI
