/*
 * Turns a meeting's times, subject, notes and people into the text shown for them. Moment and End
 * build the wording of times from local days, and the functions for starts, ends and spans rest on
 * these two. Organizer chooses between a name and an address and adds the inviter where somebody
 * else sent the invitation; most helpers before it answer the questions this takes. Notes makes
 * readable text of a description. No state is kept here, so the functions can be called in any
 * order.
 */
#include "Postwerk/calendar/model/MeetingTexts.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/calendar/model/EMailMeetingInfo.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/helper/ReaderName.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS::MeetingTexts {
namespace {

std::wstring Moment(int time, bool isAllDay, bool withWeekday) {
    const int day = LocalDays::Of(time);
    return LocalDays::Text(day) + (withWeekday ? L" " + Text(kWeekdays[LocalDays::Weekday(day)]) : L"") +
           (isAllDay ? L"" : L" " + Clock(time));
}

// On the day of the start, the clock is enough. Whole days end at a midnight, which is not their last day.
std::wstring End(span_t span, bool withWeekday) {
    // An all-day span from midnight on the 5th to midnight on the 7th is moved back by one and so
    // ends on the 6th. The max keeps a span without length on its own day. A timed meeting until
    // midnight keeps its end, which counts as another day and is written with its date.
    const int end = span.isAllDay ? std::max(span.end - 1, span.start) : span.end;
    if (LocalDays::Of(span.start) == LocalDays::Of(end))
        return span.isAllDay ? Text("all day") : Clock(end);
    return Moment(end, span.isAllDay, withWeekday);
}

bool IsHtml(const std::string& notes) {
    // Mostly closing tags, since a lone angle bracket also occurs in plain text. The br is left
    // open, to match its self-closing form too.
    constexpr const char* tags[] = {"<br",    "</p>", "</b>",  "</i>",      "</u>",  "</li>",
                                    "</div>", "</a>", "</em>", "</strong>", "&nbsp;"};
    return std::ranges::any_of(tags, [&](const char* tag) { return AsciiText::ContainsNoCase(notes, tag); });
}

// Where a link leads stands behind it, unless it is the address itself.
void TellAddresses(std::string& html) {
    const std::string attribute = "href=\"", end = "</a>";
    for (auto at = html.find(attribute); at != html.npos; at = html.find(attribute, at)) {
        at += attribute.size();
        const std::string address = html.substr(at, html.find('"', at) - at);
        // Without a closing bracket the min gives size() - 1, so text becomes size() and the
        // search for the end tag finds nothing.
        const auto text = std::min(html.find('>', at), html.size() - 1) + 1, close = html.find(end, text);
        // A link to u with the word Join comes to read "Join (u)". The search goes on before the
        // inserted address, but that holds no quote and so can't pass for another href.
        if (close != html.npos && !html.substr(text, close - text).starts_with("http"))
            html.insert(close, " (" + address + ")");
    }
}

std::string HtmlToText(std::string html) {
    // Line breaks count as mere spaces in HTML, so they become tags, unless the text already sets
    // its lines with br or p.
    if (!AsciiText::ContainsNoCase(html, "<br") && !AsciiText::ContainsNoCase(html, "<p"))
        boost::replace_all(html, "\n", "<br>");
    // Unescaped, an address in angle brackets would be read as a tag and vanish from the words.
    boost::replace_all(html, "<http", "&lt;http"); // as Outlook writes an address behind its words
    TellAddresses(html);
    return EMailTextContentHandler::WordsOfHtml(html).all;
}

// Google's calendar adds a section between two such lines: how to join, where to learn more, and that nobody
// should edit it. Only the first is for the guests.
std::string TakeOffAddedSection(std::string& notes) {
    constexpr std::string_view line = "-::~:~::~";
    // Equal when the line is absent (both npos) or stands there once: then there is no section,
    // and the notes stay as they are.
    const std::size_t begin = notes.find(line), last = notes.rfind(line);
    if (begin == last)
        return {};
    std::vector<std::string> paragraphs;
    boost::iter_split(paragraphs, notes.substr(begin, last - begin), boost::first_finder("\n\n"));
    const auto howToJoin = std::ranges::find_if(
        paragraphs, [](const std::string& text) { return text.find("://") != text.npos; });
    // Nothing has been erased yet, so a section without a link stays in the notes.
    if (howToJoin == paragraphs.end())
        return {};
    // The closing line goes too, up to its line break. If the notes end with it, find gives npos
    // and erase stops at the end of the text. The paragraphs are copies, so howToJoin is still
    // good afterwards.
    notes.erase(begin, notes.find('\n', last) - begin);
    // The first paragraph begins with the separating line itself, which has to come off.
    return howToJoin->starts_with(line) ? howToJoin->substr(howToJoin->find('\n') + 1) : *howToJoin;
}

} // namespace

// The section is taken off first, so that the remaining text alone decides whether HTML is
// converted, and the section's own line breaks survive. It returns at the end behind a blank line;
// if nothing else is left, the outer trim removes that blank line.
std::string Notes(std::string text) {
    const std::string added = TakeOffAddedSection(text);
    if (IsHtml(text))
        text = HtmlToText(text);
    return added.empty() ? text : boost::trim_copy(boost::trim_copy(text) + "\n\n" + added);
}

std::wstring Clock(int time) {
    return TimeHelper::TimeToOutlookTime(time, time_hour_minute);
}

std::wstring DateAndClock(int time) {
    return TimeHelper::TimeToFormatedTime(time, "%Y-%m-%d %H:%M");
}

std::wstring StartWithWeekday(span_t span) {
    return Moment(span.start, span.isAllDay, true);
}

