#pragma once

#include "Postwerk/calendar/model/EMailMeetingInfo.h"

#include <functional>

namespace Varnu {

// Hands out the current account's due reminders, 30 more with each page. UI thread.
class ICalendarDataProvider {
public:
    using callback_t = std::function<void(bool isFull, PluginNS::meeting_list_t)>;

    virtual ~ICalendarDataProvider() = default;

    // The program doesn't call what follows.

    // All pages up to that one. It answers before it returns.
    virtual void AsyncLoadAlert(int page, int time, const callback_t& callback) = 0;
};

} // namespace Varnu

namespace G {
Varnu::ICalendarDataProvider* CalendarDataProvider();
}
