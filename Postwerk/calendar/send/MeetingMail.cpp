/*
 * Writes the mails that speak of a meeting: answers to the organizer, updates and cancellations
 * for guests, and word to those left out. Each draft carries a calendar part marked with a file
 * type and the meeting's id, by which unsent mails are found again. SendReply and TellWhoIsLeftOut
 * fill that part through NewCalendar and EventOf and hand the draft to the send loop; DraftChange
 * only returns a draft whose part is still empty. The sent list and the loop's journal are the
 * shared state that decides what can still be dropped.
 */
#include "Postwerk/calendar/send/MeetingMail.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/calendar/sync/MeetingSpeaker.h"
#include "Postwerk/calendar/sync/MeetingWord.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/TextAsRead.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/send/draft/CarriedFiles.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/send/loop/EMailSendInfo.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"

#include <boost/algorithm/string.hpp>

namespace Varnu::PluginNS::MeetingMail {
namespace {

using namespace MeetingTexts;

// What an invitation says becomes header lines of ours.
std::string OnOneLine(std::string text) {
    // Without line breaks a subject can't begin a second header line. The characters are removed
    // and not replaced: "a", line break, "b" becomes "ab".
    std::erase_if(text, AsciiText::IsControl);
    return text;
}

// The inviter may have named somebody else as the organizer, who shall hear nothing in the person's name that
// the card has no room for.
std::string ShownOf(const CEMailMeetingInfo& meeting, const std::string& text) {
    constexpr std::size_t kLongest = 200;
    if (meeting.MayBeForged()) // then they are nobody's whom the person has asked
        return "";
    return meeting.IsOwn() ? text : StringFormatUtils::Shorten(text, kLongest);
}

// What the calendar has from the organizer alone.
meeting_info_ptr FindOrganizersWord(const CEMailMeetingInfo& meeting) {
    // The row under the bare UID counts only if the organizer sent it in person. It may be
    // deleted; IsSuggested checks that for itself.
    const auto manager = CMeetingManager::Of(meeting.GetContext());
    const auto first = manager ? manager->GetMeeting(MeetingIds::UidOf(meeting.GetMeetingId())) : nullptr;
    return first && first->GetInviter() == first->GetOrganizer() ? first : nullptr;
}

// The organizer knows it by what they have written themselves. An assistant may have moved the meeting since,
// or a stranger in the organizer's name.
std::string ToldByOrganizer(const CEMailMeetingInfo& meeting,
                            const std::string& (CEMailMeetingInfo::*getText)() const) {
    // If an assistant's version says "Lunch, new room" and the organizer's own says "Lunch", the
    // answer says "Lunch". A row with another organizer isn't used. Taking the getter as a
    // parameter lets subject and place follow the same choice.
    const auto first = FindOrganizersWord(meeting);
    const bool isTheirs = first && first->GetOrganizer() == meeting.GetOrganizer();
    return ShownOf(meeting, ((isTheirs ? *first : meeting).*getText)());
}

// By another guest, while the organizer's own stands: whoever moves a meeting counts that. A guest may also
// call something else by its id, and write the organizer's address in another way.
bool IsSuggested(const CEMailMeetingInfo& meeting) {
    // Nothing is suggested if there is no living version by the organizer to compare with, if this
    // one comes from the organizer, or if the two name different organizers.
    const auto first = FindOrganizersWord(meeting);
    if (!first || first->IsDeleted() || meeting.GetInviter() == meeting.GetOrganizer() ||
        !MayBeSameMailbox(first->GetOrganizer(), meeting.GetOrganizer()))
        return false;
    // With the organizer's sequence at 3, another time under 3 or less is a suggestion, while
    // under 4 it counts as a real move. A negative sequence proves nothing here.
    const bool isMoved = first->GetStartTime() != meeting.GetStartTime() && meeting.GetSequence() >= 0 &&
                         meeting.GetSequence() <= first->GetSequence();
    // Also suggested is what comes from no colleague of the organizer and doesn't contain the
    // organizer's subject, whatever its time.
    return isMoved || (!AreColleagues(meeting.GetInviter(), first->GetOrganizer()) &&
                       !boost::icontains(meeting.GetSubject(), first->GetSubject()));
}

// The organizer's assistant has moved it. Who has one time alone would take a "no" for an answer to that.
bool ComesToNewTime(const CEMailMeetingInfo& meeting, CApplicationResource& services) {
    // The rows give only ids, and a meeting may not be found for each. A version counts if it is
    // alive, has the same organizer, comes from a colleague, and has both a higher sequence and
    // another start.
    const auto others = services.CalendarDatabaseManager()->ListProposed(meeting.GetMeetingId());
    return std::ranges::any_of(others, [&](const auto& row) {
        const auto moved = services.MeetingManager()->GetMeeting(row->meetingid);
        return moved && !moved->IsDeleted() && moved->GetOrganizer() == meeting.GetOrganizer() &&
               AreColleagues(moved->GetInviter(), moved->GetOrganizer()) &&
               moved->GetSequence() > meeting.GetSequence() &&
               moved->GetStartTime() != meeting.GetStartTime();
    });
}

// The parameters go straight behind "ATTENDEE", so they must be empty or begin with a semicolon.
// The set gives each address one line.
struct attendees_t {
    std::string parameters;
    std::set<std::string> addresses;
};

// `original` is when a single day of a series was to start.
CCalNode EventOf(const CEMailMeetingInfo& meeting, const attendees_t& attendees, std::int64_t sequence,
                 int start, std::optional<int> original = {}) {
    // Read once, so that the three stamps below agree.
    const std::string now = TimeHelper::GetUtcString(TimeHelper::Now());
    CCalNode event("VEVENT");
    event.AddProperty("UID", MeetingIds::UidOf(meeting.GetMeetingId()));
    // An all-day occurrence is named by its date. The local day times the seconds of a day is
    // midnight UTC of that date, so the first eight characters are the right day. Converting the
    // start itself would name the day before wherever local midnight is still the previous day in
    // UTC.
    if (original && meeting.IsAllDay())
        event.AddProperty(
            "RECURRENCE-ID;VALUE=DATE",
            TimeHelper::GetUtcString(LocalDays::Of(*original) * LocalDays::kSeconds).substr(0, 8));
    else if (original)
        event.AddProperty("RECURRENCE-ID", TimeHelper::GetUtcString(*original));
    event.AddProperty("CLASS", "PUBLIC");
    event.AddProperty("ORGANIZER", "MAILTO:" + OnOneLine(meeting.GetOrganizer()));
    for (const std::string& address : attendees.addresses)
        event.AddProperty("ATTENDEE" + attendees.parameters, "MAILTO:" + OnOneLine(address));
    event.AddProperty("SUMMARY", ToldByOrganizer(meeting, &CEMailMeetingInfo::GetSubject));
    event.AddProperty("LOCATION", ToldByOrganizer(meeting, &CEMailMeetingInfo::GetAddress));
    event.AddProperty("DESCRIPTION", "");
    // Start and end are given in UTC, so the event needs no description of a time zone.
    event.AddProperty("DTSTART", TimeHelper::GetUtcString(start));
    event.AddProperty("DTEND", TimeHelper::GetUtcString(meeting.GetEndOf(start)));
    // By these the other's program knows what is outdated.
    if (sequence > 0)
        event.AddProperty("SEQUENCE", std::to_string(sequence));
    for (const char* stamp : {"CREATED", "DTSTAMP", "LAST-MODIFIED"})
        event.AddProperty(stamp, now);
    return event;
}

// Who is invited to some days of a series answers for all of those.
std::string __GetReplyContent(const std::string& address, const CEMailMeetingInfo& meeting,
                              ical_response_type_t answer) {
    // The answer stands in the PARTSTAT of the one attendee, who is the person.
    CCalNode calendar = NewCalendar("REPLY");
    const attendees_t person{";PARTSTAT=" + CEMailMeetingResponseInfo::TextOf(answer), {address}};
    const int sequence = meeting.GetSequence();
    const auto dates = meeting.GetChangedOccurrences();
    // Each pair is the start by the rule and the start now, 0 if off. With one day off and one at
    // 1600, only the second is answered for, at 1600. With both off, both are answered for at
    // their original starts, or the reply would hold no event.
    const bool areAllOff = std::ranges::all_of(dates, [](const auto& date) { return date.second == 0; });
    // One event without RECURRENCE-ID answers for the whole meeting. Otherwise only single days
    // are known, and each gets an event that names it.
    if (meeting.GetLastModifiedTime() != 0)
        calendar.AddChild(EventOf(meeting, person, sequence, meeting.GetStartTime()));
    else
        for (const auto& [original, start] : dates)
            if (start != 0 || areAllOff) // the person has declined each, and says yes after all
                calendar.AddChild(
                    EventOf(meeting, person, sequence, start != 0 ? start : original, original));
    return calendar.GetContent();
}

// The organizer need not hear what no longer holds, least of all after what does.
void DropUnsentAnswers(CApplicationResource& services, const std::string& meetingId) {
    const auto loop = services.EMailSendLoop();
    const auto& drafts = services.EMailDraftManager();
    // Both the kind of part and the meeting's id must fit, so answers to other meetings and other
    // mails on this one stay.
    const auto answers = [&](const boost::shared_ptr<CDraftAttachmentInfo>& file) {
        return file->GetFileType() == draft_file_meeting_reply && file->GetCID() == meetingId;
    };
    // The list must be loaded before it is read. The loop runs over a copy, since Delete may
    // change the list meanwhile. A mail that is being sent or may have arrived stays: deleting it
    // here wouldn't call it back.
    drafts->LoadSentList();
    for (const auto& draft : std::vector(drafts->GetSentList()))
        if (const std::string& id = draft->GetEMailId();
            std::ranges::any_of(draft->GetAttachmentList(), answers) && !loop->IsSending(id) &&
            !loop->GetJournal()->Get(id).MayHaveArrived())
            drafts->Delete(id);
}

// What was attached to the invitation beside its calendar part tells the old time.
bool IsCalendarFile(const boost::shared_ptr<CDraftAttachmentInfo>& file) {
    // Compared in lower case, so that "INVITE.ICS" is found too.
    return AsciiText::Lower(file->GetName()).ends_with(".ics");
}

// With the name that the person is known by.
void AddPerson(const CEMailMeetingInfo& meeting, const std::string& address,
               CDraftAddressMetaInfoList& list) {
    // The name goes along only if IsOwnName accepts it; otherwise the recipient stands there by
    // address alone.
    const auto known = CModelServices(meeting).Addresses()->GetOrInsert(address);
    const bool isOwn = IsOwnName(meeting.GetContext(), known->GetName(), address);
    list.AddAddress(OnOneLine(address), isOwn ? OnOneLine(known->GetName()) : "");
}

// In the invitation's thread.
draft_ptr NewMail(const CEMailMeetingInfo& meeting, const std::string& subject, const std::string& text,
                  const std::set<std::string>& recipients,
                  const std::string& id = "qzt_" + UUIDHelper::RandomOne()) {
    const auto account = meeting.GetContext()->EMailAccountManager();
    const std::string address = account->GetAccount(), name = account->GetNickName();
    // The id matters to callers: answers take the default, while TellWhoIsLeftOut passes one from
    // NewChangeId.
    const auto draft = EMailNS::CEMailDraftManager::Of(meeting.GetContext())->FakeDraft(id);
    // The prefix is text of our own; only what comes from the meeting has to be put on one line.
    draft->SetSubject(subject + OnOneLine(ToldByOrganizer(meeting, &CEMailMeetingInfo::GetSubject)));
    // The text is escaped for the HTML body and stays as it is for the plain one.
    draft->SetBody(HtmlTextHelper::Escape(text), text);
    draft->SetSendingContent(draft->GetBody());
    draft->SetFrom(name.empty() ? address : name + "<" + address + ">");
    const auto to = boost::make_shared<CDraftAddressMetaInfoList>();
    for (const std::string& recipient : recipients)
        AddPerson(meeting, recipient, *to);
    draft->SetTo(to);
    // The references put it into the thread; a caller who doesn't want that must clear them
    // afterwards.
    if (const auto invitation = meeting.GetInvitation())
        draft->SetRefList(ReplyUtils::ListReferences(*invitation));
    return draft;
}

// Of what was made with another program, only the answers of guests may have come here.
bool IsInPersonsWords(const CEMailMeetingInfo& meeting) {
    const auto invitation = meeting.GetInvitation();
    // If the invitation is at hand, its sender decides. Without it the meeting counts as the
    // person's, unless it is only told of.
    return invitation ? invitation->IsFromPerson() : !meeting.IsOnlyToldOf();
}

// Answers also come from those who read a list that is invited, or to whom an attendee has handed the
// invitation on. The person may never have seen them among the recipients.
bool IsInvited(const CEMailMeetingInfo& meeting, const std::string& address) {
    const auto invitation = meeting.GetInvitation();
    // Without an invitation nobody can be ruled out, so everybody counts as invited. Only the
    // recipients are put in lower case here: `address` must come in lower case already.
    return !invitation || std::ranges::any_of(invitation->GetAddressList(), [&](const auto& recipient) {
        return AsciiText::Lower(recipient) == address;
    });
}

CEMailDraftItemInfo::list_ptr Attendees(CEMailMeetingInfo& meeting, EMailNS::attendee_role_t role) {
    const auto list = boost::make_shared<CDraftAddressMetaInfoList>();
    // Some programs name the organizer among the guests, as the chair.
    const std::string chair = role == EMailNS::attendee_optional ? meeting.GetOrganizer() : "";
    // For required guests `chair` is empty, so the comparison drops only those without an address,
    // and an organizer who is listed as required stays.
    for (const auto& member : meeting.GetMembers())
        if (member->GetRequired() == role && member->GetEMail() != chair)
            AddPerson(meeting, member->GetEMail(), *list);
    const bool isListKnown = IsInPersonsWords(meeting);
    for (const auto& guest : list->GetList()) { // one who wasn't invited may be called like a room
        const std::string address = AsciiText::Lower(guest->GetEMail());
        // The address stays hidden only for a friend, or for one whom the person's own invitation
        // has named. For anybody else the name alone could deceive.
        guest->ShowAddress(!(isListKnown && IsInvited(meeting, address)) &&
                           !IsFriend(meeting.GetContext(), address));
    }
    return list;
}

std::set<std::string> RecipientsOf(CEMailDraftItemInfo& mail) {
    // Lower case makes one entry of an address that stands in several lists, and lets callers
    // compare the sets directly.
    std::set<std::string> recipients;
    for (const auto& list : {mail.GetTo(), mail.GetCc(), mail.GetBcc()})
        for (const auto& entry : list->GetList())
            recipients.insert(AsciiText::Lower(entry->GetEMail()));
    return recipients;
}

// By this update, or by one that is still to go: whoever wrote that saw the calendar as it was before.
std::set<std::string> ListInvited(const CEMailMeetingInfo& meeting, CEMailDraftItemInfo& update) {
    // Recipients of updates that still wait are added, as the calendar's own list may not have
    // them yet.
    std::set<std::string> invited = RecipientsOf(update);
    for (const auto& draft : ListUnsentChanges(meeting, draft_file_meeting_update))
        invited.merge(RecipientsOf(*CopyForSending(draft)));
    return invited;
}

// An update may go while the cancellation is being written.
void AddNewlyInvited(const CEMailMeetingInfo& meeting, CEMailDraftItemInfo& cancellation) {
    // Taken before anybody is added. ListInvited also returns the cancellation's own recipients,
    // who are sorted out by this set. Mailboxes are compared and not strings, so another spelling
    // of an address doesn't bring a second copy.
    const std::set<std::string> known = RecipientsOf(cancellation);
    const auto to = cancellation.GetTo();
    for (const std::string& address : ListInvited(meeting, cancellation))
        if (std::ranges::none_of(known, [&](const auto& other) { return MayBeSameMailbox(address, other); }))
            AddPerson(meeting, address, *to);
    cancellation.SetTo(to);
}

// `isLeftOut` is asked in lower case.
template <class Condition>
std::string WithoutAttendees(const std::string& text, const Condition& isLeftOut) {
    // Lines are split at "\n" and keep their "\r", which is trimmed only for the question, so
    // joining gives back the remaining text unchanged. The last ":MAILTO:" is searched, as
    // parameters before it may hold colons. An ATTENDEE line without it is asked about with an
    // empty address.
    static const std::string kScheme = ":MAILTO:";
    std::vector<std::string> lines;
    boost::split(lines, text, boost::is_any_of("\n"));
    std::erase_if(lines, [&](const std::string& line) {
        const auto scheme = line.rfind(kScheme);
        const std::string address = scheme == line.npos ? "" : line.substr(scheme + kScheme.size());
        return line.starts_with("ATTENDEE") && isLeftOut(AsciiText::Lower(boost::trim_right_copy(address)));
    });
    return boost::join(lines, "\n");
}

bool BeginsWithEmptyLine(const std::string& html) {
    std::size_t place = 0;
    // Skips opening tags until text or a line break comes: "<div><br></div>" moves to place 5 and
    // is true, "<div>Hi" stops at "H" and is false. A tag that is never closed moves the place to
    // the end, which ends the loop.
    while (html.compare(place, 1, "<") == 0 && html.compare(place, 3, "<br") != 0)
        place = std::min(html.find('>', place), html.size() - 1) + 1;
    return html.compare(place, 3, "<br") == 0;
}

bool MayHaveGone(IEMailSendLoop& loop, const std::string& draftId) {
    // One record of handing over or delivery is enough, even if the mail as a whole isn't held to
    // have arrived: somebody may know of it by now.
    const auto& journal = loop.GetJournal();
    return loop.IsSending(draftId) || journal->Get(draftId).MayHaveArrived() ||
           !journal->Find(draftId, send_record_t::handed_over).empty() ||
           !journal->Find(draftId, send_record_t::delivered).empty();
}

// `text` is the update's calendar part: it names also those whom the person has given up to reach.
std::set<std::string> FindLeftOut(CEMailMeetingInfo& meeting, CEMailDraftItemInfo& update,
                                  const std::string& text) {
    // Searched with the colon before and the "\r" behind, so that an address isn't found inside a
    // longer one. This relies on each line of the part ending in "\r\n".
    const std::string named = AsciiText::Lower(text);
    std::set<std::string> staying = ListInvited(meeting, update), leftOut;
    // The organizer is never told to be left out, even if the update doesn't go to them.
    staying.insert(AsciiText::Lower(meeting.GetOrganizer()));
    for (const auto& member : meeting.GetMembers()) {
        const std::string address = AsciiText::Lower(member->GetEMail());
        // Left out is only who is listed, was invited, is no longer named in the update, and
        // shares no mailbox with anyone who still gets mail. The mailbox test keeps a guest whose
        // address is merely written in a new way from getting a cancellation.
        if (member->GetRequired() != EMailNS::attendee_unlisted && IsInvited(meeting, address) &&
            named.find(":mailto:" + address + "\r") == named.npos &&
            std::ranges::none_of(staying,
                                 [&](const auto& other) { return MayBeSameMailbox(address, other); }))
            leftOut.insert(address);
    }
    return leftOut;
}

} // namespace

// The method tells the other's program what to do with the events, such as "REPLY" or "CANCEL".
CCalNode NewCalendar(const std::string& method) {
    CCalNode calendar("VCALENDAR");
    calendar.AddProperty("VERSION", "2.0");
    calendar.AddProperty("CALSCALE", "GREGORIAN");
    calendar.AddProperty("PRODID", kOwnProduct);
    calendar.AddProperty("METHOD", method);
    return calendar;
}

// The record is kept as the path. It matters whether it is empty: ListUnsentChanges passes over
// parts without one, and IsForLeftOut knows cancellations for those left out by that.
boost::shared_ptr<CDraftAttachmentInfo> NewPart(const std::string& meetingId, int fileType,
                                                const std::string& record, const std::string& text) {
    EMailNS::DraftAttachmentBean row;
    row.cid = meetingId;
    row.fileType = fileType;
    row.fullPath = record;
    row.content = text;
    return CDraftAttachmentInfo::CreateNew(row);
}

// Of the ATTENDEE lines only that of this address stays, compared in lower case, so that a
// recipient doesn't learn of the others from the calendar part.
std::string TextFor(const std::string& address, const std::string& text) {
    return WithoutAttendees(
        text, [own = AsciiText::Lower(address)](const std::string& other) { return other != own; });
}

std::vector<draft_ptr> ListUnsentChanges(const CEMailMeetingInfo& meeting, draft_file_type_t kind) {
    const auto isMeant = [&](const auto& file) {
        return file->GetFileType() == kind && file->GetCID() == meeting.GetMeetingId() &&
               !file->GetFullPath().empty();
    };
    const auto drafts = EMailNS::CEMailDraftManager::Of(meeting.GetContext());
    const auto loop = meeting.GetContext()->AppRes()->EMailSendLoop();
    // The list must be loaded before it is read; what is thinned out below is a copy.
    drafts->LoadSentList();
    std::vector<draft_ptr> unsent = drafts->GetSentList();
    std::erase_if(unsent, [&](const draft_ptr& draft) {
        const std::string& id = draft->GetEMailId();
        // Unsent means on its way now or marked to be tried again. It must also carry a part of
        // this kind, for this meeting and with a record, which excludes what TellWhoIsLeftOut has
        // sent.
        return !(loop->IsSending(id) || loop->GetJournal()->Get(id).again) ||
               std::ranges::none_of(draft->GetAttachmentList(), isMeant);
    });
    return unsent;
}

// Updates, cancellations and word to those left out share this prefix, while answers have that of
// NewMail.
std::string NewChangeId() {
    return "ical_modify_" + UUIDHelper::RandomOne();
}

void SendReply(CEMailMeetingInfo& meeting, ical_response_type_t answer) {
    // The answer is the index, so the order must follow ical_response_type_t; the check below
    // turns away anything outside the table.
    static constexpr struct {
        const char* subject;
        const char* sentence;
    } texts[] = {{"ACCEPTED:", " has replied yes to this invitation."},
                 {"TENTATIVE:", " has replied maybe to this invitation."},
                 {"DECLINED:", " has replied no to this invitation."}};
    const auto services = meeting.GetContext()->AppRes();
    if (!services || meeting.IsOwn() || answer < 0 || answer >= std::ssize(texts))
        return;
    // The person may not be among the guests, as when invited through a list. Then there is
    // nothing to record, but the answer still goes out.
    if (const auto own = meeting.GetOwnMember()) {
        if (own->IsSent(answer)) // a double click
            return;
        // Set here at once and in the database later, so a second click already finds the new
        // answer.
        own->SetResponseType(answer);
        services->EMailSyncToDbLoop()->ASyncUpdateMeetingResponse(meeting.GetMeetingId(), own->GetEMail(),
                                                                  answer);
    }
    // Done before the returns below: the invitation counts as read even if no mail goes out.
    services->EMailSyncToDbLoop()->ASyncSetEMailListReaded(
        std::vector{EMailNS::CEMailContentBeanID(meeting.GetEMailRecordId())}, true);
    if (!NamesOneMailbox(meeting.GetOrganizer())) // as a ticket, which has none: nobody waits for it
        return;
    // Comes before the next return, so a "yes" that still waits is dropped even when the "no"
    // isn't sent.
    DropUnsentAnswers(*services, meeting.GetMeetingId());
    if (answer == ical_response_declined && (IsSuggested(meeting) || ComesToNewTime(meeting, *services)))
        return; // which is no "no" to the organizer

    const auto account = meeting.GetContext()->EMailAccountManager();
    const auto draft =
        NewMail(meeting, Utf8(Text(texts[answer].subject)),
                account->GetNickName() + Utf8(Text(texts[answer].sentence)), {meeting.GetOrganizer()});
    // The meeting's id goes in as the part's CID, by which DropUnsentAnswers finds this mail if
    // the person changes their mind.
    draft->SetAttachmentList({NewPart(meeting.GetMeetingId(), draft_file_meeting_reply, {},
                                      __GetReplyContent(account->GetAccount(), meeting, answer))});
    services->EMailSendLoop()->SendEMail(draft);
}

void DropUnsentUpdates(CEMailDraftItemInfo& cancellation) {
    const auto services = cancellation.GetContext()->AppRes();
    const auto& files = cancellation.GetAttachmentList();
    // The cancellation doesn't know its meeting itself; the calendar part's CID leads there.
    // Without a part or a meeting nothing is changed.
    const auto part = std::ranges::find(files, draft_file_meeting_cancel, &CDraftAttachmentInfo::GetFileType);
    const auto meeting =
        services && part != files.end() ? services->MeetingManager()->GetMeeting((*part)->GetCID()) : nullptr;
    if (!meeting)
        return;
    // `invited` begins with the guests in the calendar. `unaware` gathers those whom only an
    // update that never went out would have told.
    std::set<std::string> invited, unaware;
    for (const auto& member : meeting->GetMembers())
        invited.insert(AsciiText::Lower(member->GetEMail()));
    for (const auto& update : ListUnsentChanges(*meeting, draft_file_meeting_update)) {
        // Recipients of an update that may have gone count as invited and it stays; any other is
        // deleted, once its recipients have been read. If Ann is in the calendar and Ben only in
        // an update that never went, the cancellation goes to Ann alone.
        const bool mayHaveGone = MayHaveGone(*services->EMailSendLoop(), update->GetEMailId());
        (mayHaveGone ? invited : unaware).merge(RecipientsOf(*CopyForSending(update)));
        if (!mayHaveGone)
            services->EMailDraftManager()->Delete(update->GetEMailId());
    }
    const auto isUnaware = [&](const auto& entry) {
        const std::string address = AsciiText::Lower(entry->GetEMail());
        return unaware.contains(address) && !invited.contains(address);
    };
    const auto to = cancellation.GetTo(), cc = cancellation.GetCc();
    // Tested before anything is removed, so in this case lists and calendar part both stay as they
    // were.
    if (std::ranges::all_of(to->GetList(), isUnaware) && std::ranges::all_of(cc->GetList(), isUnaware))
        return; // it must go to somebody
    std::erase_if(to->GetList(), isUnaware);
    std::erase_if(cc->GetList(), isUnaware);
    cancellation.SetTo(to);
    cancellation.SetCc(cc);
    // Read after the lists have been thinned out: whoever still gets the mail, by Bcc for
    // instance, keeps their line in the calendar part.
    const std::set<std::string> staying = RecipientsOf(cancellation);
    (*part)->SetContent(WithoutAttendees((*part)->GetContent(), [&](const std::string& address) {
        return unaware.contains(address) && !staying.contains(address);
    }));
}

void TellWhoIsLeftOut(const draft_ptr& update) {
    const auto& files = update->GetAttachmentList();
    const auto part = std::ranges::find(files, draft_file_meeting_update, &CDraftAttachmentInfo::GetFileType);
    const auto manager = CMeetingManager::Of(update->GetContext());
    const auto meeting = part != files.end() && manager ? manager->GetMeeting((*part)->GetCID()) : nullptr;
    // The set is empty if there is no part, no meeting, or a meeting that isn't the person's. The
    // return below therefore also ensures that `meeting` isn't null in what follows.
    const attendees_t leftOut{"", meeting && meeting->IsOwn()
                                      ? FindLeftOut(*meeting, *update, (*part)->GetContent())
                                      : std::set<std::string>()};
    if (leftOut.addresses.empty())
        return;
    CCalNode calendar = NewCalendar("CANCEL");
    // It takes the next sequence, so that the other's program holds this for newer than the
    // invitation it has.
    CCalNode event = EventOf(*meeting, leftOut, meeting->GetNextSequence(), meeting->GetStartTime());
    event.AddProperty("X-ZORVAN-GOES-ON", "TRUE"); // or the copy in Sent would cancel it here
    calendar.AddChild(event);
    const auto draft =
        NewMail(*meeting, "", Utf8(Text("You are no longer invited to this meeting.")), leftOut.addresses,
                NewChangeId()); // or it would count as written to them
    // NewMail leaves out the title of a meeting that may be forged, which would make the subject
    // empty here; that of the update stands in.
    if (meeting->MayBeForged())
        draft->SetSubject(Utf8(update->GetSubject()));
    draft->SetDraftType(update->GetDraftType()); // who doesn't know of the others shall not learn of them now
    draft->SetRefList({}); // or an answer to the conversation of all would go to those alone
    // The record is empty on purpose: by that IsForLeftOut tells this part from a cancellation of
    // the whole meeting.
    draft->SetAttachmentList(
        {NewPart(meeting->GetMeetingId(), draft_file_meeting_cancel, {}, calendar.GetContent())});
    update->GetContext()->AppRes()->EMailSendLoop()->SendEMail(draft);
}

// The person's own cancellations have a record.
bool IsForLeftOut(const CDraftAttachmentInfo& part) {
    return part.GetFileType() == draft_file_meeting_cancel && part.GetFullPath().empty();
}

draft_ptr DraftChange(CEMailMeetingInfo& meeting, draft_file_type_t kind, const std::string& record) {
    const auto draft = EMailNS::CEMailDraftManager::Of(meeting.GetContext())->CreateOrGet(NewChangeId());
    // The subject is what the calendar says now, not the organizer's first wording as in answers:
    // here the person is the one who tells.
    draft->SetSubject(OnOneLine(meeting.GetSubject()));
    draft->SetTo(Attendees(meeting, EMailNS::attendee_required));
    draft->SetCc(Attendees(meeting, EMailNS::attendee_optional));
    if (kind == draft_file_meeting_cancel)
        AddNewlyInvited(meeting, *draft);

    // Words from elsewhere aren't passed on as the person's: without this the body begins empty.
    // Otherwise it is the invitation as it reads on screen, or the description if that gives
    // nothing.
    const bool isOfPerson = IsInPersonsWords(meeting);
    const auto invitation = isOfPerson ? meeting.GetInvitation() : nullptr;
    std::string body = invitation ? TextAsRead::GetForPane(*invitation) : "";
    if (body.empty() && isOfPerson)
        TextToHtml(body = meeting.GetDescription());
    if (invitation) {
        const std::string references = ReplyUtils::ListReferences(*invitation);
        // Only a cancellation is put into the invitation's thread here.
        if (kind == draft_file_meeting_cancel)
            draft->SetRefList(references);
        // The files are taken over under this draft's id. SetAttachmentList replaces the whole
        // list, so the calendar part must be added after it, further below.
        auto files = CarriedFiles(*invitation, draft->GetEMailId());
        std::erase_if(files, IsCalendarFile);
        draft->SetAttachmentList(files);
        body = ReplyUtils::GreetAll(*invitation, body);
        // If the invitation went to each guest individually, so does this, and the greeting is
        // redone for that after GreetAll.
        if (ReplyUtils::AnswersIndividual(references)) {
            draft->SetDraftType(draft_type_individually);
            body = IBatchEMailSendOpViewAction::GreetAgain(body);
        }
    }
    // Only kind, meeting and record are set; the part's content is still empty when the draft is
    // returned.
    draft->GetAttachmentList().push_back(NewPart(meeting.GetMeetingId(), kind, record));
    // Comes last, since the greetings above may have changed how the body begins.
    if (!BeginsWithEmptyLine(body)) // for what is new, above what the guests know
        body.insert(0, "<div><br></div>");
    draft->SetBody(body, {});
    return draft;
}

} // namespace Varnu::PluginNS::MeetingMail
