#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

// The window that lists what overlaps a stored meeting, or one that is being written. A meeting has one
// window; a second request raises it. UI thread.
class IConflictMeetingFormAction {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;

    static bool HasConflictMeeting(const context_ptr& context, int start, int end,
                                   const std::string& meetingId);
    static void ShowForm(const context_ptr& context, const std::string& meetingId);
    static void ShowForm(const context_ptr& context, int start, int end, const std::string& meetingId);
};

} // namespace Varnu::UI
