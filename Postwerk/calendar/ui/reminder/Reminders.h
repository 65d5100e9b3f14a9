#pragma once

#include "DllUIWrapper/controls/menu/PopupButtonWrapper.h"
#include "Postwerk/calendar/ui/page/MeetingControls.h"

// What the single reminder and the list of reminders have in common. UI thread.
namespace Varnu::UI::Reminders {

constexpr int kMinute = 60'000; // after which all of them look at the clock again

// Of the occurrence that is nearest to now.
int DisplayStart(PluginNS::CEMailMeetingInfo& meeting);
// "15 minutes later", "Now", "2 hours overdue".
std::wstring RelativeTime(int time);
// Of an occurrence. Whole days are not overdue while they last.
std::wstring RelativeTime(const PluginNS::CEMailMeetingInfo& meeting, int start);
// Whether the meeting, or an occurrence of it, starts between the two, which both count.
bool StartsWithin(PluginNS::CEMailMeetingInfo& meeting, int low, int high);
// Whether the person has made it or said yes or maybe, rather than only been invited by somebody.
bool IsAgreedTo(const PluginNS::meeting_info_ptr& meeting);

// For how long to snooze.
class CSnoozeChoice {
public:
    void Attach(ZQ::UI::IUIObject* control);
    int GetSeconds() const;

private:
    CPopupButtonWrapper m_button;
};

// Tells of the meeting that is due.
class CReminderCard {
public:
    void Attach(ZQ::UI::IUIObject* view);
    void Show(const PluginNS::meeting_info_ptr& meeting);

private:
    CTextView m_subject, m_start, m_relativeTime;
    PluginNS::CMeetingDetails m_details;
};

} // namespace Varnu::UI::Reminders
