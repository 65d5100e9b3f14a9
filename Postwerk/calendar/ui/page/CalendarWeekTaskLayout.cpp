/*
 * Spreads the bars of a week over lanes in two ways. BuildSortrByTime keeps a bit mask of taken
 * days for each lane and puts each item in the first that fits; Build fills one lane after another
 * from the columns. Both add to the lanes they are given without clearing them, and leave the
 * collected items as they are.
 */
#include "Postwerk/calendar/ui/page/CalendarWeekTaskLayout.h"

#include <boost/make_shared.hpp>

#include <algorithm>

namespace Varnu {
namespace {

// A bit for each day that the item covers.
unsigned DaysOf(const cellItemInfo_t& item) {
    // Column 5 with a span of 4 is cut to 2 days: (1 << 2) - 1 is 3, and shifted by 5 it sets bits
    // 5 and 6.
    const int span = std::clamp(item.span, 0, CCalendarWeekTaskLayout::kDays - item.startColumn);
    return ((1u << span) - 1) << item.startColumn;
}

lane_t& LaneAt(std::vector<lane_t>& lanes, std::size_t index) {
    lanes.resize(std::max(lanes.size(), index + 1));
    return lanes[index];
}

} // namespace

void CCalendarWeekTaskLayout::AddItem(int startColumn, int span, const std::string& id,
                                      const PluginNS::task_ptr& task, int rank) {
    const auto item = boost::make_shared<cellItemInfo_t>(cellItemInfo_t{startColumn, span, id, task, rank});
    // Throws for a column outside 0 to 6, before the item gets into either collection.
    m_byColumn.at(startColumn).push_back(item);
    if (task)
        m_withTask.push_back(item);
}

void CCalendarWeekTaskLayout::BuildSortrByTime(int, std::vector<lane_t>& lanes) const {
    lane_t items = m_withTask;
    std::ranges::sort(items, {}, [](const auto& item) {
        return std::tuple(item->rank, item->task->GetStartTime(), item->span, std::string_view(item->id));
    });
    // No screen shows that many. The last one takes all that lie beyond, of which the person sees that there
    // are more; a stranger can fill a week with thousands.
    constexpr std::size_t kMostLanes = 100;
    std::vector<unsigned> taken;
    for (const auto& item : items) {
        const unsigned days = DaysOf(*item);
        // With days 0 to 2 in lane 0 (mask 7) and day 0 in lane 1 (mask 1), an item on day 3 (mask
        // 8) goes to lane 0, whose mask becomes 15.
        auto lane = std::ranges::find_if(taken, [&](unsigned others) { return days && !(others & days); });
        if (lane == taken.end())
            lane = taken.size() < kMostLanes ? taken.insert(lane, 0) : lane - 1;
        *lane |= days;
        LaneAt(lanes, lane - taken.begin()).push_back(item);
    }
    // Items came in by rank and time, so a later column may have been placed first.
    for (lane_t& lane : lanes)
        std::ranges::sort(lane, {}, &cellItemInfo_t::startColumn);
}

void CCalendarWeekTaskLayout::Build(std::vector<lane_t>& lanes) const {
    auto waiting = m_byColumn;
    for (lane_t& items : waiting)
        std::ranges::stable_sort(items, {}, &cellItemInfo_t::span); // taken from the end
    for (std::size_t lane = 0; !std::ranges::all_of(waiting, &lane_t::empty); ++lane)
        for (int column = 0; column < kDays;) {
            lane_t& items = waiting[column];
            if (items.empty()) {
                ++column;
                continue;
            }
            LaneAt(lanes, lane).push_back(items.back());
            // At least 1, or an item without a span would share its column with the next one in
            // this lane.
            column += std::clamp(items.back()->span, 1, kDays);
            items.pop_back();
        }
}

std::vector<lane_t> TestCCalendarWeekTaskLayout() {
    // Build makes four lanes of these, by id: 1 and 4; 2, 3 and 8; 6; 5 and 7.
    constexpr std::pair<int, int> kBars[] = {{0, 3}, {0, 1}, {1, 4}, {3, 3}, {3, 1}, {3, 2}, {4, 3}, {5, 2}};
    CCalendarWeekTaskLayout layout;
    for (int id = 0; const auto& [column, span] : kBars)
        layout.AddItem(column, span, std::to_string(++id));
    std::vector<lane_t> lanes;
    layout.Build(lanes);
    return lanes;
}

} // namespace Varnu
