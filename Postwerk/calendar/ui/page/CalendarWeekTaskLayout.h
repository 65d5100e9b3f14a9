#pragma once

#include "Postwerk/calendar/ui/page/TaskInfoWrapper.h"

#include <array>

namespace Varnu {

// One bar of a week.
struct cellItemInfo_t {
    int startColumn = 0;
    int span = 1; // days; what lies beyond the week doesn't count
    std::string id;
    PluginNS::task_ptr task;
    int rank = 0;
};
using lane_t = std::vector<boost::shared_ptr<cellItemInfo_t>>;

// Spreads the bars of one week over lanes in which none covers another. Every lane runs from left to right.
class CCalendarWeekTaskLayout {
public:
    static constexpr int kDays = 7;

    void AddItem(int startColumn, int span, const std::string& id, const PluginNS::task_ptr& task = nullptr,
                 int rank = 0);

    // The items that have a task, by their rank and start: each takes the first lane that has room for it.
    void BuildSortrByTime(int weekStart, std::vector<lane_t>& lanes) const;
    // All items, lane after lane: at each free column the longest that starts there.
    void Build(std::vector<lane_t>& lanes) const;

private:
    std::array<lane_t, kDays> m_byColumn;
    lane_t m_withTask;
};

// Lays a fixed week of eight bars out.
std::vector<lane_t> TestCCalendarWeekTaskLayout();

} // namespace Varnu
