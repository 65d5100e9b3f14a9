#include "VCalendarLib/VCalendarParser.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/ContentLineText.h"

#include <boost/algorithm/string/case_conv.hpp>
#include <boost/algorithm/string/erase.hpp>
#include <boost/algorithm/string/predicate.hpp>
#include <boost/make_shared.hpp>

#include <algorithm>
#include <set>

namespace Varnu::ICNS {

namespace {

// The lines of a text, with those that begin and end a component in capitals and without blanks behind them.
class Lines {
public:
    explicit Lines(std::string_view text) : m_reader(FromFirstLine(text), "\n") {}

    bool Next(std::string& line) {
        if (m_count++ == kMost || !m_reader.Next(line))
            return false;
        const std::string start = AsciiText::Lower(line.substr(0, 6));
        if (start == "begin:" || start.starts_with("end:"))
            line = boost::to_upper_copy(line.substr(0, line.find_last_not_of(" \t") + 1),
                                        std::locale::classic());
        return true;
    }

private:
    // Whoever reads an invitation keeps all other mail waiting, and no honest one has more.
    static constexpr int kMost = 50'000;

    static std::string_view FromFirstLine(std::string_view text) {
        constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
        text.remove_prefix(text.starts_with(byteOrderMark) ? byteOrderMark.size() : 0);
        return text.substr(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    }

    ContentLineReader m_reader;
    int m_count = 0;
};

// Some organizers' programs write whole days as times by their own clock, and say so elsewhere in the event.
bool MarksWholeDays(const std::string& line) {
    return boost::iequals(line, "X-MICROSOFT-CDO-ALLDAYEVENT:TRUE");
}

void MakeDates(std::string& line) {
    constexpr const char* names[] = {"DTSTART", "DTEND", "EXDATE", "RDATE", "RECURRENCE-ID"};
    if (!line.ends_with('Z') &&
        std::ranges::any_of(names, [&](const char* name) { return boost::istarts_with(line, name); }))
        boost::erase_all(line, "T000000");
}

// Reads the lines of one text into a calendar.
class ICalStream {
public:
    boost::shared_ptr<CCalCalendar> Parse(const std::string& text);

private:
    void ReadTimeZoneLine(const std::string& line);
    void EndTimeZone();
    void ReadLine(const std::string& line);

    boost::shared_ptr<CCalCalendar> m_pCalendar;
    boost::shared_ptr<CCalEvent> m_pCurrentEvent;
    boost::shared_ptr<CCalAlarm> m_pCurrentAlarm;
    boost::shared_ptr<CCalTimeZone> m_pCurrentTimeZone;
};

// Runs through the text twice: events may name zones that are described behind them, and are of whole days by
// what stands at their end.
boost::shared_ptr<CCalCalendar> ICalStream::Parse(const std::string& text) {
    std::string line;
    Lines timeZones(text);
    if (!timeZones.Next(line) || line != "BEGIN:VCALENDAR")
        return nullptr;
    m_pCalendar = boost::make_shared<CCalCalendar>();
    std::set<int> wholeDays; // events by their place
    for (int event = 0; timeZones.Next(line);) {
        event += line == "BEGIN:VEVENT";
        if (MarksWholeDays(line))
            wholeDays.insert(event);
        ReadTimeZoneLine(line);
    }
    EndTimeZone();

    int event = 0;
    bool inTimeZone = false;
    for (Lines lines(text); lines.Next(line);) {
        event += line == "BEGIN:VEVENT";
        if (wholeDays.contains(event))
            MakeDates(line);
        if (line == "BEGIN:VTIMEZONE")
            inTimeZone = true;
        if (!inTimeZone)
            ReadLine(line);
        if (line == "END:VTIMEZONE")
            inTimeZone = false;
    }
    for (const auto& event : m_pCalendar->GetEventList())
        event->PopupEvent();
    return m_pCalendar;
}

void ICalStream::ReadTimeZoneLine(const std::string& line) {
    if (line == "END:VTIMEZONE")
        EndTimeZone();
    else if (m_pCurrentTimeZone)
        m_pCurrentTimeZone->SetProperty(line);
    else if (line == "BEGIN:VTIMEZONE")
        m_pCurrentTimeZone = boost::make_shared<CCalTimeZone>();
}

void ICalStream::EndTimeZone() {
    if (m_pCurrentTimeZone)
        m_pCalendar->AddTimeZone(m_pCurrentTimeZone);
    m_pCurrentTimeZone = nullptr;
}

void ICalStream::ReadLine(const std::string& line) {
    if (m_pCurrentAlarm) {
        if (line == "END:VALARM")
            m_pCurrentAlarm = nullptr;
        else
            m_pCurrentAlarm->SetProperty(line);
    } else if (m_pCurrentEvent) {
        if (line == "BEGIN:VALARM")
            m_pCurrentAlarm = m_pCurrentEvent->CreateNewAlarm();
        else if (line == "END:VEVENT")
            m_pCurrentEvent = nullptr;
        else
            m_pCurrentEvent->SetProperty(line);
    } else if (line == "BEGIN:VEVENT") {
        m_pCurrentEvent = m_pCalendar->CreateNewEvent();
    } else {
        m_pCalendar->SetProperty(line);
    }
}

} // namespace

boost::shared_ptr<CCalCalendar> ParseICal(const std::string& text) {
    return ICalStream().Parse(text);
}

} // namespace Varnu::ICNS
