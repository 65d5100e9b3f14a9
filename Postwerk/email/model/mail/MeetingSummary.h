#pragma once

#include "Postwerk/email/model/Forward.h"

#include <optional>
#include <string>

namespace Varnu::PluginNS {

// What the list says of a meeting in the place of its invitation's text.
struct meeting_summary_t {
    struct member_t {
        std::string address;
        std::string result; // "ACCEPTED", "DECLINED", "TENTATIVE" or "NEEDS-ACTION"
    };

    std::string method;
    std::string organizer;
    int mailId = 0; // of the latest invitation, 0 when none is known
    std::vector<member_t> members;
    std::string time; // on one line
};

// The account's meeting manager derives from this. UI thread.
class IMeetingSummaries {
public:
    virtual ~IMeetingSummaries() = default;
    virtual std::optional<meeting_summary_t> GetMeetingSummary(const std::string& meetingId) = 0;
};

// Nothing unless the mail is an organizer's invitation to a meeting that the calendar knows.
std::optional<std::string> SummarizeInvitation(CEMailInfo& mail);

// Whether the mail tells another organizer of such a meeting whether its sender comes.
bool AnswersInvitation(CEMailInfo& mail);

} // namespace Varnu::PluginNS
