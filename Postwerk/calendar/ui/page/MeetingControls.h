#pragma once

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "Postwerk/calendar/model/EMailMeetingInfo.h"

// Groups of controls that several rows and cards of the calendar have in common. Controls that a layout lacks
// are left out. UI thread.
namespace Varnu::PluginNS {

// Subject, time and the person's answer.
class CMeetingLine {
public:
    void Attach(const UI::CBaseControl& view, const char* subjectName);
    void Show(const meeting_info_ptr& meeting, int start, const std::wstring& time);
    void SetPast(bool past);

private:
    UI::CTextView m_subject, m_time, m_state;
    UI::CImageView m_icon;
};

// Place and attachment mark, and the organizer of a meeting or the mail that an appointment was made from.
class CMeetingDetails {
public:
    struct names_t {
        const char* place = "ical_addr";
        const char* organizer = "ical_organizer";
        const char* mail = "ical_linkemail";
    };

    void Attach(ZQ::UI::IUIObject* view, const names_t& names);
    void Show(const meeting_info_ptr& meeting, int start);

private:
    UI::CTextView m_place, m_organizer;
    UI::CImageView m_attachment;
    UI::CPanelView m_placePanel, m_organizerPanel, m_mailPanel;
    UI::CButton m_mail;
};

} // namespace Varnu::PluginNS
