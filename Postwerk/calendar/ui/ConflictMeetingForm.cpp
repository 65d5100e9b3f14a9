/*
 * Shows the meetings that conflict with a given one, in one window for each account and meeting.
 * The public calls search for the conflicts and pass them to Show, which refills a window that is
 * still open or builds a new one. g_formMaps finds open windows without keeping them alive.
 */
#include "Postwerk/calendar/ui/ConflictMeetingForm.h"

#include "Postwerk/calendar/model/MeetingConflicts.h"
#include "Postwerk/calendar/ui/page/CalendarDisplayTableView.h"
#include "Postwerk/context/BaseAppXmlForm.h"

#include <boost/make_shared.hpp>

#include <map>

namespace Varnu::UI {
namespace {

using namespace PluginNS;

class CConflictMeetingForm : public CBaseAppXmlFormT<CConflictMeetingForm> {
public:
    explicit CConflictMeetingForm(const boost::shared_ptr<CEMailContext>& context)
        : CBaseAppXmlFormT("calendar/schedule_form.xml", context) {}

    void BuildUI() override {
        CBaseAppXmlFormT::BuildUI();
        // The control can be found only after the base class has built the window from its XML.
        m_list->Attach(FindControl("meeting_list"));
        m_list->SetContext(GetContext());
    }

    void SetData(const show_list_t& items) { m_list->SetDisplayData(items); }

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = _CloseOnEscape(info);
    }

private:
    const boost::shared_ptr<ICalendarDisplayTableViewAction> m_list =
        ICalendarDisplayTableViewAction::CreateNew();
};

// By the ids of account and meeting.
std::map<std::pair<int, std::string>, boost::weak_ptr<CConflictMeetingForm>> g_formMaps;

void Show(const boost::shared_ptr<CEMailContext>& context, const std::string& meetingId,
          const show_list_t& items) {
    if (!CMeetingManager::Of(context))
        return;
    // Entries of closed windows go here, so the map doesn't grow with every meeting looked at.
    std::erase_if(g_formMaps, [](const auto& entry) { return entry.second.expired(); });
    // A new key gets an empty pointer, whose lock() fails like that of a closed window, so both
    // lead to a new form.
    auto& known = g_formMaps[{context->GetContextId(), meetingId}];
    if (const auto open = known.lock()) {
        open->SetData(items);
        return open->BringWindowToTop();
    }
    const auto form = boost::make_shared<CConflictMeetingForm>(context);
    known = form;
    form->BuildUI();
    form->SetData(items);
    form->Show();
}

} // namespace

bool IConflictMeetingFormAction::HasConflictMeeting(const context_ptr& context, int start, int end,
                                                    const std::string& meetingId) {
    // The same search as in ShowForm with times, so it is true when that would have something to
    // list.
    return !MeetingConflicts::Find(context, start, end, meetingId).empty();
}

void IConflictMeetingFormAction::ShowForm(const context_ptr& context, const std::string& meetingId) {
    Show(context, meetingId, MeetingConflicts::Find(context, meetingId));
}

void IConflictMeetingFormAction::ShowForm(const context_ptr& context, int start, int end,
                                          const std::string& meetingId) {
    // Both overloads use the same key: a window opened by one is reused by the other, with the new
    // list.
    Show(context, meetingId, MeetingConflicts::Find(context, start, end, meetingId));
}

} // namespace Varnu::UI
