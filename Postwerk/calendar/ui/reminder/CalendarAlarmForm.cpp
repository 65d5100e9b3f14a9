/*
 * Shows the due reminders of an account in one window, with the table doing the work of finding
 * them. The table reports back through ICalendarAlarmFormAction: the selected meeting becomes the
 * one that the inherited buttons answer, and the count sets the title and enables the buttons.
 */
#include "Postwerk/calendar/ui/reminder/CalendarAlarmForm.h"

#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/ui/reminder/CalendarAlarmTableView.h"
#include "Postwerk/calendar/ui/reminder/ReminderForm.h"
#include "Postwerk/context/EMailContext.h"

#include <boost/make_shared.hpp>

#include <map>

namespace Varnu::UI {
namespace {

using namespace PluginNS;

class CCalendarAlarmForm : public CReminderFormT<CCalendarAlarmForm>, public ICalendarAlarmFormAction {
public:
    explicit CCalendarAlarmForm(const boost::shared_ptr<CEMailContext>& context)
        : CReminderFormT("email/meeting/meeting_alert_form.xml", context)
        , m_table(ICalendarAlaramTableViewAction::CreateNew(context)) {}

    void BuildUI() override {
        CReminderFormT::BuildUI();
        m_dismissAll.Attach(FindControl("dismiss_all"), [this] { __DismissAll(); });
        m_count.Attach(FindControl("reminder_num"));
        // Comes last, as attaching loads the list and calls SetAlarmCount at once, which needs the
        // controls above. shared_from_this() needs a form that a shared pointer holds already, so
        // this can't move into the constructor.
        m_table->Attach(FindControl("meeting_list"), shared_from_this());
    }

    void SetSelectId(const std::string& meetingId) override { m_meetingId = meetingId; }
    void SetAlarmCount(int count) override {
        const std::wstring text = MeetingTexts::Text("%1% Reminder(s)", count);
        m_count.SetText(text);
        SetWindowsText(text, true);
        // A window opened with nothing due stays open, so its buttons must be off.
        _EnableAnswers(count > 0);
        m_dismissAll.SetEnabled(count > 0);
    }
    void CloseForm() override { Close(); }

private:
    // What has come due since then was shown to nobody.
    void __DismissAll() {
        if (const auto manager = CMeetingManager::Of(GetContext()))
            manager->DismissReminders(m_table->GetListedIds());
    }

    const boost::shared_ptr<ICalendarAlaramTableViewAction> m_table;
    CButton m_dismissAll;
    CTextView m_count;
};

// Weak, so the map keeps no window alive. The entry of a closed one expires and is filled again by
// the next ShowForm.
std::map<int, boost::weak_ptr<CCalendarAlarmForm>> s_lists; // by account

} // namespace

void ICalendarAlarmFormAction::ShowForm(const boost::shared_ptr<CEMailContext>& context, bool isAskedFor) {
    for (const auto& [account, window] : s_lists)
        if (const auto other = window.lock(); isAskedFor && other && account != context->GetContextId())
            other->Close(); // or the person may answer there
    auto& list = s_lists[context->GetContextId()];
    if (const auto open = list.lock())
        return isAskedFor ? open->BringWindowToTop() : open->ShowNoActive();
    const auto form = boost::make_shared<CCalendarAlarmForm>(context);
    form->BuildUI();
    isAskedFor ? form->Show() : form->ShowNoActive();
    list = form;
}

} // namespace Varnu::UI
