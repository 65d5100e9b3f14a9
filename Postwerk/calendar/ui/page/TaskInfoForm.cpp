/*
 * Shows the card of one occurrence beside the control that was clicked. ShowInfo builds the form,
 * fills it, finds a place for it and only then shows it, without making it active. The task that
 * SetTaskInfo stores is also what the delete button works on, so it must be set before the card is
 * shown.
 */
#include "Postwerk/calendar/ui/page/TaskInfoForm.h"

#include "DllUIWrapper/form/FormScreenUtils.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"

namespace Varnu::PluginNS {
namespace {

using ZQ::Types::ZQRect;

// Edges that only touch don't overlap: a width of 10 from 0 and a start at 10 are apart.
bool Overlap(const ZQRect& a, const ZQRect& b) {
    return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

// On the first side that has room. Over the anchor, the card would get the second half of a double click,
// perhaps on its delete button.
void PlaceBeside(UI::CXmlForm& card, const ZQRect& anchor) {
    constexpr int kGap = 2;
    const ZQRect size = card.GetWindowRect();
    const ZQ::Types::ZQPoint places[] = {{anchor.x + anchor.width + kGap, anchor.y},
                                         {anchor.x - size.width - kGap, anchor.y},
                                         {anchor.x, anchor.y + anchor.height + kGap},
                                         {anchor.x, anchor.y - size.height - kGap}};
    // The limit may push the card back over the anchor, so its real place is tested. In 1920
    // pixels, a card of 300 beside an anchor from 1800 to 1900 is pushed from 1902 to 1620 and
    // overlaps; on the left it ends at 1798 and stays. If no side has room, the last place
    // remains.
    for (const auto& place : places) {
        card.MoveTo(place.x, place.y);
        UI::CFormScreenUtils::LimitInWorkSpace(&card);
        if (!Overlap(card.GetWindowRect(), anchor))
            return;
    }
}

} // namespace

CTaskInfoForm::CTaskInfoForm(const boost::shared_ptr<CEMailContext>& context)
    : CPopupBaseForm("calendar/task_info_form.xml")
    , CBaseContextObject(context) {}

void CTaskInfoForm::BuildUI() {
    CPopupBaseForm::BuildUI();
    m_subject.Attach(FindControl("subject"));
    m_time.Attach(FindControl("time"));
    m_leftIcon.Attach(FindControl("left_icon"));
    m_rightIcon.Attach(FindControl("right_icon"));
    m_details.Attach(FindControl("task_card"),
                     {.place = "site", .organizer = "organizer", .mail = "email_subject"});
    m_delete.Attach(FindControl("btn_delete"), [this] { __OnBtnDelete(); });
}

void CTaskInfoForm::SetTaskInfo(const task_ptr& task) {
    m_task = task;
    m_subject.SetText(Wide(task->GetTitle()));
    m_time.SetText(
        MeetingTexts::Span({task->GetStartTime(), task->GetEndTime(), task->GetRawInfo()->IsAllDay()}));
    m_details.Show(task->GetRawInfo(), task->GetStartTime());
}

void CTaskInfoForm::ShowRightIcon() {
    m_leftIcon.SetVisible(0);
    m_rightIcon.SetVisible(1);
}

void CTaskInfoForm::__OnBtnDelete() {
    const auto manager = CMeetingManager::Of(GetContext());
    // Taken before Close, as the form and its members may be gone afterwards. The question about
    // deleting then comes without the card.
    const std::string id = m_task->GetTaskId();
    Close();
    if (manager)
        manager->AskAndDelete(id);
}

void CTaskInfoFormAction::ShowInfo(const boost::shared_ptr<CEMailContext>& context, const task_ptr& task,
                                   const UI::CBaseControl& anchor) {
    auto* const form = new CTaskInfoForm(context);
    form->BuildUI();
    form->SetTaskInfo(task);
    PlaceBeside(*form, anchor.GetScreenRect());
    form->ShowNoActive();
}

} // namespace Varnu::PluginNS
