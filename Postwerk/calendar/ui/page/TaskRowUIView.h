#pragma once

#include "DllUIWrapper/controls/CalendarViewWrapper.h"
#include "Postwerk/calendar/ui/page/TaskInfoWrapper.h"

namespace Varnu::PluginNS {

// The bars over one week of the month view, in as many lanes as fit. A day on which a bar without room starts
// shows an arrow. UI thread.
class ITaskRowUIViewAction : public CBaseContextObject {
public:
    static boost::shared_ptr<ITaskRowUIViewAction> CreateNew(ZQ::UI::IUIObject* rowCell);

    virtual void SetPosition(int row, UI::CCalendarViewWrapper* grid) = 0; // the grid must outlive the row
    virtual void SetTaskList(int weekStart, const task_list_t& tasks) = 0;
    virtual void SetSelectId(const task_selection_t& selection) = 0;
};

} // namespace Varnu::PluginNS