std::wstring EndWithWeekday(span_t span) {
    return End(span, true);
}

std::wstring Span(span_t span) {
    return Moment(span.start, span.isAllDay, false) + L" - " + End(span, false);
}

std::wstring Subject(const CEMailMeetingInfo& meeting) {
    constexpr std::size_t kMostBytes = 300;
    const std::string line = boost::replace_all_copy(meeting.GetSubject(), "\n", " ");
    return line.empty() ? Text("No Subject") : Wide(StringFormatUtils::Shorten(line, kMostBytes));
}

// Unlike Subject, this keeps line breaks and the full length.
std::wstring SubjectOf(const CEMailMeetingInfo& meeting, int occurrenceStart) {
    const std::string subject = meeting.GetSubjectOf(occurrenceStart);
    return subject.empty() ? Text("No Subject") : Wide(subject);
}

bool HasNamesake(const CEMailMeetingInfo& meeting, const std::string& name, const std::string& address) {
    // The known addresses are searched only when the bearer is neither the owner nor another.
    const bearer_t bearer = WhoIsCalled(meeting.GetContext(), name, address);
    return bearer != bearer_t::Owner &&
           (bearer == bearer_t::Another ||
            !CModelServices(meeting).Addresses()->GetNamesakes(name, address).empty());
}

// A service, or somebody who only looks like the organizer. The person's own answer may be all there is.
bool IsInvitedByAnother(const CEMailMeetingInfo& meeting) {
    const std::string& inviter = meeting.GetInviter();
    // Only the own address is lowercased here, so the comparison relies on an inviter in lower
    // case.
    return !meeting.IsOwn() && !inviter.empty() && inviter != meeting.GetOrganizer() &&
           inviter != AsciiText::Lower(GetOwnAddress(*meeting.GetContext()));
}

static std::wstring Inviter(const CEMailMeetingInfo& meeting, std::size_t room) {
    const std::string& inviter = meeting.GetInviter();
    // The two constants stand for cases without a usable address and must be caught before the
    // last branch. Only there does room limit the length.
    return inviter == EMailNS::kNoAddress  ? Text("unknown sender")
           : inviter == EMailNS::kSomebody ? Wide(GetOwnAddress(*meeting.GetContext()))
                                           : Wide(EndInSight(inviter, room));
}

bool IsMadeUp(const std::string& address) {
    return address.size() > kRoomOfLine &&
           address.find('+') == address.npos; // what follows that may be anything
}

// As the head of that mail does. Empty when the mail is gone.
static std::wstring InviterByName(const CEMailMeetingInfo& meeting) {
    const std::string& address = meeting.GetInviter();
    const auto mail = meeting.GetInvitation();
    // The sender must still be the inviter, or the name would be put to somebody else's address.
    if (!mail || AsciiText::Lower(mail->GetFromEMail()) != address)
        return {};
    const std::string name = mail->GetHeader()->GetFrom()->GetTitle();
    return NamesReader(name) ? L"" : Wide(NameWithOrigin(meeting.GetContext(), name, address));
}

std::wstring Organizer(const CEMailMeetingInfo& meeting) {
    const std::string& address = meeting.GetOrganizer();
    if (address.empty()) { // as on a ticket
        const std::wstring inviter = Inviter(meeting, kRoomOfLine);
        return meeting.GetInviter() == EMailNS::kSomebody ? Text("not_in_sent", inviter) : inviter;
    }
    const auto organizer = CModelServices(meeting).Addresses()->GetOrInsert(address);
    // A name that IsOwnName doesn't accept for this address counts as none, so that the address is
    // shown instead.
    const std::string name =
        IsOwnName(meeting.GetContext(), organizer->GetName(), address) ? organizer->GetName() : "";
    if (meeting.IsOwn()) {
        const std::wstring shown = Wide(organizer->GetDisplayName());
        if (meeting.MayBeForged())
            return Text("not_in_sent", shown);
        // Whoever the person has written to can answer what never was.
        return meeting.IsOnlyToldOf() ? shown + L" (" + Inviter(meeting, kRoomOfLine / 2) + L")" : shown;
    }
    // HasNamesake comes last, as it is needed only for a name that has passed the other tests.
    const bool isClear = !name.empty() && !NamesReader(name) && !HasNamesake(meeting, name, address);
    if (IsInvitedByAnother(meeting)) {
        // Organizer and inviter share one line, so each address gets half of it.
        constexpr std::size_t kHalf = kRoomOfLine / 2;
        // Only an organizer with neither a name nor a telling address gives way to the inviter's
        // name; if that is empty too, both addresses are shown.
        const bool isNamed = !name.empty() || !IsMadeUp(address);
        if (const std::wstring inviter = isNamed ? L"" : InviterByName(meeting); !inviter.empty())
            return inviter;
        return Wide(isClear ? name : EndInSight(address, kHalf)) + L" (" + Inviter(meeting, kHalf) + L")";
    }
    // The calendar shows it without its mail.
    return Wide(isClear ? NameWithOrigin(meeting.GetContext(), name, address) : EndInSight(address));
}

std::wstring Beginning(const CEMailMeetingInfo& meeting, int start) {
    return meeting.IsAllDay() ? Text("all day") : Clock(start);
}

std::wstring BeginningOn(int day, const CEMailMeetingInfo& meeting, int start) {
    // A meeting from the 5th to the 7th shows its clock on the 5th and "Multi days" on the 6th and
    // 7th, even if it lasts all day.
    return LocalDays::Of(start) == day ? Beginning(meeting, start) : Text("Multi days");
}

} // namespace Varnu::PluginNS::MeetingTexts
