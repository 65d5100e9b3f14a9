#include "VCalendarLib/VCalendarParser.h"

#include "DllUIWrapper/helper/ContentLineText.h"

#include <boost/make_shared.hpp>

#include <vector>

namespace Varnu::ICNS {

namespace {

// Reads the lines of one text into a calendar.
class ICalStream {
public:
    boost::shared_ptr<CCalCalendar> Parse(const std::string& text);

private:
    // Events may name zones that are described behind them, so the zones are read first, and taken out.
    void ReadTimeZones(std::vector<std::string>& lines);
    void ReadLine(const std::string& line);

    boost::shared_ptr<CCalCalendar> m_pCalendar;
    boost::shared_ptr<CCalEvent> m_pCurrentEvent;
    boost::shared_ptr<CCalAlarm> m_pCurrentAlarm;
};

boost::shared_ptr<CCalCalendar> ICalStream::Parse(const std::string& text) {
    auto lines = ContentLineText::Unfold(text, "\n");
    if (lines.empty() || lines.front() != "BEGIN:VCALENDAR")
        return nullptr;
    m_pCalendar = boost::make_shared<CCalCalendar>();
    ReadTimeZones(lines);
    for (const std::string& line : lines)
        ReadLine(line);
    for (const auto& event : m_pCalendar->GetEventList())
        event->PopupEvent();
    return m_pCalendar;
}

void ICalStream::ReadTimeZones(std::vector<std::string>& lines) {
    boost::shared_ptr<CCalTimeZone> timeZone;
    const auto addTimeZone = [&] {
        if (timeZone)
            m_pCalendar->AddTimeZone(timeZone);
        timeZone = nullptr;
    };
    std::erase_if(lines, [&](const std::string& line) {
        if (!timeZone && line != "BEGIN:VTIMEZONE")
            return false;
        if (!timeZone)
            timeZone = boost::make_shared<CCalTimeZone>();
        else if (line == "END:VTIMEZONE")
            addTimeZone();
        else
            timeZone->SetProperty(line);
        return true;
    });
    addTimeZone();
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
