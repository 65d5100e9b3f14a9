#include "Postwerk/calendar/model/MeetingConflicts.h"

#include "Postwerk/calendar/model/LocalDays.h"

namespace Varnu::PluginNS::MeetingConflicts {

show_list_t Find(const boost::shared_ptr<CEMailContext>& context, int start, int end,
                 const std::string& ownId) {
    const auto manager = CMeetingManager::Of(context);
    show_list_t items = manager ? manager->GetDisplayMeetingList(start, end) : show_list_t();
    std::erase_if(items, [&](const auto& item) { return item.meeting->GetMeetingId() == ownId; });
    return items;
}

show_list_t Find(const boost::shared_ptr<CEMailContext>& context, const std::string& meetingId) {
    const auto manager = CMeetingManager::Of(context);
    const auto meeting = manager ? manager->GetMeeting(meetingId) : nullptr;
    if (!meeting)
        return {};
    const int first = meeting->GetStartTime();
    const int horizon = LocalDays::ClampTime(std::int64_t(first) + 30 * LocalDays::kSeconds);
    show_list_t items;
    for (const int start : meeting->GetStartTimes(first, horizon))
        std::ranges::move(Find(context, start, meeting->GetEndOf(start), meetingId), back_inserter(items));
    return items;
}

} // namespace Varnu::PluginNS::MeetingConflicts
