#pragma once

#include "DllUIWrapper/helper/NotifyItem.h"

#include <string>

namespace Varnu::PluginNS {

// What the parts of the calendar page tell each other. Both grids show the same month, so a cell names the
// same day in both. UI thread.
class CCalendarUINotificationManager {
public:
    NOTIFY_ITEM(onMonthChanged, void());
    NOTIFY_ITEM(onTaskSelected, void(std::string meetingId, int start)); // ("", 0): none
    NOTIFY_ITEM(onDateSelected, void(int row, int column));
    NOTIFY_ITEM(onBackToToday, void());
    NOTIFY_ITEM(onSwitchMonth, void(bool next));
    NOTIFY_ITEM(onNextDay, void()); // midnight has passed
};

} // namespace Varnu::PluginNS

namespace G {

inline Varnu::PluginNS::CCalendarUINotificationManager* CalendarUINotificationManager() {
    static Varnu::PluginNS::CCalendarUINotificationManager hub;
    return &hub;
}

} // namespace G
