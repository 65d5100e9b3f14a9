#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "platform/viewkit/Object.h"

#include <vector>

namespace Varnu::PluginNS {

// The left of the calendar page: the small month, which leads the page, the buttons for new entries and
// reminders, and the list of the chosen day. UI thread.
class ICalendarViewLeftAction : public CBaseContextObject {
public:
    using marks_t = std::vector<std::vector<bool>>; // by row and column

    static boost::shared_ptr<ICalendarViewLeftAction> CreateNew(ZQ::UI::IUIObject* root);

    virtual void SelectDateCell(int row, int column) = 0;
    virtual void BackToToday() = 0;
    virtual void GotoNextMonth() = 0;
    virtual void GotoPreviousMonth() = 0;
    virtual void GetCurrentMonth(int& year, int& month) = 0;
    // Which days have a dot; those that the marks don't reach stay as they are.
    virtual void SetCellsStyle(const marks_t& marks) = 0;
};

} // namespace Varnu::PluginNS
