#include "VCalendarLib/VCalendarParser.h"

#include "DllUIWrapper/helper/ContentLineText.h"

#include <boost/make_shared.hpp>

namespace Varnu::ICNS {

namespace {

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

// Runs through the text twice: events may name zones that are described behind them.
boost::shared_ptr<CCalCalendar> ICalStream::Parse(const std::string& text) {
    std::string line;
    ContentLineReader timeZones(text, "\n");
    if (!timeZones.Next(line) || line != "BEGIN:VCALENDAR")
        return nullptr;
    m_pCalendar = boost::make_shared<CCalCalendar>();
    while (timeZones.Next(line))
        ReadTimeZoneLine(line);
    EndTimeZone();

    bool inTimeZone = false;
    for (ContentLineReader lines(text, "\n"); lines.Next(line);) {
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
