/*
 * Turns the occurrences of one week into bars and packs them into lanes, of which it draws as many
 * as the panel is high enough for. SetTaskList cuts the occurrences to columns, ranks their
 * meetings and keeps all lanes in m_lanes. __ShowLanes then draws the first of them and sets the
 * arrows from the rest, so a new height needs only __ShowLanes. The grid position is just stored,
 * so it has to be set before the tasks for the arrows to be right at once.
 */
#include "Postwerk/calendar/ui/page/TaskRowUIView.h"

#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/ui/page/OneRowLinearLayoutView.h"
#include "Postwerk/calendar/ui/reminder/Reminders.h"

#include <boost/make_shared.hpp>

#include <map>
#include <ranges>

namespace Varnu::PluginNS {
namespace {

constexpr int kDays = CCalendarWeekTaskLayout::kDays;

// With seven days this is 14 places: two bars of a whole week still pass, one more place doesn't.
constexpr int kMostPlaces = 2 * kDays;

bool IsEndless(const CTaskInfoWrapper& task) {
    constexpr int kMonth = 31 * LocalDays::kSeconds;
    // Widened first, as the difference of two ints can overflow. Exactly 31 days is not endless
    // yet.
    return std::int64_t(task.GetEndTime()) - task.GetStartTime() > kMonth;
}

// A day has room for a few bars. Anybody can invite the person to all days there are, or make a series so
// long that was agreed to. That must hide nothing of the person's own, nor what a friend asks for. The places
// are the days of the week that the meeting's bars cover, each as often as they do.
int RankOf(const meeting_info_ptr& meeting, int places) {
    if (meeting->IsAppointment() || (meeting->IsOwn() && !meeting->IsOnlyToldOf()))
        return 0;
    // Stands before the question of agreement, so even an accepted meeting comes last once it
    // covers too much.
    if (places > kMostPlaces)
        return 5;
    if (UI::Reminders::IsAgreedTo(meeting))
        return 0;
    const std::string& inviter = meeting->GetInviter();
    const bool isFriends =
        IsFriend(meeting->GetContext(), inviter.empty() ? meeting->GetOrganizer() : inviter);
    // Friends get 1 or 2, others 3 or 4; the higher one is for more than half a week. With four
    // places (4 > 7 / 2) a stranger's meeting gets 4 and a friend's 2.
    return (isFriends ? 1 : 3) + (places > kDays / 2);
}

class CTaskRowUIView : public ITaskRowUIViewAction {
public:
    explicit CTaskRowUIView(ZQ::UI::IUIObject* rowCell) {
        m_panel.Attach(rowCell->FindChild("task_list_panel"));
        m_panel.SetOnSizeChanged([this] {
            if (__LanesToShow() != m_laneViews.size())
                __ShowLanes();
        });
    }

    void SetPosition(int row, UI::CCalendarViewWrapper* grid) override {
        m_row = row;
        m_grid = grid;
    }

    void SetTaskList(int weekStart, const task_list_t& tasks) override {
        m_sunday = LocalDays::Of(weekStart);
        std::vector<cellItemInfo_t> bars;
        std::map<meeting_info_ptr, int> places, ranks;
        for (const task_ptr& task : tasks) {
            // The end is exclusive: what ends at midnight must not reach into the next day.
            // Without a length the start itself counts, or a midnight start would slip to the day
            // before.
            const int lastMoment =
                task->GetEndTime() > task->GetStartTime() ? task->GetEndTime() - 1 : task->GetStartTime();
            const int first = std::max(LocalDays::Of(task->GetStartTime()) - m_sunday, 0);
            const int last = LocalDays::Of(lastMoment) - m_sunday;
            if (first >= kDays || last < first)
                continue;
            // The span isn't cut at the end of the week. From column 5 to day 9 it is 5, while
            // only min(10, 7) - 5 = 2 places are counted.
            bars.push_back({first, last - first + 1, task->GetTaskId(), task});
            places[task->GetRawInfo()] +=
                IsEndless(*task) ? kMostPlaces + 1 : std::min(last + 1, kDays) - first;
        }
        // A rank needs the meeting's total, so it has to wait until all bars are counted.
        for (const auto& [meeting, count] : places)
            ranks[meeting] = RankOf(meeting, count);
        CCalendarWeekTaskLayout layout;
        for (const cellItemInfo_t& bar : bars)
            layout.AddItem(bar.startColumn, bar.span, bar.id, bar.task, ranks[bar.task->GetRawInfo()]);
        m_lanes.clear();
        layout.BuildSortrByTime(weekStart, m_lanes);
        __ShowLanes();
    }

    void SetSelectId(const task_selection_t& selection) override {
        // Kept as well, because __ShowLanes makes new lane views and hands it to them.
        m_selection = selection;
        for (COneRowLinearLayoutView& lane : m_laneViews)
            lane.SetSelectId(selection);
    }

private:
    std::size_t __LanesToShow() const {
        const int height = m_panel.GetControl() ? m_panel.GetControl()->GetRect().height : 0;
        return std::min<std::size_t>(std::max(height - 6, 0) / COneRowLinearLayoutView::GetHeight(),
                                     m_lanes.size());
    }

    // The rank only tells what has a place in the first lanes. There, a day reads from morning to evening.
    std::vector<lane_t> __SortByTime(std::size_t count) const {
        // Packs only the chosen lanes again, this time without ranks. m_lanes keeps its ranked
        // order, from which another height chooses anew.
        CCalendarWeekTaskLayout layout;
        for (const lane_t& items : m_lanes | std::views::take(count))
            for (const auto& item : items)
                layout.AddItem(item->startColumn, item->span, item->id, item->task);
        std::vector<lane_t> lanes;
        layout.BuildSortrByTime(0, lanes);
        return lanes;
    }

    void __ShowLanes() {
        const std::size_t shown = __LanesToShow();
        m_panel.RemoveAndFreeAll();
        m_laneViews.clear();
        for (const lane_t& items : __SortByTime(shown)) {
            COneRowLinearLayoutView& lane = m_laneViews.emplace_back(GetContext());
            lane.Init();
            lane.Set(items, m_sunday, m_selection);
            m_panel.AddChild(lane.GetControl());
        }
        std::array<bool, kDays> hasMore{};
        // Marks each day that an undrawn bar covers. The span is cut here, or column 5 with span 5
        // would write past the array.
        for (const lane_t& items : m_lanes | std::views::drop(shown))
            for (const auto& item : items) // each of its days would look free
                std::fill_n(hasMore.begin() + item->startColumn,
                            std::min(item->span, kDays - item->startColumn), true);

        for (int column = 0; m_grid && column < kDays; ++column)
            if (ZQ::UI::IUIObject* const cell = m_grid->GetCellView(m_row, column))
                if (ZQ::UI::IUIObject* const arrow = cell->FindChild("arrow"))
                    arrow->SetVisible(hasMore[column]);
    }

    UI::CControlPanel m_panel;
    // A list, so that adding a lane doesn't move those already made.
    std::list<COneRowLinearLayoutView> m_laneViews;
    task_selection_t m_selection;
    std::vector<lane_t> m_lanes;
    int m_sunday = 0;
    int m_row = -1;
    UI::CCalendarViewWrapper* m_grid = nullptr;
};

} // namespace

boost::shared_ptr<ITaskRowUIViewAction> ITaskRowUIViewAction::CreateNew(ZQ::UI::IUIObject* rowCell) {
    return boost::make_shared<CTaskRowUIView>(rowCell);
}

} // namespace Varnu::PluginNS
