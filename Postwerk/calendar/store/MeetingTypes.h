#pragma once

#include <string>

namespace Varnu::PluginNS {

// The person's answer to an invitation.
enum ical_response_type_t : int {
    ical_response_accepted,
    ical_response_tentative,
    ical_response_declined,
    ical_response_needs_action,
};

namespace EMailNS {

enum meeting_flag_t : int {
    meeting_flag_normal,   // it stands, and its reminder is still due
    meeting_flag_deleted,  // cancelled, declined or deleted
    meeting_flag_reminded, // its reminder has been shown
    meeting_flag_junk,     // only mail in Junk tells of it
    meeting_flag_trash,    // mail in the trash alone has told of it before anything else did
};

constexpr bool IsOff(int flag) {
    return flag == meeting_flag_deleted || flag == meeting_flag_junk || flag == meeting_flag_trash;
}

enum meeting_type_t : int { meeting_type_invitation, meeting_type_appointment };

// An attendee's column "required".
enum attendee_role_t : int {
    attendee_required,
    attendee_optional,
    attendee_unlisted, // the account itself, where the invitation doesn't name it
};

// How far the person's answer has come.
enum response_syncflag_t : int {
    response_sync_none = 0,
    response_sync_failed = 2,
    response_sync_recorded = 3,
    response_sync_denied = 4, // a "yes" that the organizer, who has said "no" since, may not know yet
};

// What a meeting row holds beyond its iCalendar text.
struct CalendarContext {
    int linkEmailId = 0;
    int type = meeting_type_invitation;
    std::string rawinfo;
};

} // namespace EMailNS
} // namespace Varnu::PluginNS
