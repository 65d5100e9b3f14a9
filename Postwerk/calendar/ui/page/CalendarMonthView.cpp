/*
 * The month view fills the grid's weeks with the entries of the account. SetMonth moves the grid,
 * __Load fetches the occurrences for the days it shows, and __Update deals them out to one row
 * view per week and tells the left view on which days something starts. Clicks and buttons go out
 * through the notification hub, and a chosen entry comes back through it to all weeks. As the
 * range is read from the grid, the grid must show the right month before anything is loaded.
 */
#include "Postwerk/calendar/ui/page/CalendarMonthView.h"

#include "DllUIWrapper/controls/TextView.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/ui/page/CalendarPageGrid.h"
#include "Postwerk/calendar/ui/page/CalendarUINotificationManager.h"
#include "Postwerk/calendar/ui/page/MeetingChanges.h"
#include "Postwerk/calendar/ui/page/OneDayTaskDisplayForm.h"
#include "Postwerk/calendar/ui/page/TaskRowUIView.h"

namespace Varnu::PluginNS {
namespace {

using ZQ::UI::IUIObject;

constexpr int kWeeks = UI::CCalendarViewWrapper::Rows, kDays = UI::CCalendarViewWrapper::Columns;

// Tells of the grid's rows; its days draw themselves.
class CRowBinder : public CFunctionObjectT<CRowBinder, ZQ::UI::IBuildUIViewCallback,
                                           boost::function<void(IUIObject*, int)>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void BindView(IUIObject*, int, int) override {}
    void SetCellText(IUIObject*, const wchar_t*) override {}
    void SetHeaderCellText(IUIObject*, const wchar_t*) override {}
    void BindRowView(IUIObject* rowCell, int row) override { _Call(rowCell, row); }
};

class CCalendarMonthView : public ICalendarMonthViewAction {
public:
    explicit CCalendarMonthView(IUIObject* root) {
        m_grid.Attach(root->FindChild("calendar_big"));
        m_grid.View().SetCallback(
            new CRowBinder([this](IUIObject* rowCell, int row) { BindRowView(rowCell, row); }));
        m_grid.View().ShowHeader(false);
        m_grid.SetBeforeChoosing(
            [this](int row, int column, bool leftClick) { __OnCell(row, column, leftClick); });

        const auto hub = G::CalendarUINotificationManager();
        m_title.Attach(root->FindChild("caption_title_time"));
        // The three buttons only fire notices and change nothing here; the month of this view
        // changes through SetMonth.
        m_today.Attach(root->FindChild("backtoday"), [hub] { hub->onBackToToday.Fire(); });
        m_previous.Attach(root->FindChild("month_left"), [hub] { hub->onSwitchMonth.Fire(false); });
        m_next.Attach(root->FindChild("month_right"), [hub] { hub->onSwitchMonth.Fire(true); });
        // Every week is told, not just the one clicked, because an entry may run over several
        // weeks and the earlier choice may lie in another. An empty id with start 0, as __OnCell
        // sends it, stands for no entry.
        m_taskSelected = hub->onTaskSelected.Add([this](const std::string& meetingId, int start) {
            for (const auto& week : m_weeks)
                week->SetSelectId({meetingId, start});
        });
    }
    // The row callback points to this object, so the grid must let go of it before the object is
    // gone.
    ~CCalendarMonthView() override { m_grid.View().SetCallback(nullptr); }

    // The grid is moved first, since both the title and the loading read their days from it.
    void SetMonth(int year, int month) override {
        m_grid.Behavior().SetCalendarMonth(year, month);
        // The first row may begin in the month before. If the 1st stands in column 3 of row 0,
        // that row ends with the 4th and row 1 begins with the 5th.
        const int inMonth = m_grid.View().GetDay(1, 0); // the second week always is
        m_title.SetText(
            MeetingTexts::Text("%d Y %d M", year, MeetingTexts::Text(TimeHelper::DateReturnMonth(inMonth))));
        Refresh();
    }
    void SelectDateCell(int row, int column) override {
        m_grid.SelectDay(m_grid.View().GetDay(row, column), false);
    }
    void BackToToday() override { m_grid.SelectDay(TimeHelper::Now(), false); }
    void BindLeftView(const boost::shared_ptr<ICalendarViewLeftAction>& left) override { m_left = left; }
    void Refresh() override { __Update(__Load()); }

private:
    // A row can be bound more than once, and its user data shows that it already has its week.
    // Without this check m_weeks would grow with each binding. The order of m_weeks matters too:
    // __Update takes it as the order of the weeks from the top. The row only points to its week;
    // m_weeks owns it.
    void BindRowView(IUIObject* rowCell, int row) {
        if (rowCell->GetUserData())
            return;
        const auto& week = m_weeks.emplace_back(ITaskRowUIViewAction::CreateNew(rowCell));
        week->SetPosition(row, &m_grid.View());
        rowCell->SetUserData(week.get());
    }

