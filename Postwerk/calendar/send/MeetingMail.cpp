#include "Postwerk/calendar/send/MeetingMail.h"

#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/calendar/sync/MeetingIntake.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/send/draft/CarriedFiles.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"

namespace Varnu::PluginNS::MeetingMail {
namespace {

using namespace MeetingTexts;

// What an invitation says becomes header lines of ours.
std::string OnOneLine(std::string text) {
    std::erase_if(text, [](unsigned char c) { return c < ' ' || c == 0x7f; });
    return text;
}

// `original` is when a single day of a series was to start.
CCalNode AnswerFor(const std::string& address, const CEMailMeetingInfo& meeting, ical_response_type_t answer,
                   int start, std::optional<int> original = {}) {
    const std::string now = TimeHelper::GetUtcString(TimeHelper::Now());
    CCalNode event("VEVENT");
    event.AddProperty("UID", MeetingIds::UidOf(meeting.GetMeetingId()));
    if (original && meeting.IsAllDay())
        event.AddProperty(
            "RECURRENCE-ID;VALUE=DATE",
            TimeHelper::GetUtcString(LocalDays::Of(*original) * LocalDays::kSeconds).substr(0, 8));
    else if (original)
        event.AddProperty("RECURRENCE-ID", TimeHelper::GetUtcString(*original));
    event.AddProperty("CLASS", "PUBLIC");
    event.AddProperty("ORGANIZER", "MAILTO:" + OnOneLine(meeting.GetOrganizer()));
    event.AddProperty("ATTENDEE;PARTSTAT=" + CEMailMeetingResponseInfo::TextOf(answer), "MAILTO:" + address);
    event.AddProperty("SUMMARY", meeting.GetSubject());
    event.AddProperty("LOCATION", meeting.GetAddress());
    event.AddProperty("DESCRIPTION", "");
    event.AddProperty("DTSTART", TimeHelper::GetUtcString(start));
    event.AddProperty("DTEND", TimeHelper::GetUtcString(meeting.GetEndOf(start)));
    // By these the organizer's program knows an answer that is outdated.
    if (meeting.GetSequence() > 0)
        event.AddProperty("SEQUENCE", std::to_string(meeting.GetSequence()));
    for (const char* stamp : {"CREATED", "DTSTAMP", "LAST-MODIFIED"})
        event.AddProperty(stamp, now);
    return event;
}

// Who is invited to some days of a series answers for all of those.
std::string __GetReplyContent(const std::string& address, const CEMailMeetingInfo& meeting,
                              ical_response_type_t answer) {
    CCalNode calendar = NewCalendar("REPLY");
    if (meeting.GetLastModifiedTime() != 0)
        calendar.AddChild(AnswerFor(address, meeting, answer, meeting.GetStartTime()));
    else
        for (const auto& [original, start] : meeting.GetChangedOccurrences())
            if (start != 0)
                calendar.AddChild(AnswerFor(address, meeting, answer, start, original));
    return calendar.GetContent();
}

// The organizer need not hear what no longer holds, least of all after what does.
void DropUnsentAnswers(CApplicationResource& services, const std::string& meetingId) {
    const auto loop = services.EMailSendLoop();
    const auto& drafts = services.EMailDraftManager();
    const auto answers = [&](const boost::shared_ptr<CDraftAttachmentInfo>& file) {
        return file->GetFileType() == draft_file_meeting_reply && file->GetCID() == meetingId;
    };
    drafts->LoadSentList();
    for (const auto& draft : std::vector(drafts->GetSentList()))
        if (const std::string& id = draft->GetEMailId();
            std::ranges::any_of(draft->GetAttachmentList(), answers) && !loop->IsSending(id) &&
            !loop->GetJournal()->Get(id).MayHaveArrived())
            drafts->Delete(id);
}

// What was attached to the invitation beside its calendar part tells the old time.
bool IsCalendarFile(const boost::shared_ptr<CDraftAttachmentInfo>& file) {
    return AsciiText::Lower(file->GetName()).ends_with(".ics");
}

// With the name that the person is known by.
void AddPerson(const CEMailMeetingInfo& meeting, const std::string& address,
               CDraftAddressMetaInfoList& list) {
    const auto known = CModelServices(meeting).Addresses()->GetOrInsert(address);
    list.AddAddress(OnOneLine(address), OnOneLine(known->GetName()));
}

CEMailDraftItemInfo::list_ptr Attendees(CEMailMeetingInfo& meeting, EMailNS::attendee_role_t role) {
    const auto list = boost::make_shared<CDraftAddressMetaInfoList>();
    for (const auto& member : meeting.GetMembers())
        if (member->GetRequired() == role)
            AddPerson(meeting, member->GetEMail(), *list);
    return list;
}

} // namespace

CCalNode NewCalendar(const std::string& method) {
    CCalNode calendar("VCALENDAR");
    calendar.AddProperty("VERSION", "2.0");
    calendar.AddProperty("CALSCALE", "GREGORIAN");
    calendar.AddProperty("PRODID", kOwnProduct);
    calendar.AddProperty("METHOD", method);
    return calendar;
}

boost::shared_ptr<CDraftAttachmentInfo> NewPart(const std::string& meetingId, int fileType,
                                                const std::string& record, const std::string& text) {
    EMailNS::DraftAttachmentBean row;
    row.cid = meetingId;
    row.fileType = fileType;
    row.fullPath = record;
    row.content = text;
    return CDraftAttachmentInfo::CreateNew(row);
}

std::string NewChangeId() {
    return "ical_modify_" + UUIDHelper::RandomOne();
}

void SendReply(CEMailMeetingInfo& meeting, ical_response_type_t answer) {
    static constexpr struct {
        const char* subject;
        const char* sentence;
    } texts[] = {{"ACCEPTED:", " has replied yes to this invitation."},
                 {"TENTATIVE:", " has replied maybe to this invitation."},
                 {"DECLINED:", " has replied no to this invitation."}};
    const auto services = meeting.GetContext()->AppRes();
    if (!services || meeting.IsOwn() || answer < 0 || answer >= std::ssize(texts))
        return;
    if (const auto own = meeting.GetOwnMember()) {
        if (own->IsSent(answer)) // a double click
            return;
        own->SetResponseType(answer);
        services->EMailSyncToDbLoop()->ASyncUpdateMeetingResponse(meeting.GetMeetingId(), own->GetEMail(),
                                                                  answer);
    }
    if (meeting.GetOrganizer().empty()) // a ticket's: nobody waits for it
        return;

    const auto account = meeting.GetContext()->EMailAccountManager();
    const std::string address = account->GetAccount(), name = account->GetNickName();
    const std::string body = name + Utf8(Text(texts[answer].sentence));
    const auto draft = services->EMailDraftManager()->FakeDraft("qzt_" + UUIDHelper::RandomOne());
    draft->SetSubject(Utf8(Text(texts[answer].subject)) + OnOneLine(meeting.GetSubject()));
    draft->SetBody(HtmlTextHelper::Escape(body), body);
    draft->SetSendingContent(draft->GetBody());
    draft->SetFrom(name.empty() ? address : name + "<" + address + ">");
    const auto organizer = boost::make_shared<CDraftAddressMetaInfoList>();
    AddPerson(meeting, meeting.GetOrganizer(), *organizer);
    draft->SetTo(organizer);
    if (const auto invitation = meeting.GetInvitation())
        draft->SetRefList(ReplyUtils::ListReferences(*invitation->GetHeader()));
    draft->SetAttachmentList({NewPart(meeting.GetMeetingId(), draft_file_meeting_reply, {},
                                      __GetReplyContent(address, meeting, answer))});
    DropUnsentAnswers(*services, meeting.GetMeetingId());
    services->EMailSendLoop()->SendEMail(draft);
}

draft_ptr DraftChange(CEMailMeetingInfo& meeting, draft_file_type_t kind, const std::string& record) {
    const auto draft = EMailNS::CEMailDraftManager::Of(meeting.GetContext())->CreateOrGet(NewChangeId());
    draft->SetSubject(OnOneLine(meeting.GetSubject()));
    draft->SetTo(Attendees(meeting, EMailNS::attendee_required));
    draft->SetCc(Attendees(meeting, EMailNS::attendee_optional));

    std::string body;
    if (const auto invitation = meeting.GetInvitation()) {
        if (kind == draft_file_meeting_cancel)
            draft->SetRefList(ReplyUtils::ListReferences(*invitation->GetHeader()));
        auto files = CarriedFiles(*invitation, draft->GetEMailId());
        std::erase_if(files, IsCalendarFile);
        draft->SetAttachmentList(files);
        if (const auto text = invitation->GetTextPart())
            body = text->GetText();
    }
    draft->GetAttachmentList().push_back(NewPart(meeting.GetMeetingId(), kind, record));
    if (body.empty())
        TextToHtml(body = meeting.GetDescription());
    draft->SetBody(body, {});
    return draft;
}

} // namespace Varnu::PluginNS::MeetingMail
