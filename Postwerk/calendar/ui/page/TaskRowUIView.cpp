#include "Postwerk/calendar/ui/page/TaskRowUIView.h"

#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/ui/page/OneRowLinearLayoutView.h"
#include "Postwerk/calendar/ui/reminder/Reminders.h"

#include <boost/make_shared.hpp>

#include <ranges>

namespace Varnu::PluginNS {
namespace {

constexpr int kDays = CCalendarWeekTaskLayout::kDays;

// A day has room for a few bars. Anybody can invite the person to all days there are, which must hide nothing
// that the person has agreed to, nor what a friend asks for.
int RankOf(const CTaskInfoWrapper& task) {
    constexpr int kMonth = 31 * LocalDays::kSeconds;
    const bool isEndless = std::int64_t(task.GetEndTime()) - task.GetStartTime() > kMonth;
    return UI::Reminders::IsAgreedTo(task.GetRawInfo()) ? 0 : isEndless ? 2 : 1;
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
        CCalendarWeekTaskLayout layout;
        for (const task_ptr& task : tasks) {
            const int lastMoment =
                task->GetEndTime() > task->GetStartTime() ? task->GetEndTime() - 1 : task->GetStartTime();
            const int first = std::max(LocalDays::Of(task->GetStartTime()) - m_sunday, 0);
            const int last = LocalDays::Of(lastMoment) - m_sunday;
            if (first < kDays && last >= first)
                layout.AddItem(first, last - first + 1, task->GetTaskId(), task, RankOf(*task));
        }
        m_lanes.clear();
        layout.BuildSortrByTime(weekStart, m_lanes);
        __ShowLanes();
    }

    void SetSelectId(const task_selection_t& selection) override {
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
        for (const lane_t& items : m_lanes | std::views::drop(shown))
            for (const auto& item : items)
                hasMore[item->startColumn] = true;

        for (int column = 0; m_grid && column < kDays; ++column)
            if (ZQ::UI::IUIObject* const cell = m_grid->GetCellView(m_row, column))
                if (ZQ::UI::IUIObject* const arrow = cell->FindChild("arrow"))
                    arrow->SetVisible(hasMore[column]);
    }

    UI::CControlPanel m_panel;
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
