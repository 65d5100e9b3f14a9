/*
 * Collects the occurrences that overlap a time span or a stored meeting. SpansOf turns the
 * meeting's occurrences into ascending, disjoint spans; FindIn visits what lies between the first
 * start and the last end, and Overlaps picks what really meets a span. Has runs the same search
 * but stops at the first hit. Without a manager or a stored meeting the result is empty.
 */
#include "Postwerk/calendar/model/MeetingConflicts.h"

#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/store/MeetingIds.h"

#include <algorithm>
#include <vector>

namespace Varnu::PluginNS::MeetingConflicts {
namespace {

struct span_t {
    int start, end;
};
using spans_t = std::vector<span_t>; // ascending, and none overlaps another

spans_t SpansOf(const boost::shared_ptr<CEMailContext>& context, const std::string& meetingId) {
    const auto manager = CMeetingManager::Of(context);
    const auto meeting = manager ? manager->GetMeeting(meetingId) : nullptr;
    if (!meeting)
        return {};
    const int first = meeting->GetStartTime();
    const int horizon = LocalDays::ClampTime(std::int64_t(first) + 30 * LocalDays::kSeconds);
    spans_t spans;
    for (const int start : meeting->GetStartTimes(first, horizon)) {
        const int end = meeting->GetEndOf(start);
        // Merges occurrences that run into each other, which keeps the ends ascending for the
        // search in Overlaps: 10 to 12 and 11 to 13 become 10 to 13.
        if (!spans.empty() && start < spans.back().end)
            spans.back().end = std::max(spans.back().end, end);
        else
            spans.push_back({start, end});
    }
    return spans;
}

bool Overlaps(const CMeetingShowItem& item, const spans_t& spans) {
    // Only the first span that ends after the item's start can matter. With spans 10 to 11 and 14
    // to 15, an item from 11 to 12 is held against the second and doesn't reach it.
    const auto next = std::ranges::upper_bound(spans, item.start, {}, &span_t::end);
    return next != spans.end() &&
           (item.start >= next->start || item.meeting->GetEndOf(item.start) > next->start);
}

// Strangers' invitations may have countless dates, and the person waits: each is looked at only once.
show_list_t FindIn(const spans_t& spans, const boost::shared_ptr<CEMailContext>& context,
                   const std::string& ownId, std::size_t most) {
    show_list_t items;
    const auto manager = CMeetingManager::Of(context);
    if (!manager || spans.empty())
        return items;
    const std::string own = MeetingIds::UidOf(ownId); // another sender may tell of it, too
    manager->VisitOccurrences(spans.front().start, spans.back().end, [&](const CMeetingShowItem& item) {
        if (Overlaps(item, spans) && MeetingIds::UidOf(item.meeting->GetMeetingId()) != own)
            items.push_back(item);
        // False ends the visit once enough are found.
        return items.size() < most;
    });
    return items;
}

constexpr std::size_t kMost = 10'000; // that a list shows

} // namespace

show_list_t Find(const boost::shared_ptr<CEMailContext>& context, int start, int end,
                 const std::string& ownId) {
    return FindIn({{start, end}}, context, ownId, kMost);
}

show_list_t Find(const boost::shared_ptr<CEMailContext>& context, const std::string& meetingId) {
    return FindIn(SpansOf(context, meetingId), context, meetingId, kMost);
}

bool Has(const boost::shared_ptr<CEMailContext>& context, const std::string& meetingId) {
    return !FindIn(SpansOf(context, meetingId), context, meetingId, 1).empty();
}

} // namespace Varnu::PluginNS::MeetingConflicts
