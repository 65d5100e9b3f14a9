/*
 * Turns an iCalendar text into one statement about one meeting. Read parses the text, checks the
 * id of the first event and builds the object, whose constructor picks the main event, settles the
 * method and the time and may add guests. The getters then answer from the main event, m_method
 * and m_time. For single dates of a series, PlaceDates has to run before TellDates, because
 * TellDates files each change under the occurrence that PlaceDates may correct. The events are
 * shared with the parsed calendar, so such corrections stay in the object.
 */
#include "Postwerk/calendar/sync/MeetingWord.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/calendar/sync/CalendarChanges.h"
#include "Postwerk/helper/AddressText.h"
#include "VCalendarLib/CalValueUtils.h"
#include "VCalendarLib/VCalendarParser.h"
#include "platform/mailwire/record/AddressLook.h"

#include <algorithm>
#include <boost/date_time/posix_time/conversion.hpp>

namespace Varnu::PluginNS {

using ICNS::CCalEvent;

namespace {

constexpr std::size_t kLongestMethod = 20; // all known ones are shorter

// A series may come with its exceptions in front.
boost::shared_ptr<CCalEvent> FindMainEvent(const ICNS::CCalCalendar& calendar) {
    // The list must not be empty, as front() is used twice; Read makes sure of that. Without a
    // series of that id the first event stands in, and IsOfDates then holds if it has a recurrence
    // id.
    const auto& events = calendar.GetEventList();
    const auto series = std::ranges::find_if(events, [&](const auto& event) {
        return event->GetUID() == events.front()->GetUID() && event->GetRecurrenceId().empty();
    });
    return series == events.end() ? events.front() : *series;
}

int LengthOf(const CCalEvent& event) {
    // An end before the start counts as no length: from 10:00 to 09:00 gives 0, not -3600.
    return std::max(
        TimeHelper::PTimeToCTime(event.GetEndTime()) - TimeHelper::PTimeToCTime(event.GetStartTime()), 0);
}

} // namespace

bool NamesOneMailbox(const std::string& address) {
    return address.size() <= kLongestAddress && IsOneMailbox(address);
}

std::string AddressOf(const ICNS::CCalUserInfo& person) {
    // Lowered before it is returned, because MeetingSpeaker compares hosts and users letter by
    // letter.
    const std::string address = AsciiText::Lower(Mailwire::WithoutDisguise(person.GetEMail()));
    return NamesOneMailbox(address) ? address : "";
}

std::optional<CMeetingWord> CMeetingWord::Read(const std::string& ics, const calendar_source_t& source) {
    constexpr std::size_t kLongestId = 1000; // some programs write hundreds of letters
    // The constructor runs within the try as well, so an exception from building the object also
    // ends in nothing.
    try {
        const auto calendar = ICNS::ParseICal(ics);
        if (!calendar || calendar->GetEventList().empty())
            return std::nullopt;
        const std::string& uid = calendar->GetEventList().front()->GetUID();
        // A page or an answer would turn one that isn't text into another meeting's.
        const bool isText = std::ranges::none_of(uid, AsciiText::IsControl) && Utf8(Wide(uid)) == uid;
        if (uid.size() <= kLongestId && isText && !MeetingIds::UidOf(uid).empty())
            return CMeetingWord(calendar, source);
    } catch (const std::exception&) { // it can't be read
    }
    return std::nullopt;
}

CMeetingWord::CMeetingWord(const boost::shared_ptr<ICNS::CCalCalendar>& calendar,
                           const calendar_source_t& source)
    : m_calendar(calendar)
    , m_event(FindMainEvent(*calendar))
    , m_method(calendar->GetMethod().substr(0, kLongestMethod))
    , m_isOwn(source.isOwn)
    , m_isWrittenHere(source.isOwn && calendar->GetProductId() == kOwnProduct)
    , m_time(source.date.value_or(TimeHelper::PTimeToCTime(m_event->GetLastModified())))
    , m_mailId(source.mailId) {
    // Left alone for single dates: m_method would make IsCancelled true for every event of the
    // text, and a date that is only moved would be told as cancelled beside one that really is.
    if (!IsAnswer() && !IsOfDates() && IsCancellation())
        m_method = "CANCEL"; // what is published is cancelled by its status
    if (m_isWrittenHere && !IsAnswer())
        AddGuests(source.guests);
    // TellDates writes 0 into `alone` for what a series says, so a text of single dates needs a
    // time other than 0.
    if (m_time <= 0)
        m_time = TimeHelper::Now();
}

word_kind_t CMeetingWord::GetKind() const {
    // IsAnswer is true for COUNTER too, so this has to be asked first.
    if (m_method == "COUNTER")
        return word_kind_t::Proposal;
    if (IsAnswer())
        return word_kind_t::Answer;
    if (m_method == "CANCEL")
        return word_kind_t::Cancellation;
    const bool isInvitation = m_method == "REQUEST" || m_method == "PUBLISH" || m_method.empty();
    return isInvitation ? word_kind_t::Invitation : word_kind_t::Other; // a ticket may name no method
}

bool CMeetingWord::IsCancelled(const CCalEvent& event) const {
    // The method speaks for all events of the text, the status only for this one.
    return m_method == "CANCEL" || event.GetStatus() == "CANCELLED";
}

bool CMeetingWord::Declines() const {
    const auto& people = m_event->GetAttendeeList();
    // With several attendees it can't be told whose answer it is, so only a list of exactly one
    // counts.
    return people.size() == 1 && people.front()->GetState() == "DECLINED";
}

std::string CMeetingWord::GetOrganizer() const {
    return m_event->GetOrganizer() ? AddressOf(*m_event->GetOrganizer()) : "";
}

std::string CMeetingWord::GetRule() const {
    return m_event->GetRule() ? m_event->GetRule()->raw : "";
}

int CMeetingWord::GetSequence() const {
    const std::string& number = m_event->GetSequence();
    // The number of a single date isn't passed off as that of the series.
    return IsOfDates() || number.empty() ? -1 : ICNS::ParseNumber(number);
}

std::set<std::string> CMeetingWord::ListAttendees() const {
    std::set<std::string> addresses;
    for (const auto& attendee : m_event->GetAttendeeList())
        addresses.insert(AddressOf(*attendee));
    // All attendees without a usable address fall together in the one empty entry.
    addresses.erase("");
    return addresses;
}

int CMeetingWord::CountOthers() const {
    std::set<std::string> ids;
    for (const auto& event : m_calendar->GetEventList())
        ids.insert(event->GetUID());
    // Events with the ids a, a and b give two ids, so one other meeting.
    return int(ids.size()) - 1;
}

bool CMeetingWord::MayGoOnForOthers() const {
    // The constructor sets CANCEL itself only where the status says CANCELLED. Asking for another
    // status leaves the texts whose own method was CANCEL.
    return m_isOwn && !m_isWrittenHere && m_method == "CANCEL" && m_event->GetStatus() != "CANCELLED" &&
           !IsOfDates() && !m_event->GetAttendeeList().empty();
}

// Where the text has the series, too.
boost::posix_time::ptime CMeetingWord::FindStartAfter(const boost::posix_time::ptime& midnight) const {
    // The empty time is a special one, by which PlaceDates sees that the text can't tell.
    if (IsOfDates() || !m_event->GetRule() || m_event->IsAllDay() || m_event->GetStartTime().is_special())
        return {};
    const auto start = m_event->GetStartOnDayOf(midnight);
    // If midnight is 22:00 on the clock used here and the series starts at 09:00, the start on
    // that day is already over, and the next day's is meant.
    return start < midnight ? m_event->GetStartOnDayOf(midnight + boost::posix_time::hours(24)) : start;
}

void CMeetingWord::PlaceDates(const std::function<std::optional<int>(int midnight)>& startAfter) {
    for (const auto& event : ListDates()) {
        const auto midnight = event->GetOccurrence(), start = event->GetStartTime();
        if (!event->NamesOccurrenceByDay() || event->IsAllDay() || midnight.is_special())
            continue;
        const int time = TimeHelper::PTimeToCTime(midnight); // within the calendar's years
        // The text's own series goes first, then what the caller knows. Last comes the event's own
        // start, which helps only if the date wasn't moved out of these 24 hours; otherwise the
        // occurrence stays at midnight.
        if (const auto told = FindStartAfter(boost::posix_time::from_time_t(time)); !told.is_special())
            event->SetOccurrence(told);
        else if (const auto known = startAfter(time))
            event->SetOccurrence(boost::posix_time::from_time_t(*known));
        else if (!start.is_special() && start > midnight && start < midnight + boost::posix_time::hours(24))
            event->SetOccurrence(start);
    }
}

std::string CMeetingWord::Shorten(const std::string& text) const {
    constexpr std::size_t kLongest = 30'000;
    return m_isOwn ? text : StringFormatUtils::Shorten(WithoutPiles(text), kLongest);
}

bool CMeetingWord::TellDates(CChangedOccurrences& dates, const std::string& speaker) const {
    if (IsAnswer())
        return m_isOwn && AnswerDates(dates);
    bool isNews = false;
    const auto tell = [&](const boost::posix_time::ptime& date, CChangedOccurrences::change_t change) {
        // Both stay 0 when the text has the whole series, which sets its changes apart from those
        // told for single dates.
        change.alone = IsOfDates() ? m_time : 0;
        change.mail = IsOfDates() ? m_mailId : 0;
        change.by = speaker;
        // With |= Set is called for every date; a short-circuiting || would stop recording after
        // the first news.
        if (!date.is_special())
            isNews |= dates.Set(TimeHelper::PTimeToCTime(date), change);
    };
    for (const auto& exception : m_event->GetExceptions())
        tell(exception, {0, m_time});
    std::size_t room = 200'000; // for the texts of all of them
    for (const auto& event : ListDates()) {
        // Most programs repeat there what they say of all.
        const bool hasNotes = IsOfDates() || event->GetDescription() != m_event->GetDescription();
        if (IsCancelled(*event)) {
            // A first value of 0, where a moved date has its new start, means that the date is
            // dropped, as for the exceptions above.
            tell(event->GetOccurrence(), {0, m_time});
            continue;
        }
        CChangedOccurrences::change_t change{TimeHelper::PTimeToCTime(event->GetStartTime()), m_time,
                                             LengthOf(*event), event->GetTopic(), event->GetAddress()};
        // In a text of single dates m_event is itself one of them, so its description would equal
        // its own and be lost without the IsOfDates test.
        if (hasNotes)
            change.notes = StringFormatUtils::FormatCalendarPlainText(event->GetDescription());
        for (std::string* const text : {&change.subject, &change.place, &change.notes}) {
            *text = Shorten(*text);
            // Seven notes of 28,000 bytes leave 4,000 of the room. An eighth is cleared and takes
            // nothing, so a later one of 3,000 still fits.
            if (text->size() > room && !m_isOwn)
                text->clear(); // that of the series is shown
            // The person's own texts may exceed the room; the minimum keeps the unsigned number
            // from wrapping round.
            room -= std::min(room, text->size());
        }
        tell(event->GetOccurrence(), change);
    }
    return isNews;
}

bool CMeetingWord::AnswerDates(CChangedOccurrences& dates) const {
    bool isNews = false;
    for (const auto& event : ListDates()) {
        const auto& people = event->GetAttendeeList();
        const std::string answer = people.size() == 1 ? people.front()->GetState() : "";
        // An answer that is neither a yes nor a refusal leaves the date as it was.
        if (!event->GetOccurrence().is_special() && (answer == "DECLINED" || CalendarChanges::IsYes(answer)))
            isNews |=
                dates.Answer(TimeHelper::PTimeToCTime(event->GetOccurrence()), answer == "DECLINED", m_time);
    }
    return isNews;
}

void CMeetingWord::AddGuests(const std::set<std::string>& guests) {
    // These are in lower case, so the guests must be too, or one who is already named is added
    // again.
    const std::set<std::string> named = ListAttendees();
    for (const std::string& guest : guests)
        if (!named.contains(guest))
            m_event->SetProperty("ATTENDEE:mailto:" + guest);
}

std::vector<boost::shared_ptr<CCalEvent>> CMeetingWord::ListDates() const {
    // A copy of the list, so erasing here takes nothing from the calendar, but its pointers lead
    // to the same events.
    auto events = m_calendar->GetEventList();
    std::erase_if(events, [&](const auto& event) {
        return event->GetUID() != m_event->GetUID() || event->GetRecurrenceId().empty();
    });
    return events;
}

} // namespace Varnu::PluginNS
