#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <string>

namespace Varnu::UI {

// The window with all due reminders of an account, as its table sees it. UI thread.
class ICalendarAlarmFormAction {
public:
    // While it is open it is raised. One that the person has asked for closes those of the other accounts;
    // any other leaves them the keyboard.
    static void ShowForm(const boost::shared_ptr<CEMailContext>& context, bool isAskedFor = true);

    virtual ~ICalendarAlarmFormAction() = default;
    virtual void SetSelectId(const std::string& meetingId) = 0;
    virtual void SetAlarmCount(int count) = 0;
    virtual void CloseForm() = 0;
};

} // namespace Varnu::UI
