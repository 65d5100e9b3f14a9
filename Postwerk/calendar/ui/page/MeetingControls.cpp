/*
 * Fills the controls that show a meeting, for whatever row or card attaches them. Attach comes
 * first and looks the controls up by name; Show may then be called again for another meeting. The
 * start that it gets tells which occurrence is meant, as subject and place are asked for by it.
 */
#include "Postwerk/calendar/ui/page/MeetingControls.h"

#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/ui/page/CalendarMenuUtils.h"
#include "Postwerk/email/model/mail/EMailInfo.h"

namespace Varnu::PluginNS {

void CMeetingLine::Attach(const UI::CBaseControl& view, const char* subjectName) {
    m_subject.Attach(view.FindControl(subjectName));
    m_time.Attach(view.FindControl("ical_time"));
    m_state.Attach(view.FindControl("ical_state"));
    m_icon.Attach(view.FindControl("state_icon"));
}

void CMeetingLine::Show(const meeting_info_ptr& meeting, int start, const std::wstring& time) {
    const CCalendarRes state = CCalendarMenuUtils::GetMeetingResource(meeting->GetContext(), meeting);
    m_subject.SetText(MeetingTexts::SubjectOf(*meeting, start));
    m_time.SetText(time);
    m_state.SetText(state.text);
    m_icon.SetResourceDrawable(state.resource);
}

// Show leaves the colours alone, so a view that uses them must call this for both values when it
// is reused.
void CMeetingLine::SetPast(bool past) {
    m_time.ChangeTextColor(past ? "gray4" : "gray3");
    m_subject.ChangeTextColor(past ? "gray4" : "black");
}

void CMeetingDetails::Attach(ZQ::UI::IUIObject* view, const names_t& names) {
    m_place.Attach(view->FindChild(names.place));
    m_placePanel.Attach(view->FindChild("place_panel"));
    m_organizer.Attach(view->FindChild(names.organizer));
    m_mail.Attach(view->FindChild(names.mail));
    m_attachment.Attach(view->FindChild("attachment_icon"));
    m_organizerPanel.Attach(view->FindChild("organizer_panel"));
    m_mailPanel.Attach(view->FindChild("email_panel"));
}

void CMeetingDetails::Show(const meeting_info_ptr& meeting, int start) {
    const std::string place = meeting->GetAddressOf(start);
    m_place.SetText(Wide(place));
    m_placePanel.SetVisible(!place.empty());
    m_attachment.SetVisible(meeting->HasAttachmet());
    m_organizerPanel.SetVisible(!meeting->IsAppointment());
    m_organizer.SetText(MeetingTexts::Organizer(*meeting));

    // Only an appointment shows a linked mail. Without one the text is emptied too, so that no
    // subject of an earlier meeting stays behind.
    const auto mail = meeting->IsAppointment() ? meeting->GetLinkEmail() : nullptr;
    m_mailPanel.SetVisible(mail != nullptr);
    m_mail.SetText(mail ? mail->GetSubject() : L"");
    // Set with each Show, as the handler holds the meeting that it opens.
    m_mail.SetOnClick([meeting] { meeting->OpenLinkEmail(); });
}

} // namespace Varnu::PluginNS
