#pragma once

#include "Postwerk/calendar/ui/compose/RuleItems.h"
#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

#include <functional>

namespace Varnu::PluginNS {

// The reminders that a meeting can be given.
struct CAlertTable {
    enum unit_t : int { none, minutes, hours, days };
    struct entry_t {
        int amount;
        unit_t unit;
    };

    static constexpr entry_t kEntries[] = {{0, none},     {5, minutes}, {10, minutes}, {15, minutes},
                                           {30, minutes}, {1, hours},   {2, hours},    {6, hours},
                                           {12, hours},   {18, hours},  {1, days},     {2, days}};
    static constexpr int kUsual = 3;
};

// A meeting as a draft keeps it, by the person's clock: dates as 2016-03-05, times as 09:30.
struct calendar_context_t {
    std::string startdate, starttime;
    std::string enddate, endtime; // of whole days the last one itself
    std::string address;          // the place
    int alertIndex = 0;
    bool fullDay = false;
    bool bHasRule = false;
    rule_record_t rule;

    bool operator==(const calendar_context_t&) const = default;
};

struct calendar_check_result_t {
    enum code_t : int { fine, ends_too_early, lies_in_the_past, format_error, has_conflicts };

    code_t code = fine;
    std::function<void()> action = {}; // shows the conflicts
};

// A meeting travels in a draft as an attachment: its record in the place of a path, and once it is checked
// its iCalendar text as the content. UI thread.
class IEMailCalendarFormat {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;
    using part_ptr = boost::shared_ptr<CDraftAttachmentInfo>;

    static bool Load(calendar_context_t& meeting, const std::string& json); // false changes nothing
    static std::string Save(const calendar_context_t& meeting);
    // Whether both say the same; either may be null.
    static bool CompareCalendar(const part_ptr& first, const part_ptr& second);
    // False for an unknown meeting, and for a rule that the recurrence dialog can't say.
    static bool ConvertMeeting2Json(const context_ptr& context, const std::string& meetingId,
                                    std::string& json);
    // Whether a stored meeting's record has all days of its series. The dialog knows fewer rules than other
    // programs write.
    static bool KeepsSeries(CEMailMeetingInfo& stored, const std::string& json);
    // Writes the part's content, with the draft's subject and recipients and the words of `html`, unless the
    // meeting ends too early or can't be read.
    static calendar_check_result_t CheckAndSetCalendar(const context_ptr& context, const draft_ptr& draft,
                                                       const part_ptr& part, const std::string& html);
};

} // namespace Varnu::PluginNS
