/*
 * Turns a lane of a week into a row of controls, with a bar for an item and a gap for free days,
 * whose weights add up to the seven days. Init makes the row and must come before Set, which adds
 * the children and is meant for a row that has none yet. A bar doesn't mark itself when it is
 * clicked: it tells the hub, and only SetSelectId changes its state.
 */
#include "Postwerk/calendar/ui/page/OneRowLinearLayoutView.h"

#include "DllUIWrapper/form/XmlUIHelper.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/ui/page/CalendarMenuUtils.h"
#include "Postwerk/calendar/ui/page/CalendarUINotificationManager.h"
#include "Postwerk/calendar/ui/page/TaskInfoForm.h"

namespace Varnu::PluginNS {
namespace {

constexpr const char* kLaneLayout = "calendar/simple_calendar_big_row2_taskbar_linearlayout.xml";
constexpr const char* kBarLayout = "calendar/simple_calendar_big_row2_taskbar.xml";
constexpr const char* kGapLayout = "calendar/simple_calendar_big_row2_dummy_view.xml";
constexpr int kDays = CCalendarWeekTaskLayout::kDays;

enum BarState : int { kNormal = 1, kSelected = 17 };

} // namespace

void COneTaskViewWrapper::OnAttach() {
    m_bar.Attach(FindControl("taskbar"));
    m_line.Attach(*this, "text");
    // A bar without a task stays blank and doesn't react to clicks.
    if (!m_task)
        return;
    const meeting_info_ptr meeting = m_task->GetRawInfo();
    const int start = m_task->GetStartTime();
    // On Sunday, "22:00" would announce Saturday's party once more.
    m_line.Show(meeting, start,
                meeting->IsAllDay() ? MeetingTexts::Beginning(*meeting, start)
                                    : MeetingTexts::BeginningOn(m_firstDay, *meeting, start));
    m_bar.SetOnClick([this] {
        __Select();
        CTaskInfoFormAction::ShowInfo(GetContext(), m_task, m_bar);
    });
    m_bar.SetOnDbClick(
        [context = GetContext(), meeting] { CCalendarMenuUtils::OpenCalendar(context, meeting); });
    // After __Select only the captured copies are used, so the menu doesn't depend on the bar.
    m_bar.SetRClick([this, context = GetContext(), meeting] {
        __Select();
        CCalendarMenuUtils::PopupForMeeting(context, meeting);
    });
}

void COneTaskViewWrapper::__Select() const {
    G::CalendarUINotificationManager()->onTaskSelected.Fire(m_task->GetTaskId(), m_task->GetStartTime());
}

void COneTaskViewWrapper::SetSelectId(const task_selection_t& selection) {
    // The start is compared as well, so the other occurrences of a repeated meeting stay unmarked.
    const bool selected =
        m_task && selection == task_selection_t(m_task->GetTaskId(), m_task->GetStartTime());
    if (ZQ::UI::IUIObject* const bar = m_bar.GetControl())
        bar->SetState(selected ? kSelected : kNormal);
}

int COneRowLinearLayoutView::GetHeight() {
    // Read from the layout once; 20 stands in if that yields no usable height.
    static const int height = UIHelper::ReadXmlHeight(kLaneLayout);
    return height < 1 ? 20 : height;
}

void COneRowLinearLayoutView::Init() {
    m_view = UI::CXmlUIHelper::CreateXmlViewFromFile(kLaneLayout);
    Attach(m_view.Get());
}

// Expects items from left to right without overlap. Starts 1 and 4 with spans 2 and 5 give a gap
// of 1, a bar of 2, a gap of 1 and a bar cut to 3.
void COneRowLinearLayoutView::Set(const lane_t& items, int sunday, const task_selection_t& selection) {
    int position = 0;
    for (const auto& item : items) {
        if (item->startColumn > position) {
            __Add(kGapLayout, item->startColumn - position);
            position = item->startColumn;
        }
        const int days = std::min(item->span, kDays - position);
        // The list doesn't move its elements, which matters as the click handlers keep a pointer
        // to the bar.
        m_bars.emplace_back(GetContext(), item->task, sunday + position).Attach(__Add(kBarLayout, days));
        position += days;
        // The week is full; a further item would get a bar of no days.
        if (position == kDays)
            break;
    }
    if (position < kDays)
        __Add(kGapLayout, kDays - position);
    SetSelectId(selection);
}

void COneRowLinearLayoutView::SetSelectId(const task_selection_t& selection) {
    for (COneTaskViewWrapper& bar : m_bars)
        bar.SetSelectId(selection);
}

ZQ::UI::IUIObject* COneRowLinearLayoutView::__Add(const char* layout, int days) {
    ZQ::UI::IUIObject* const view = UI::CXmlUIHelper::CreateXmlViewFromFile(layout);
    if (view) {
        // No width of its own, only a share: 2 days take two sevenths of the row.
        view->SetLayout({.width = 0, .weight = days});
        AddChild(view);
    }
    return view;
}

} // namespace Varnu::PluginNS
