#pragma once

#include "DllUIWrapper/form/PopupBaseForm.h"
#include "Postwerk/calendar/ui/page/MeetingControls.h"
#include "Postwerk/calendar/ui/page/TaskInfoWrapper.h"

namespace Varnu::PluginNS {

// The card of one occurrence. It deletes itself with its window. UI thread.
class CTaskInfoForm : public UI::CPopupBaseForm, public CBaseContextObject {
public:
    explicit CTaskInfoForm(const boost::shared_ptr<CEMailContext>& context);

    void BuildUI() override;
    void SetTaskInfo(const task_ptr& task);

    // The program doesn't call what follows.
    void ShowRightIcon();

private:
    void __OnBtnDelete();

    task_ptr m_task;
    UI::CTextView m_subject, m_time;
    UI::CButton m_delete;
    UI::CImageView m_leftIcon, m_rightIcon;
    CMeetingDetails m_details;
};

class CTaskInfoFormAction {
public:
    // Beside the anchor, without taking the focus.
    static void ShowInfo(const boost::shared_ptr<CEMailContext>& context, const task_ptr& task,
                         const UI::CBaseControl& anchor);
};

} // namespace Varnu::PluginNS
