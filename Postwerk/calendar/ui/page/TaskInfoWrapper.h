#pragma once

#include "Postwerk/calendar/model/EMailMeetingInfo.h"

namespace Varnu::PluginNS {

class CTaskInfoWrapper;
using task_ptr = boost::shared_ptr<CTaskInfoWrapper>;
using task_list_t = std::vector<task_ptr>;
using task_selection_t = std::pair<std::string, int>; // meeting id and start

// One occurrence of a meeting on the calendar page.
class CTaskInfoWrapper {
public:
    CTaskInfoWrapper(const meeting_info_ptr& meeting, int start)
        : m_meeting(meeting)
        , m_start(start)
        , m_end(meeting->GetEndOf(start)) {}

    const std::string& GetTaskId() const { return m_meeting->GetMeetingId(); }
    std::string GetTitle() const { return m_meeting->GetSubjectOf(m_start); }
    int GetStartTime() const { return m_start; }
    int GetEndTime() const { return m_end; }
    const meeting_info_ptr& GetRawInfo() const { return m_meeting; }
    task_ptr Clone() const { return nullptr; } // it never changes, so it is shared instead

    // The program doesn't call what follows.
    int GetAlertAt() const { return m_meeting->GetAlertTime(); }

private:
    const meeting_info_ptr m_meeting;
    const int m_start, m_end;
};

} // namespace Varnu::PluginNS
