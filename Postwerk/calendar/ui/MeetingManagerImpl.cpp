#include "Postwerk/calendar/ui/MeetingManagerImpl.h"

#include "Postwerk/calendar/send/MeetingMail.h"

namespace Varnu::PluginNS {

void CMeetingManagerImpl::ReplyMeeting(const std::string& id, ical_response_type_t answer) {
    if (const auto meeting = GetMeeting(id))
        MeetingMail::SendReply(*meeting, answer);
}

// TODO: these three wait for the compose window's panels.
void CMeetingManagerImpl::UpdateMeeting(const std::string&) {}
void CMeetingManagerImpl::CancelMeeting(const std::string&) {}
void CMeetingManagerImpl::UpdateAppointment(const std::string&) {}

} // namespace Varnu::PluginNS
