/*
 * Wires the snooze and dismiss buttons of a reminder window to the account's meeting manager. They
 * read m_meetingId when they are pressed, so a derived form may change it while it is open. Its
 * layout has to contain the controls looked up in BuildUI.
 */
#pragma once

#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/ui/reminder/Reminders.h"
#include "Postwerk/context/BaseAppXmlForm.h"

namespace Varnu::UI {

// A window whose buttons snooze and dismiss the reminder of one meeting. Escape closes it.
template <class Form>
class CReminderFormT : public CBaseAppXmlFormT<Form> {
public:
    using CBaseAppXmlFormT<Form>::CBaseAppXmlFormT;

    void BuildUI() override {
        CBaseAppXmlFormT<Form>::BuildUI();
        m_delay.Attach(this->FindControl("cbx_delaytime"));
        m_snooze.Attach(this->FindControl("btn_snooze"), [this] {
            if (const auto manager = PluginNS::CMeetingManager::Of(this->GetContext()))
                manager->SnoozeReminder(m_meetingId, m_delay.GetSeconds());
            // Runs even if there was no manager and so nothing was changed.
            _OnAnswered();
        });
        m_dismiss.Attach(this->FindControl("dismiss"), [this] {
            if (const auto manager = PluginNS::CMeetingManager::Of(this->GetContext()))
                manager->DismissReminders({m_meetingId});
            _OnAnswered();
        });
    }

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = this->_CloseOnEscape(info);
    }

protected:
    // Called after either button. It does nothing by default, so a form that should react to an
    // answer has to override it.
    virtual void _OnAnswered() {}
    void _EnableAnswers(bool enabled) {
        m_snooze.SetEnabled(enabled);
        m_dismiss.SetEnabled(enabled);
    }

    std::string m_meetingId; // empty: the buttons change nothing

private:
    Reminders::CSnoozeChoice m_delay;
    CButton m_snooze, m_dismiss;
};

} // namespace Varnu::UI
