/*
 * Checks how bars that span columns of a week are packed into lanes. ByTime numbers the bars from
 * 1 and feeds them to a fresh layout, and Ids flattens the resulting lanes into text. So "31|2|"
 * means that bars 3 and 1 share the first lane and bar 2 has the second.
 */
#include "Postwerk/calendar/ui/page/CalendarWeekTaskLayout.h"

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

using namespace Varnu;
using namespace Varnu::PluginNS;

namespace {

struct Bar {
    int column, span, hour;
};

std::string Ids(const std::vector<lane_t>& lanes) {
    std::string text;
    for (const lane_t& lane : lanes) {
        for (const auto& item : lane)
            text += item->id;
        text += "|";
    }
    return text;
}

std::string ByTime(const std::vector<Bar>& bars) {
    const auto meeting =
        CEMailMeetingInfo::CreateNew(nullptr, boost::make_shared<EMailNS::CEMailMeetingBean>());
    CCalendarWeekTaskLayout layout;
    for (int id = 0; const Bar& bar : bars)
        layout.AddItem(bar.column, bar.span, std::to_string(++id),
                       boost::make_shared<CTaskInfoWrapper>(meeting, (bar.column * 24 + bar.hour) * 3600));
    std::vector<lane_t> lanes;
    layout.BuildSortrByTime(0, lanes);
    return Ids(lanes);
}

TEST(WeekLayout, ByTimeEachBarTakesTheFirstLaneWithRoom) {
    EXPECT_EQ(ByTime({}), "");
    // By start time: 2 opens lane one (column 0), 1 lane two (0 to 2), 3 fits lane one (1 to 4), 5
    // lane two, 4 and 6 open new lanes, 7 fits lane two, 8 lane one.
    EXPECT_EQ(
        ByTime({{0, 3, 9}, {0, 1, 8}, {1, 4, 8}, {3, 3, 9}, {3, 1, 8}, {3, 2, 12}, {4, 3, 8}, {5, 2, 8}}),
        "238|157|4|6|");
    EXPECT_EQ(ByTime({{2, 2, 8}, {2, 1, 8}}), "2|1|");
    EXPECT_EQ(ByTime({{2, 40'000, 8}, {6, 1, 8}, {0, 2, 8}}), "31|2|");
}

// Which the calendar would search for each of them, at every look.
TEST(WeekLayout, ThousandsAtOnceTakeNoThousandLanes) {
    const std::string lanes = ByTime(std::vector<Bar>(999, {0, 7, 8}));
    EXPECT_EQ(std::ranges::count(lanes, '|'), 100);
    // Digits of the ids 1 to 999 plus 100 separators, so no bar is dropped.
    EXPECT_EQ(lanes.size(), 9u + 2 * 90 + 3 * 900 + 100) << "each keeps a place";
}

TEST(WeekLayout, ByColumnTheLongestComesFirst) {
    EXPECT_EQ(Ids(TestCCalendarWeekTaskLayout()), "14|238|6|57|");
}

} // namespace
