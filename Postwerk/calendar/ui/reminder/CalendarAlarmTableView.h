#pragma once

#include "Postwerk/calendar/model/EMailMeetingInfo.h"
#include "Postwerk/calendar/ui/reminder/CalendarAlarmForm.h"
#include "platform/viewkit/Object.h"

#include <boost/weak_ptr.hpp>

#include <set>

namespace Varnu::UI {

// The table of an account's due reminders, in which the selected one is larger. It follows the clock and the
// account's changes, and has its window closed when the last reminder has gone. UI thread.
class ICalendarAlaramTableViewAction {
public:
    static boost::shared_ptr<ICalendarAlaramTableViewAction>
    CreateNew(const boost::shared_ptr<CEMailContext>& context);

    virtual ~ICalendarAlaramTableViewAction() = default;
    virtual void Attach(ZQ::UI::IUIObject* table,
                        const boost::weak_ptr<ICalendarAlarmFormAction>& window) = 0;
    // Always null: the window is told of the selection.
    virtual PluginNS::meeting_info_ptr GetSelectItem() { return nullptr; }
    virtual std::set<std::string> GetListedIds() const = 0; // of meetings
    virtual void RefreshUI() = 0;
};

} // namespace Varnu::UI
