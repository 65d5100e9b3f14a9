/*
 * Runs the left side of the calendar page: a month grid, the list of the chosen day and three
 * buttons. A chosen day goes through __ShowDay, which keeps the grid and the list on the same day.
 * When the grid changes its month, the hub hears of it first, and then a day of the new month is
 * chosen if the old one is out of sight. That choice takes the way through the hub as well, so
 * that the right month selects the same day.
 */
#include "Postwerk/calendar/ui/page/CalendarViewLeft.h"

#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/calendar/ui/page/CalendarDisplayTableView.h"
#include "Postwerk/calendar/ui/page/CalendarPageGrid.h"
#include "Postwerk/calendar/ui/page/CalendarUINotificationManager.h"
#include "Postwerk/calendar/ui/reminder/CalendarAlarmForm.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

class CCalendarViewLeft : public ICalendarViewLeftAction {
public:
    explicit CCalendarViewLeft(ZQ::UI::IUIObject* root) {
        m_grid.Attach(root->FindChild("calendar"));
        // The order matters: the page must have brought the right month to the new month before
        // __TakeDayAlong names a cell by row and column, or the cell would mean another day there.
        m_grid.SetOnMonthChanged([this] {
            G::CalendarUINotificationManager()->onMonthChanged.Fire();
            __TakeDayAlong();
        });
        m_grid.SetOnDayFollowed([this] { m_list->SetFilterDate(TimeHelper::Now()); });
        m_list->Attach(root->FindChild("meeting_list"));

        // The buttons ask for the selected day and the context when they are clicked, so a later
        // choice counts.
        m_newMeeting.Attach(root->FindChild("newmeeting"), [this] {
            IEMailEditorAction::CreateNewCalendar(GetContext(), m_grid.Behavior().GetSelectedDay());
        });
        m_newAppointment.Attach(root->FindChild("new_appointment"), [this] {
            IEMailEditorAction::CreateNewAppointment(GetContext(), 0, m_grid.Behavior().GetSelectedDay());
        });
        m_reminders.Attach(root->FindChild("btn_meeting_alarm"),
                           [this] { UI::ICalendarAlarmFormAction::ShowForm(GetContext()); });
    }

    void SelectDateCell(int row, int column) override { __ShowDay(m_grid.View().GetDay(row, column), false); }
    void BackToToday() override { __ShowDay(TimeHelper::Now(), true); }
    void GotoNextMonth() override { m_grid.Behavior().GotoNextMonth(); }
    void GotoPreviousMonth() override { m_grid.Behavior().GotoPreviousMonth(); }
    void GetCurrentMonth(int& year, int& month) override { m_grid.Behavior().GetCurrentMonth(year, month); }

    void SetCellsStyle(const marks_t& marks) override {
        for (int row = 0; row < std::ssize(marks); ++row)
            for (int column = 0; column < std::ssize(marks[row]); ++column)
                if (ZQ::UI::IUIObject* const cell = m_grid.View().GetCellView(row, column))
                    if (ZQ::UI::IUIObject* const dot = cell->FindChild("day_state"))
                        dot->SetVisible(marks[row][column] ? 1 : 2);
    }

private:
    void _OnContextChanged() override { m_list->SetContext(GetContext()); }

    // A new entry would begin in a month that isn't shown, and the list show its day without a date.
    void __TakeDayAlong() {
        // The year counts too: March of the next year isn't the March that is shown.
        const auto isShown = [this](int time) {
            int year = 0, month = 0;
            GetCurrentMonth(year, month);
            return TimeHelper::GetYear(time) == year && TimeHelper::GetMonth(time) == month;
        };
        const auto hub = G::CalendarUINotificationManager();
        if (isShown(m_grid.Behavior().GetSelectedDay()))
            return;
        if (isShown(TimeHelper::Now()))
            return hub->onBackToToday.Fire();
        // The first row may begin with days of the month before. If it has three of them, the loop
        // stops at column 3. Column 6 is the last and needs no test.
        int column = 0; // of the first
        while (column < 6 && !isShown(m_grid.View().GetDay(0, column)))
            ++column;
        hub->onDateSelected.Fire(0, column);
    }

    void __ShowDay(int time, bool showMonth) {
        m_grid.SelectDay(time, showMonth);
        m_list->SetFilterDate(time);
    }

    // Declared before the grid, so it exists as long as the grid, whose callbacks use it.
    const boost::shared_ptr<UI::ICalendarDisplayTableViewAction> m_list =
        UI::ICalendarDisplayTableViewAction::CreateNew();
    CCalendarPageGrid m_grid{*this};
    UI::CButton m_newMeeting, m_newAppointment, m_reminders;
};

} // namespace

boost::shared_ptr<ICalendarViewLeftAction> ICalendarViewLeftAction::CreateNew(ZQ::UI::IUIObject* root) {
    return boost::make_shared<CCalendarViewLeft>(root);
}

} // namespace Varnu::PluginNS
