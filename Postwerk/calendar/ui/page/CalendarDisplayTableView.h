#pragma once

#include "Postwerk/calendar/model/MeetingManager.h"
#include "platform/viewkit/Object.h"

namespace Varnu::UI {

// Which days the meeting list shows.
enum meeting_list_mode_t : int {
    meetings_today,
    meetings_next_days,  // the six days after today
    meetings_next_weeks, // from then until the thirtieth
    meetings_past,       // the thirty days before today, the latest first
    meetings_chosen_day,
    meetings_given,
};

// An account's meetings in a table, a section for each day. A click opens a row, and closes it again. It
// follows the account's changes, unless it was handed its meetings. UI thread.
class ICalendarDisplayTableViewAction : public CBaseContextObject {
public:
    static boost::shared_ptr<ICalendarDisplayTableViewAction> CreateNew();

    virtual void Attach(ZQ::UI::IUIObject* table) = 0;
    virtual void SetTypeFilter(int mode) = 0; // one of the first four
    virtual void SetFilterDate(int time) = 0;
    virtual void SetDisplayData(const PluginNS::show_list_t& items) = 0; // after SetContext
};

} // namespace Varnu::UI
