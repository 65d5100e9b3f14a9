#include "Postwerk/calendar/ui/page/TaskInfoForm.h"

#include "DllUIWrapper/form/FormScreenUtils.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"

namespace Varnu::PluginNS {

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
    m_delete.Attach(FindControl("btn_delete"));
    m_delete.SetOnClick([this] { __OnBtnDelete(); });
}

void CTaskInfoForm::SetTaskInfo(const task_ptr& task) {
    m_task = task;
    m_subject.SetText(MeetingTexts::Wide(task->GetTitle()));
    m_time.SetText(MeetingTexts::Span(task->GetStartTime(), task->GetEndTime()));
    m_details.Show(task->GetRawInfo());
}

void CTaskInfoForm::ShowRightIcon() {
    m_leftIcon.SetVisible(0);
    m_rightIcon.SetVisible(1);
}

void CTaskInfoForm::__OnBtnDelete() {
    if (const auto manager = CMeetingManager::Of(GetContext()))
        manager->DeleteMeeting(m_task->GetTaskId());
    Close();
}

void CTaskInfoFormAction::ShowInfo(const boost::shared_ptr<CEMailContext>& context, const task_ptr& task,
                                   const UI::CBaseControl& anchor) {
    auto* const form = new CTaskInfoForm(context);
    form->BuildUI();
    form->SetTaskInfo(task);
    const auto rect = anchor.GetScreenRect();
    form->MoveTo(rect.x + rect.width + 2, rect.y + 118);
    UI::CFormScreenUtils::LimitInWorkSpace(form);
    form->ShowNoActive();
}

} // namespace Varnu::PluginNS
