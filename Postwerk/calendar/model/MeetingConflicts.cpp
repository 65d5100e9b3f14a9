#include "Postwerk/calendar/model/MeetingConflicts.h"

#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/store/MeetingIds.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace Varnu::PluginNS::MeetingConflicts {

show_list_t Find(const boost::shared_ptr<CEMailContext>& context, int start, int end,
                 const std::string& ownId) {
    const auto manager = CMeetingManager::Of(context);
    show_list_t items = manager ? manager->GetDisplayMeetingList(start, end) : show_list_t();
    std::erase_if(items,
                  [own = MeetingIds::UidOf(ownId)](const auto& item) { // another sender may tell of it, too
                      return MeetingIds::UidOf(item.meeting->GetMeetingId()) == own;
                  });
    return items;
}

show_list_t Find(const boost::shared_ptr<CEMailContext>& context, const std::string& meetingId) {
    const auto manager = CMeetingManager::Of(context);
    const auto meeting = manager ? manager->GetMeeting(meetingId) : nullptr;
    if (!meeting)
        return {};
    const int first = meeting->GetStartTime();
    const int horizon = LocalDays::ClampTime(std::int64_t(first) + 30 * LocalDays::kSeconds);
    std::vector<std::pair<int, int>> spans; // those that overlap are one
    for (const int start : meeting->GetStartTimes(first, horizon)) {
        const int end = meeting->GetEndOf(start);
        if (!spans.empty() && start < spans.back().second)
            spans.back().second = std::max(spans.back().second, end);
        else
            spans.emplace_back(start, end);
    }
    // A stranger's invitation may have thousands, and the person waits.
    constexpr std::size_t kMost = 1000;
    spans.resize(std::min(spans.size(), kMost));
    show_list_t items;
    for (const auto& [start, end] : spans)
        if (items.size() < kMost)
            std::ranges::move(Find(context, start, end, meetingId), back_inserter(items));
    return items;
}

} // namespace Varnu::PluginNS::MeetingConflicts