    // The empty update removes the old account's bars and marks at once; loading the new ones is
    // left to Refresh.
    void _OnContextChanged() override {
        m_changes.Follow(GetContext());
        for (const auto& week : m_weeks)
            week->SetContext(GetContext());
        __Update({});
    }

    void __OnCell(int row, int column, bool leftClick) {
        IUIObject* const cell = m_grid.View().GetCellView(row, column);
        // The day's own list opens only by a left click on a day whose arrow is showing. Either
        // click then takes the choice off any entry.
        if (IUIObject* const arrow = cell->FindChild("arrow"); leftClick && arrow && arrow->GetVisible() == 1)
            COneDayTaskDisplayFormAciton::Show(GetContext(), m_grid.View().GetDay(row, column), cell);
        G::CalendarUINotificationManager()->onTaskSelected.Fire("", 0);
    }

    // A change counts when its meeting is on display, which it may just have left, or is to be.
    void __FollowChanges(const CMeetingChanges::ids_t& changed) {
        const auto isChanged = [&](const std::string& id) { return changed.contains(id); };
        // The list is loaded before the test, since a new or moved entry is found only there,
        // while one that was deleted or moved away is found only in m_shownIds. If it counts, the
        // same list is drawn and nothing is loaded twice.
        const task_list_t tasks = __Load();
        if (std::ranges::any_of(m_shownIds, isChanged) ||
            std::ranges::any_of(tasks, isChanged, &CTaskInfoWrapper::GetTaskId))
            __Update(tasks);
    }

    // From here on days are counted as local day numbers, so that adding 1 gives the next day even
    // where the clocks change and a day does not have 24 hours.
    int __FirstDay() { return LocalDays::Of(m_grid.View().GetDay(0, 0)); }

    // The range runs from the start of the first cell to the start of the day after the last. Each
    // occurrence becomes a task of its own, so a repeated meeting appears several times with the
    // same id. Without a manager the list is empty.
    task_list_t __Load() {
        task_list_t tasks;
        const int first = __FirstDay();
        if (const auto manager = CMeetingManager::Of(GetContext()))
            for (const auto& item : manager->GetDisplayMeetingList(LocalDays::Start(first),
                                                                   LocalDays::Start(first + kWeeks * kDays)))
                tasks.push_back(boost::make_shared<CTaskInfoWrapper>(item.meeting, item.start));
        return tasks;
    }

    void __Update(const task_list_t& tasks) {
        const int first = __FirstDay();
        m_changes.Forget();
        m_shownIds.clear();
        ICalendarViewLeftAction::marks_t marks(kWeeks, std::vector<bool>(kDays));
        for (const task_ptr& task : tasks) {
            m_shownIds.insert(task->GetTaskId());
            // The distance from the first cell gives row and column: with seven columns, a start
            // 16 days on falls in row 2, column 2. An entry that began before the grid has a
            // negative distance; it gets no mark, but its bar is still drawn.
            if (const int cell = LocalDays::Of(task->GetStartTime()) - first;
                cell >= 0 && cell < kWeeks * kDays)
                marks[cell / kDays][cell % kDays] = true;
        }

        for (int sunday = first; const auto& week : m_weeks) {
            // Start of this week and start of the next: the second part moves sunday on, so the
            // next round begins exactly where this one ended.
            const int from = LocalDays::Start(sunday), to = LocalDays::Start(sunday += kDays);
            task_list_t ofWeek;
            // An entry goes to every week it touches. One that ends just as the week begins stays
            // out, but one without length at that very moment is kept by its start.
            std::ranges::copy_if(tasks, back_inserter(ofWeek), [&](const task_ptr& task) {
                return task->GetStartTime() < to &&
                       (task->GetEndTime() > from || task->GetStartTime() >= from);
            });
            week->SetTaskList(from, ofWeek);
        }
        // The left view is held weakly, so it may already be gone.
        if (const auto left = m_left.lock())
            left->SetCellsStyle(marks);
    }

    CCalendarPageGrid m_grid{*this};
    std::vector<boost::shared_ptr<ITaskRowUIViewAction>> m_weeks;
    std::set<std::string> m_shownIds;
    CMeetingChanges m_changes{[this](const auto& changed) { __FollowChanges(changed); }};
    UI::CTextView m_title;
    UI::CButton m_today, m_previous, m_next;
    UI::CTypedNotifyWrapper m_taskSelected;
    boost::weak_ptr<ICalendarViewLeftAction> m_left;
};

} // namespace

boost::shared_ptr<ICalendarMonthViewAction> ICalendarMonthViewAction::CreateNew(IUIObject* root) {
    return boost::make_shared<CCalendarMonthView>(root);
}

} // namespace Varnu::PluginNS
