/*
 * The menus of calendar entries and days are built here and their commands carried out. For an
 * entry, PopupForMeeting picks the commands that suit its kind, Popup cuts the menu down to them,
 * and the click ends in CarryOut, which asks, opens a page or hands the work to the account's
 * CMeetingManager. A day's menu has its own callback object, which remembers the day and starts an
 * editor. GetMeetingResource names how the person stands to an entry, by the same order of answers
 * that the commands follow.
 */
#include "Postwerk/calendar/ui/page/CalendarMenuUtils.h"

#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupXmlMenuWrapper.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/ui/EventForm.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"
#include "Postwerk/helper/Questions.h"

namespace Varnu::PluginNS {
namespace {

using context_ptr = CCalendarMenuUtils::context_ptr;
using MeetingTexts::Text;

// The numbers are the ids of the items in the menu's layout, so both must change together.
// kAccept, kTentative and kDecline have to stay adjacent and in the order of ical_response_type_t,
// as answers and commands are converted by adding or subtracting kAccept. Popup runs from kOpen to
// kDelete, so a new command belongs between them, and 0 stays free for "none".
enum EntryCommand {
    kOpen = 1,
    kUpdate,
    kCancel,
    kAccept,
    kTentative,
    kDecline,
    kOpenAppointment,
    kOpenMail,
    kEdit,
    kDelete
};
enum DayCommand { kNewMeeting = 1, kNewAppointment };

// By ical_response_type_t: text and icon.
constexpr std::pair<const char*, const char*> s_icalResponseTable[] = {
    {"Accepted", "calendar_accepted"},
    {"Tentative", "calendar_tentative"},
    {"Declined", "calendar_refused"},
    {"Untreated", "calendar_unhandled"},
};

// Someone who is not among the members counts as not having answered.
ical_response_type_t OwnAnswer(CEMailMeetingInfo& meeting) {
    const auto member = meeting.GetOwnMember();
    return member ? member->GetResponseType() : ical_response_needs_action;
}

// The answer goes for all occurrences, while the person may have picked one of them.
bool ConfirmDecline(CEMailMeetingInfo& meeting) {
    return !meeting.GetRule() ||
           Confirm(Text("Decline %1% with all its occurrences?", MeetingTexts::Subject(meeting)));
}

// The answer repeats what the series is called, which the calendar may show on none of its dates.
bool HasDatesOfOtherNames(const CEMailMeetingInfo& meeting) {
    // One changed date with another subject is enough; a series without changed dates gives false.
    return std::ranges::any_of(meeting.GetChangedOccurrences(), [&](const auto& date) {
        return meeting.GetSubjectOf(date.second) != meeting.GetSubject();
    });
}

// Without a manager for the account nothing happens, not even opening. The question about
// declining a series comes before the switch, so a "no" leaves everything as it was.
void CarryOut(const context_ptr& context, const meeting_info_ptr& entry, int command) {
    const auto manager = CMeetingManager::Of(context);
    if (!manager || (command == kDecline && !ConfirmDecline(*entry)))
        return;
    const std::string id = entry->GetMeetingId();
    switch (command) {
    case kOpen:
    case kOpenAppointment:
        return CCalendarMenuUtils::OpenCalendar(context, entry);
    case kUpdate:
        return manager->UpdateMeeting(id);
    case kCancel: // which calls off all occurrences, too
        // For a series of the person's own this takes the way that asks first; a single meeting,
        // or one that may be forged, goes straight to CancelMeeting.
        return entry->GetRule() && !entry->MayBeForged() ? manager->AskAndDelete(id)
                                                         : manager->CancelMeeting(id);
    case kAccept:
    case kTentative:
    case kDecline:
        // In the person's name, the organizer would get a text of which the calendar shows only the
        // beginning.
        if (MeetingTexts::IsInvitedByAnother(*entry) || HasDatesOfOtherNames(*entry))
            return CCalendarMenuUtils::OpenCalendar(context, entry);
        // The command becomes the answer by its distance from kAccept: kTentative is 5 and kAccept
        // 4, which gives 1, the second answer.
        return manager->ReplyMeeting(id, ical_response_type_t(command - kAccept));
    case kOpenMail:
        return entry->OpenLinkEmail();
    case kEdit:
        return manager->UpdateAppointment(id);
    case kDelete:
        return manager->AskAndDelete(id);
    }
}

// The layout holds all commands, and those not offered are taken out. The item given as disabled
// is greyed only if it is on offer, so the default 0 greys nothing.
void Popup(const context_ptr& context, const meeting_info_ptr& entry, const std::set<int>& offered,
           int disabled = 0) {
    UI::CPopupXmlMenuWrapper menu;
    menu.LoadMenu("email/meeting/meeting_manage_menu.xml");
    for (int command = kOpen; command <= kDelete; ++command)
        if (!offered.contains(command))
            menu.RemoveMenuItem(command);
    if (offered.contains(disabled))
        menu.EnableMenuItem(menu.GetHandleByMenuId(disabled), false);
    // The callback holds its own copies of both pointers, so it does not depend on the caller's
    // variables.
    menu.SetCallback(
        new UI::CMenuFunction([context, entry](int command) { CarryOut(context, entry, command); }));
    menu.PopupAtClick();
}

} // namespace

// The order of the checks decides: first appointments, then the person's own meetings, then the
// answer given. An own meeting that may be forged is not shown as the person's, but by its answer,
// and a missing entry appears as untreated.
CCalendarRes CCalendarMenuUtils::GetMeetingResource(const context_ptr&, const meeting_info_ptr& entry) {
    if (entry && entry->IsAppointment())
        return {Text("Appointment"), entry->GetLinkEmail() ? "menubar_icon_email" : "appointment_normal"};
    if (entry && entry->IsOwn() && !entry->MayBeForged())
        return {Text("Promoter"), "calendar_promoter"};
    const auto& [text, icon] = s_icalResponseTable[entry ? OwnAnswer(*entry) : ical_response_needs_action];
    return {Text(text), icon};
}

void CCalendarMenuUtils::OpenCalendar(const context_ptr& context, const meeting_info_ptr& entry) {
    if (!entry)
        return;
    // Only a meeting that still has its invitation opens as a mail; everything else gets the event
    // form, with the subject as its title.
    if (!entry->IsAppointment() && entry->GetInvitation())
        DisplaySingleEMailInForm(context, entry->GetEMailRecordId());
    else
        UI::PopupEventForm(context, entry->GetMeetingId(),
                           Wide(entry->GetSubject()) +
                               (entry->IsAppointment() ? Text(" - Appointment") : L""));
}

// The person's own meetings can be updated and cancelled, those of others answered. For the latter
// the answer already given is greyed: accepted is 0, so kAccept + 0 greys "accept". An unanswered
// meeting is 3, which leads to 7, kOpenAppointment; that is not offered here, so all three answers
// stay open.
void CCalendarMenuUtils::PopupForMeeting(const context_ptr& context, const meeting_info_ptr& entry) {
    if (!entry)
        return;
    if (entry->IsAppointment() && entry->GetLinkEmail())
        Popup(context, entry, {kOpenAppointment, kOpenMail, kEdit, kDelete});
    else if (entry->IsAppointment())
        Popup(context, entry, {kOpen, kEdit, kDelete});
    else if (entry->IsOwn())
        Popup(context, entry,
              entry->MayBeForged() ? std::set<int>{kOpen, kUpdate, kCancel, kDelete}
                                   : std::set<int>{kOpen, kUpdate, kCancel});
    else
        Popup(context, entry, {kOpen, kAccept, kTentative, kDecline, kDelete},
              kAccept + int(OwnAnswer(*entry)));
}

void CCalendarMenuUtils::PopupForOpen(const context_ptr& context, const meeting_info_ptr& entry) {
    if (entry)
        Popup(context, entry, {kOpen});
}

// The callback is given the day before the menu pops up, so that a new entry falls on the day
// clicked and not on today.
void CCalendarMenuUtils::PopupForDay(const context_ptr& context, int day) {
    UI::CPopupXmlMenuWrapper menu;
    menu.LoadMenu("menu/calendar_small_menu.xml");
    auto* const callback = new CPopupMenuCallback(context);
    callback->SetDefaultDate(day);
    menu.SetCallback(callback);
    menu.PopupAtClick();
}

CPopupMenuCallback::CPopupMenuCallback(const context_ptr& context)
    : CBaseContextObject(context)
    , m_date(TimeHelper::Now()) {}

// Ids other than these two are ignored.
void CPopupMenuCallback::OnItemClick(ZQ::UI::IUIObject*, int id) {
    if (id == kNewMeeting)
        IEMailEditorAction::CreateNewCalendar(GetContext(), m_date);
    else if (id == kNewAppointment)
        IEMailEditorAction::CreateNewAppointment(GetContext(), 0, m_date);
}

} // namespace Varnu::PluginNS
