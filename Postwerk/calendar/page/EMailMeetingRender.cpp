/*
 * Builds what a page or a printout shows of one meeting. GetJson and GetHtml both look the meeting
 * up by its id and ask ToldBy what the mail at hand says, which may concern a single occurrence;
 * times, place, title and notes then come from that answer and not from the meeting directly. For
 * the page, further helpers decide which name a guest may go by and put pictures into an
 * appointment's text. GetHtml keeps its result, while GetJson works anew at each call.
 */
#include "Postwerk/calendar/page/EMailMeetingRender.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/cipher/Base64.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/calendar/model/MeetingConflicts.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/helper/EMailTplManager.h"
#include "Postwerk/helper/HtmlRenderHelper.h"
#include "Postwerk/helper/MimeUtils.h"
#include "Postwerk/helper/ReaderName.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/algorithm/string/predicate.hpp>

namespace Varnu::PluginNS {
namespace {

using json11::Json;
using namespace MeetingTexts;

// What the invitation itself calls its guests, if anything, by their addresses.
std::map<std::string, std::string> NamesOfInvited(const CEMailMeetingInfo& meeting) {
    // emplace keeps the first entry, so To wins over Cc for an address in both. A title that only
    // repeats the address is stored as empty, yet the address stays in the map: Person asks the
    // map who was invited at all.
    std::map<std::string, std::string> names;
    const auto invitation = meeting.GetInvitation();
    if (const auto header = invitation ? invitation->GetHeader() : nullptr)
        for (const auto* list : {&header->GetToAddressList(), &header->GetCcList()})
            for (const auto& guest : *list)
                names.emplace(guest->GetEMail(),
                              guest->GetTitle() == guest->GetEMail() ? "" : guest->GetTitle());
    return names;
}

// Another mail may have put any words in the place of the name.
std::string NameOf(const CEMailMeetingInfo& meeting, const CEMailAddress& guest,
                   const std::map<std::string, std::string>& invited) {
    // Tried in this order: the person's own name for the address, the name in the invitation, the
    // part before the last '@'. An address without '@' stays whole, as substr then takes
    // everything.
    const std::string& address = guest.GetEMail();
    if (IsOwnName(meeting.GetContext(), guest.GetName(), address))
        return guest.GetName();
    const auto named = invited.find(address);
    return named == invited.end() || named->second.empty() ? address.substr(0, address.rfind('@'))
                                                           : named->second;
}

Json::object Person(const CEMailMeetingInfo& meeting, const std::string& address,
                    const std::map<std::string, std::string>& invited, bool isInCrowd) {
    // Leaves before the lookup below, so that no entry is made for an empty address.
    if (address.empty())
        return {{"nickName", ""}, {"address", ""}};
    const auto known = CModelServices(meeting).Addresses()->GetOrInsert(address);
    const std::string name = NameOf(meeting, *known, invited);
    const bool isOwn = known->GetEMail() == AsciiText::Lower(GetOwnAddress(*meeting.GetContext()));
    // Anybody can answer the person's invitation, and be called like a room.
    const bool isExpected = isOwn || !meeting.IsOwn() || invited.contains(known->GetEMail()) ||
                            IsFriend(meeting.GetContext(), address);
    // A name is shown only if every test passes; otherwise the address stands in its place too.
    // HasNamesake comes last because it is the slow one, and && skips it for the crowd, for the
    // unexpected and for the person themselves.
    const bool isClear = !isInCrowd && isExpected && !NamesReader(name) &&
                         (isOwn || !HasNamesake(meeting, name, known->GetEMail()));
    return {{"nickName", isClear ? name : known->GetEMail()}, {"address", known->GetEMail()}};
}

// The person waits while namesakes are looked for. Behind so many others, guests go by their addresses.
Json::array Attendees(CEMailMeetingInfo& meeting) {
    // Counts the guests already listed: the first 100 may have names, from the 101st on no
    // namesakes are looked for.
    constexpr std::size_t kMostNames = 100;
    const auto invited = NamesOfInvited(meeting);
    Json::array items;
    for (const auto& member : meeting.GetMembers()) {
        // An organizer with a real address stays among the guests; only a made-up one is skipped.
        if (member->GetEMail() == meeting.GetOrganizer() && IsMadeUp(member->GetEMail()))
            continue; // the card names the organizer already
        Json::object item = Person(meeting, member->GetEMail(), invited, items.size() >= kMostNames);
        item.insert({{"response", member->GetResult()},
                     {"requiredFlag", member->GetRequired()},
                     {"syncFlag", member->GetSyncFlag()},
                     {"latestEmailId", member->GetLastestEmailId()}});
        items.push_back(std::move(item));
    }
    return items;
}

std::string NotesAsHtml(const std::string& notes) {
    std::string text = Notes(notes);
    TextToHtml(text);
    return text;
}

// The editor names the person's own pictures by their files, which a page can't read.
std::string WithPictures(std::string html, const Json::array& files) {
    constexpr std::string_view kScheme = "file://";
    // Goes on one character behind the last find, whether it was replaced or not. What has been
    // put in is Base64, which has no colon, so the scheme can't be found inside it.
    for (auto at = html.find(kScheme); at != html.npos; at = html.find(kScheme, at + 1)) {
        // Without a closing quote find gives npos, the greatest value, and min turns that into the
        // end of the text.
        const auto end = std::min(html.find('"', at), html.size());
        const std::string path =
            CWebURLEncoder::Decode(html.substr(at + kScheme.size(), end - at - kScheme.size()));
        // Only files that the record lists and doesn't mark as attachments are loaded. Any other
        // link stays as it is and its file isn't read.
        const auto picture = std::ranges::find_if(files, [&](const Json& file) {
            return !file["bAttachment"].bool_value() && file["fullPath"].string_value() == path;
        });
        if (picture != files.end())
            html.replace(at, end - at,
                         "data:" + MimeUtils::GetMimeType(FileActionUtils::GetExt(path)) + ";base64," +
                             EncodeBase64(FileContentHelper::Load(path)));
    }
    return html;
}

void AddAppointment(const CEMailMeetingInfo& meeting, Json::object& card) {
    // A record that can't be parsed is null, and so are its members: the card then gets neither
    // content nor attachments.
    const Json record = json11::ParseOrNull(meeting.GetRawInfo());
    if (!record["body"].is_null())
        card["content"] = WithPictures(record["body"].string_value(), record["attachment"].array_items());
    // Pictures have gone into the content above, so only what is marked as an attachment is
    // listed.
    Json::array files = record["attachment"].array_items();
    std::erase_if(files, [](const Json& file) { return !file["bAttachment"].bool_value(); });
    if (!files.empty())
        card["attachment"] = std::move(files);
}

// Such a row stands for no meeting.
bool AnswersOneDate(const CEMailMeetingInfo& meeting) {
    return meeting.GetMeetingMethod() == "REPLY" && meeting.IsDeleted();
}

// Another answer may have been read before the invitation, and be called "Tentative: Lunch".
std::string TitleOf(const CEMailMeetingInfo& meeting) {
    // For an answer to one date the title is that of the whole meeting, found by the UID within
    // the id, but only if both name the same organizer. Otherwise the row's own subject is used.
    const auto manager = CMeetingManager::Of(meeting.GetContext());
    const auto whole = manager && AnswersOneDate(meeting)
                           ? manager->GetMeeting(MeetingIds::UidOf(meeting.GetMeetingId()))
                           : nullptr;
    return (whole && whole->GetOrganizer() == meeting.GetOrganizer() ? *whole : meeting).GetSubject();
}

// Every guest knows the id of a friend's meeting, and may call a dinner by it. The friend would take a "yes"
// to that for one to the meeting.
std::string WithOrganizersTitle(const CEMailMeetingInfo& meeting, const std::string& title) {
    const auto manager = CMeetingManager::Of(meeting.GetContext());
    const auto first = manager ? manager->GetMeeting(MeetingIds::UidOf(meeting.GetMeetingId())) : nullptr;
    const std::string& organizer = meeting.GetOrganizer();
    // True if somebody other than the organizer sent this version, while the calendar has one that
    // the organizer sent in person.
    const bool isOthers = first && !meeting.IsOwn() && meeting.GetInviter() != organizer &&
                          first->GetOrganizer() == organizer && first->GetInviter() == organizer;
    // "Dinner" sent for the organizer's "Meeting" is shown as "Meeting (Dinner)", while "meeting,
    // new room" stays, as case doesn't count. An empty title stays empty.
    return isOthers && !title.empty() && !boost::icontains(title, first->GetSubject())
               ? first->GetSubject() + " (" + title + ")"
               : title;
}

// What a mail says of its meeting, which may be about one occurrence of a series.
struct told_t {
    int start, end;
    std::string method, topic, place, notes;
    bool isOneOfSeries = false;
};

// Without a mail, or if the mail tells of no single occurrence, the meeting as a whole is
// described.
told_t ToldBy(int mailId, const CEMailMeetingInfo& meeting) {
    const auto mail = CModelServices(meeting).Mails()->GetEMail(mailId);
    const auto occurrence = mail ? meeting.FindOccurrenceToldBy(mailId, mail->GetDate()) : std::nullopt;
    if (!occurrence)
        return {meeting.GetStartTime(), meeting.GetEndTime(), meeting.GetMeetingMethod(),
                TitleOf(meeting),       meeting.GetAddress(), meeting.GetDescription(),
                AnswersOneDate(meeting)};
    // The pair is the start by the rule and the start now, 0 if called off. {1000, 1600} is shown
    // at 1600; {1000, 0} is shown at 1000 as "CANCEL", since a day called off has no other time to
    // show.
    const auto [original, now] = *occurrence;
    const int start = now == 0 ? original : now;
    return {start,
            meeting.GetEndOf(start),
            now == 0 ? "CANCEL" : meeting.GetMeetingMethod(),
            meeting.GetSubjectOf(start),
            meeting.GetAddressOf(start),
            meeting.GetNotesOf(start),
            true};
}

// Whether a mail of the organizer changes what an earlier one has said. A mail that came twice doesn't.
bool IsUpdate(int mailId, const CEMailMeetingInfo& meeting, const told_t& told) {
    const CModelServices services(meeting);
    const auto mail = services.Mails()->GetEMail(mailId);
    // Of the mails about the whole meeting, only the one that the meeting refers to can be an
    // update; those about one occurrence needn't be that one.
    if (!mail || told.method != "REQUEST" ||
        mail->GetFromEMail() != AsciiText::Lower(meeting.GetOrganizer()) ||
        (!told.isOneOfSeries && mailId != meeting.GetEMailRecordId()))
        return false;
    // It takes an earlier mail on the same meeting, from the same sender and with another message
    // id. One of equal date doesn't count as earlier.
    const auto mails = services.Database()->QueryEmailsByMeetingId(meeting.GetMeetingId());
    return std::ranges::any_of(mails, [&](const auto& other) {
        return other->fromaddressId == mail->GetFromAddressId() && int(other->m_date) < mail->GetDate() &&
               other->m_messageID != mail->GetHeader()->GetMessageId();
    });
}

std::string PrintedAnswer(const CEMailMeetingResponseInfo& member) {
    // The order must follow the enum, as the answer is the index. Values beyond the three print
    // nothing.
    constexpr const char* texts[] = {"Accepted", "Tentative", "Declined"}; // by ical_response_type_t
    const int answer = member.GetResponseType();
    return answer < std::ssize(texts) ? Utf8(Text(texts[answer])) : "";
}

void ___HandleMeeting(int emailRecordId, CEMailMeetingInfo& meeting, std::string& html) {
    // The template is read once and shared by later calls; what is filled in belongs to the
    // section tree of each call.
    static const CHtmlRenderHelper render(CEMailTplManager::GetInstance()->GetCalendarTpl());
    const auto root = render.CreateSection();
    const auto [start, end, method, topic, place, notes, isOneOfSeries] = ToldBy(emailRecordId, meeting);
    root->ShowSection("METHOD_SECTION_" + method);
    root->SetValue("EMAIL_ID", std::to_string(emailRecordId));
    root->SetValue("MEETING_ID", meeting.GetMeetingId());
    // A template without this section leaves `html` untouched, as the result is written only at
    // the end.
    const auto event = root->AddSection("EVENT");
    if (!event)
        return;
    event->SetValue("WEEK", TimeHelper::DateReturnWeekShortString(start));
    event->SetValue("MONTH", TimeHelper::DateReturnMonth(start));
    event->SetValue("DAY", TimeHelper::DateReturnDay(start));
    for (const auto& [section, name, text] :
         {std::tuple("NOTES", "SUMMARY", NotesAsHtml(notes)), {"PLACE", "ADDRESS", place}})
        if (!text.empty()) // or its line is left out
            event->AddSection(section)->SetValue(name, text);
    event->SetValue("TOPIC", topic);
    event->SetValue("START_TIME", Utf8(StartWithWeekday({start, end, meeting.IsAllDay()})));
    event->SetValue("END_TIME", Utf8(EndWithWeekday({start, end, meeting.IsAllDay()})));
    event->AddSection("FROM_SECTION")->SetValue("USER_NICK", meeting.GetOrganizer());
    // On paper guests go by their addresses alone, so none of the name checks of Person are
    // needed.
    for (const auto& member : meeting.GetMembers()) {
        const auto attendee = event->AddSection("TO_SECTION");
        attendee->SetValue("USER_NICK", member->GetEMail());
        attendee->SetValue("USER_RESPONSE", PrintedAnswer(*member));
    }
    render.GetResult(html, root);
}

} // namespace

// Null for an empty id, an unknown meeting or a context without a manager; both callers must
// check.
meeting_info_ptr CEMailMeetingRender::__Meeting() const {
    const auto manager = CMeetingManager::Of(GetContext());
    return manager && !m_meetingId.empty() ? manager->GetMeeting(m_meetingId) : nullptr;
}

void CEMailMeetingRender::GetJson(Json::object& card) const {
    const auto meeting = __Meeting();
    if (!meeting)
        return;
    // Kept whole beside the names below, because IsUpdate needs all of it.
    const told_t told = ToldBy(m_emailRecordId, *meeting);
    const auto& [start, end, method, topic, place, notes, isOneOfSeries] = told;
    card["meetingId"] = m_meetingId;
    card["organizer"] = Json::object{{"nickName", Utf8(Organizer(*meeting))},
                                     {"address", meeting->GetOrganizer()},
                                     {"mayBeForged", meeting->MayBeForged()}};
    card["topic"] = WithOrganizersTitle(*meeting, topic);
    card["address"] = place;
    card["method"] = method;
    card["isOneOfSeries"] = isOneOfSeries;
    card["isUpdate"] = IsUpdate(m_emailRecordId, *meeting, told);
    // A deleted meeting still counts if the manager knows it as cancelled. The manager needs no
    // check here: __Meeting has just got a meeting from it.
    card["isInCalendar"] =
        !meeting->IsDeleted() || CMeetingManager::Of(GetContext())->FindCancelled(m_meetingId);
    // An answer to one date stands for no meeting, so it takes up no time that could conflict.
    card["hasConflict"] = !AnswersOneDate(*meeting) && MeetingConflicts::Has(GetContext(), m_meetingId);
    card["latestEmailId"] = meeting->GetEMailRecordId();
    card["others"] = json11::ParseOrNull(meeting->GetRawInfo())["others"].int_value(); // not in the calendar
    card["isAppointment"] = meeting->IsAppointment();
    card["reader"] = GetOwnAddress(*GetContext());
    if (const auto related = meeting->GetLinkEmail())
        card["relatedEmail"] =
            Json::object{{"emailId", related->GetRecordId()}, {"subject", Utf8(related->GetSubject())}};
    // A series as a whole isn't called expired: `end` belongs to its first start, and later
    // occurrences may follow.
    card["expired"] = (isOneOfSeries || !meeting->GetRule()) && TimeHelper::Now() > end;
    card["week"] = Utf8(Text(TimeHelper::DateReturnWeekShortString(start)));
    card["month"] = Utf8(Text(TimeHelper::DateReturnMonth(start)));
    card["day"] = TimeHelper::DateReturnDay(start);
    card["startTime"] = Utf8(StartWithWeekday({start, end, meeting->IsAllDay()}));
    card["endTime"] = Utf8(EndWithWeekday({start, end, meeting->IsAllDay()}));
    card["summary"] = NotesAsHtml(notes);
    // For one occurrence the rule would mislead, as the card shows that day alone.
    if (meeting->GetRule() && !isOneOfSeries)
        card["ruleStr"] = meeting->GetDisplayRuleStr();
    if (Json::array attendees = Attendees(*meeting); !attendees.empty())
        card["attendee"] = std::move(attendees);
    if (meeting->IsAppointment())
        AddAppointment(*meeting, card);
}

// The first result is kept, "Error Meeting" included, so later changes to the meeting don't show
// in this object. An empty id gives an empty string.
const std::string& CEMailMeetingRender::GetHtml() {
    if (!m_html.empty() || m_meetingId.empty())
        return m_html;
    if (const auto meeting = __Meeting())
        ___HandleMeeting(m_emailRecordId, *meeting, m_html);
    else
        m_html = "Error Meeting";
    return m_html;
}

} // namespace Varnu::PluginNS
