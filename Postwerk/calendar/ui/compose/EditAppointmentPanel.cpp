#include "Postwerk/calendar/ui/compose/EditAppointmentPanel.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/calendar/ui/compose/EMailCalendarFormat.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"
#include "platform/json11/Json.h"

#include <boost/make_shared.hpp>

#include <filesystem>

namespace Varnu::PluginNS {
namespace {

using json11::Json;

std::optional<std::uintmax_t> SizeOf(const CDraftAttachmentInfo& file) {
    if (file.GetFileType() == draft_file_local) {
        std::error_code error;
        const auto size = std::filesystem::file_size(file.GetFullPath(), error);
        return error ? 0 : size;
    }
    std::string error;
    const Json record = Json::parse(file.GetContent(), error);
    if (file.GetFileType() != draft_file_cloud || !error.empty())
        return {};
    return std::strtoull(record["filesize"].string_value().c_str(), nullptr, 10);
}

Json Describe(const CDraftAttachmentInfo& file) {
    Json::object item{{"bAttachment", file.IsAttachment()}, {"fileName", file.GetName()},
                      {"fullPath", file.GetFullPath()},     {"fileType", file.GetFileType()},
                      {"content", file.GetContent()},       {"cid", file.GetCID()}};
    if (const auto size = SizeOf(file))
        item["fileSizeStr"] = FileActionUtils::GetReadableSize(int(std::min<std::uintmax_t>(*size, INT_MAX)));
    return item;
}

class CEditAppointmentPanel : public IEditAppointmentPanelAction {
public:
    using IEditAppointmentPanelAction::IEditAppointmentPanelAction;

    void Attach(UI::CXmlForm* form, const draft_ptr& draft) override {
        m_form = form;
        m_draft = draft;
        m_mailPanel.Attach(form->FindControl("email_panel"));
        m_mailSubject.Attach(form->FindControl("email_subject"),
                             [this] { DisplaySingleEMailInForm(GetContext(), m_linkedMailId); });
    }

    void ShowPanel(int linkedMailId) override {
        m_visible = true;
        m_form->FindControl("caption_tex")->SetText(LangUtils::GetMText(" - Appointment"));
        m_form->FindControl("from_label")->SetText(LangUtils::GetMText("Account"));
        for (const char* forSending : {"tb_editor_magic_dropdown_btn", "save_draft_panel", "tb_send_panel",
                                       "to_panel", "cc_panel", "bcc_panel"})
            m_form->FindControl(forSending)->SetVisible(0);
        m_form->FindControl("save_appointment_panel")->SetVisible(1);

        const auto mail = CModelServices(*this).Mails()->GetEMail(linkedMailId);
        m_mailPanel.SetVisible(mail != nullptr);
        if (!mail)
            return;
        m_linkedMailId = linkedMailId;
        m_mailSubject.SetText(mail->GetSubject());
        if (auto* const subject = m_form->FindControl("subject"); std::wstring(subject->GetText()).empty())
            subject->SetText(mail->GetSubject().c_str());
    }

    bool IsVisible() override { return m_visible; }

    bool SaveAppointment() override {
        const auto account = GetContext();
        const auto services = account->AppRes();
        if (!m_draft || !services)
            return false;
        Json::array files;
        std::string calendar, meetingId;
        for (const auto& file : m_draft->GetAttachmentList()) {
            files.push_back(Describe(*file));
            if (file->IsCalendar()) {
                calendar = file->GetContent();
                meetingId = file->GetCID();
            }
        }
        const Json record = Json::object{
            {"subject", m_draft->GetRawSubject()}, {"body", m_draft->GetBody()}, {"attachment", files}};
        const auto isStored = std::make_shared<std::optional<bool>>();
        services->EMailSyncToDbLoop()->ASyncSaveAppointment(
            calendar, {m_linkedMailId, EMailNS::meeting_type_appointment, record.dump()},
            [isStored](bool stored) { UILoop::Post([=] { *isStored = stored; }); });
        while (!*isStored && CDllApplication::RunLoop()) {
        }
        if (!isStored->value_or(false))
            return false;
        __TakeFromFormerAccount(account, meetingId);
        return true;
    }

private:
    // It would remind the person there, too.
    void __TakeFromFormerAccount(const boost::shared_ptr<CEMailContext>& account,
                                 const std::string& meetingId) {
        const auto former = std::exchange(m_account, account);
        if (const auto services = former && former != account ? former->AppRes() : nullptr)
            services->MeetingManager()->RemoveAppointment(meetingId);
    }

    // The mail is the former account's.
    void _OnContextChanged() override {
        m_mailPanel.SetVisible(0);
        m_linkedMailId = 0;
    }

    UI::CXmlForm* m_form = nullptr;
    draft_ptr m_draft;
    UI::CPanelView m_mailPanel;
    UI::CButton m_mailSubject;
    bool m_visible = false;
    int m_linkedMailId = 0;
    boost::shared_ptr<CEMailContext> m_account = GetContext(); // whose calendar may hold it
};

} // namespace

boost::shared_ptr<IEditAppointmentPanelAction>
IEditAppointmentPanelAction::CreateNew(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEditAppointmentPanel>(context);
}

bool IAppointmentUtils::ConvertAppointment2Draft(const boost::shared_ptr<CEMailContext>& context,
                                                 const meeting_info_ptr& meeting, draft_ptr& draft) {
    std::string error;
    const Json record = Json::parse(meeting ? meeting->GetRawInfo() : "", error);
    const auto drafts = EMailNS::CEMailDraftManager::Of(context);
    if (!error.empty() || !drafts)
        return false;
    draft = drafts->FakeDraft(MeetingMail::NewChangeId());
    draft->SetSubject(record["subject"].string_value());
    draft->SetBody(record["body"].string_value(), {});
    for (const Json& item : record["attachment"].array_items()) {
        EMailNS::DraftAttachmentBean row;
        row.guid = draft->GetEMailId();
        row.bAttachment = item["bAttachment"].bool_value();
        row.filename = item["fileName"].string_value();
        row.fullPath = item["fullPath"].string_value();
        row.fileType = item["fileType"].int_value();
        row.cid = item["cid"].string_value();
        row.content = item["content"].string_value();
        // The record tells the time by the clock of where the person was.
        if (std::string here; row.cid == meeting->GetMeetingId() && !meeting->IsAllDay() &&
                              IEMailCalendarFormat::ConvertMeeting2Json(context, row.cid, here) &&
                              IEMailCalendarFormat::KeepsSeries(*meeting, here))
            row.fullPath = here;
        draft->GetAttachmentList().push_back(CDraftAttachmentInfo::CreateNew(row));
    }
    return true;
}

} // namespace Varnu::PluginNS
