#include "Postwerk/calendar/ui/reminder/SingleReminderForm.h"

#include "DllUIWrapper/form/FormScreenUtils.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/ui/page/CalendarMenuUtils.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {

using namespace PluginNS;

namespace {

// Whether the form in front has its Cancel and Save in the corner that begins there.
bool HasAnswersBeyond(int x, int y) {
    auto* const front = CDllApplication::GetApplication()->GetKeyWindow();
    for (const char* const name : {"cancel", "btn_cancel"})
        if (auto* const button = front ? front->FindControl(name) : nullptr) {
            const ZQ::Types::ZQRect place = CFormScreenUtils::GetScreenRect(button), form = front->GetRect();
            return form.x + form.width > x && place.y + place.height > y;
        }
    return false;
}

} // namespace

boost::shared_ptr<CSingleReminderForm>
CSingleReminderForm::ShowForm(const boost::shared_ptr<CEMailContext>& context, const std::string& meetingId) {
    const auto form = boost::make_shared<CSingleReminderForm>(context, meetingId);
    form->BuildUI();
    form->__MoveToCorner();
    form->ShowNoActive(); // the person may be typing elsewhere
    return form;
}

CSingleReminderForm::CSingleReminderForm(const boost::shared_ptr<CEMailContext>& context,
                                         const std::string& meetingId)
    : CReminderFormT("email/meeting/single_reminder_form.xml", context) {
    m_meetingId = meetingId;
}

void CSingleReminderForm::BuildUI() {
    CReminderFormT::BuildUI();
    TopMost();
    SetWindowsText(LangUtils::GetMText("Calendar Reminder"), false);
    m_panel.Attach(FindControl("meeting_item_panel"), [this] { __Open(); });
    m_card.Attach(m_panel.GetControl());
    m_refresh.SetCallback([this] { __UpdateUI(); });
    m_meetingsChanged =
        GetContext()->UINotifyManager()->onMeetingInfoChanged.Add([this](const auto&) { __FollowMeeting(); });
    __UpdateUI();
}

// It stays on top, and in the middle it would cover what is being written. A click on its way to something
// else would open the meeting.
void CSingleReminderForm::__MoveToCorner() {
    constexpr int kMargin = 24;
    const ZQ::Types::ZQRect area = CFormScreenUtils::GetWorkspaceRect(), own = GetWindowRect();
    const int left = area.x + kMargin, right = area.x + area.width - own.width - kMargin;
    const int top = area.y + area.height - own.height - kMargin;
    const ZQ::Types::ZQPoint pointer = CFormScreenUtils::GetPointerPosition();
    const bool isInTheWay = pointer.x > right - kMargin && pointer.y > top - 2 * kMargin; // with its frame
    MoveTo(isInTheWay || HasAnswersBeyond(right, top) ? left : right, top);
}

// It may have been cancelled, moved, or answered in the list of reminders.
void CSingleReminderForm::__FollowMeeting() {
    const auto meeting = __Meeting();
    const int time = meeting && !meeting->IsDeleted() ? meeting->GetAlertTime() : 0;
    if (time == 0 || time > TimeHelper::Now())
        Close();
    else
        __UpdateUI();
}

meeting_info_ptr CSingleReminderForm::__Meeting() const {
    const auto manager = CMeetingManager::Of(GetContext());
    return manager ? manager->GetMeeting(m_meetingId) : nullptr;
}

void CSingleReminderForm::__UpdateUI() {
    m_refresh.StartDelayPost(Reminders::kMinute);
    if (const auto meeting = __Meeting())
        m_card.Show(meeting);
}

// The second half of a double click would go to a window below, and bring that in front of what has opened.
void CSingleReminderForm::__Open() {
    constexpr int kDoubleClick = 500;
    const auto meeting = __Meeting();
    if (!meeting || std::exchange(m_isOpened, true))
        return;
    CCalendarMenuUtils::OpenCalendar(GetContext(), meeting);
    m_closing.Reset(UILoop::DelayPost([this] { Close(); }, kDoubleClick));
}

} // namespace Varnu::UI
