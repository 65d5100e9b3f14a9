#include "DllUIWrapper/controls/CalendarViewWrapper.h"

#include "DllUIWrapper/helper/TimeHelper.h"

namespace Varnu::UI {

int CCalendarViewWrapper::GetDay(int row, int column) const {
    int day = 0;
    m_action(&Action::GetDay, row, column, &day);
    return TimeHelper::LocalToUtcTime(day);
}

} // namespace Varnu::UI
