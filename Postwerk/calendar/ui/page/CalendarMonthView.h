#pragma once

#include "Postwerk/calendar/ui/page/CalendarViewLeft.h"

namespace Varnu::PluginNS {

// The right of the calendar page: six weeks with the bars of their entries. It follows the account's changes;
// with another account it is empty until it is refreshed. UI thread.
class ICalendarMonthViewAction : public CBaseContextObject {
public:
    static boost::shared_ptr<ICalendarMonthViewAction> CreateNew(ZQ::UI::IUIObject* root);

    virtual void SetMonth(int year, int month) = 0;
    // Neither changes the month.
    virtual void SelectDateCell(int row, int column) = 0;
    virtual void BackToToday() = 0;
    // It is told on which days an entry starts.
    virtual void BindLeftView(const boost::shared_ptr<ICalendarViewLeftAction>& left) = 0;
    virtual void Refresh() = 0;
};

} // namespace Varnu::PluginNS
