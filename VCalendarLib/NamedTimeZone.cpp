#include "VCalendarLib/NamedTimeZone.h"

#include "DllUIWrapper/helper/AsciiText.h"

#include <boost/algorithm/string/trim.hpp>
#include <boost/date_time/posix_time/conversion.hpp>
#include <unicode/basictz.h>
#include <unicode/strenum.h>
#include <unicode/vtzone.h>

#include <map>
#include <memory>
#include <sstream>

namespace Varnu::ICNS {
namespace {

std::string Key(std::string name) {
    std::erase_if(name, [](char c) { return c == ' ' || c == '"' || c == '\\'; });
    return AsciiText::Lower(name);
}

std::map<std::string, icu::UnicodeString> ListZones() {
    std::map<std::string, icu::UnicodeString> zones;
    const auto add = [&](const icu::UnicodeString& name, const icu::UnicodeString& id) {
        std::string text;
        zones.try_emplace(Key(name.toUTF8String(text)), id);
    };
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<icu::StringEnumeration> ids(icu::TimeZone::createEnumeration(status));
    while (const icu::UnicodeString* id = ids ? ids->snext(status) : nullptr) {
        add(*id, *id);
        UErrorCode found = U_ZERO_ERROR;
        icu::UnicodeString windowsName, mainZone;
        if (!icu::TimeZone::getWindowsID(*id, windowsName, found).isEmpty() &&
            !icu::TimeZone::getIDForWindowsID(windowsName, nullptr, mainZone, found).isEmpty())
            add(windowsName, mainZone);
    }
    return zones;
}

std::unique_ptr<icu::TimeZone> FindZone(const std::string& tzid) {
    constexpr std::size_t longestName = 100;
    static const auto zones = ListZones();
    for (std::string key = Key(tzid.substr(tzid.size() - std::min(tzid.size(), longestName)));;
         key.erase(0, key.find('/') + 1)) {
        if (const auto zone = zones.find(key); zone != zones.end())
            return std::unique_ptr<icu::TimeZone>(icu::TimeZone::createTimeZone(zone->second));
        if (key.find('/') == key.npos)
            return nullptr;
    }
}

// From behind its BEGIN to its END. Not every program reads offsets with seconds.
PluginNS::CCalNode ReadNode(const std::string& name, std::istringstream& lines) {
    PluginNS::CCalNode node(name);
    for (std::string line; std::getline(lines, line);) {
        boost::trim_right(line);
        const auto colon = line.find(':');
        if (line == "END:" + name)
            break;
        if (line.starts_with("BEGIN:"))
            node.AddChild(ReadNode(line.substr(colon + 1), lines));
        else if (line.starts_with("TZOFFSET") && line.ends_with("00") && line.size() == colon + 8)
            node.AddProperty(line.substr(0, colon), line.substr(colon + 1, 5));
        else if (colon != line.npos && !line.starts_with("X-") && !line.starts_with("TZNAME"))
            node.AddProperty(line.substr(0, colon), line.substr(colon + 1));
    }
    return node;
}

} // namespace

std::optional<own_zone_t> DescribeOwnZone(const boost::posix_time::ptime& utc) {
    const std::unique_ptr<icu::TimeZone> own(icu::TimeZone::detectHostTimeZone());
    icu::UnicodeString id, description;
    const std::unique_ptr<icu::VTimeZone> zone(
        own && own->useDaylightTime() ? icu::VTimeZone::createVTimeZoneByID(own->getID(id)) : nullptr);
    UErrorCode status = U_ZERO_ERROR;
    if (!zone)
        return std::nullopt;
    constexpr double kYear = 366 * 86400; // its last changes count too
    zone->write(1000 * (double(boost::posix_time::to_time_t(utc)) - kYear), description, status);
    std::string tzid, text;
    std::istringstream lines(description.toUTF8String(text));
    std::string first;
    if (U_FAILURE(status) || !std::getline(lines, first) || !first.starts_with("BEGIN:VTIMEZONE"))
        return std::nullopt;
    return own_zone_t{id.toUTF8String(tzid), ReadNode("VTIMEZONE", lines)};
}

std::optional<boost::posix_time::ptime> NamedZoneToUtc(const std::string& tzid,
                                                       const boost::posix_time::ptime& local) {
    const auto zone = FindZone(tzid);
    const auto* const rules = dynamic_cast<const icu::BasicTimeZone*>(zone.get());
    if (!rules)
        return std::nullopt;
    std::int32_t standard = 0, daylight = 0; // milliseconds
    UErrorCode status = U_ZERO_ERROR;
    rules->getOffsetFromLocal(1000.0 * double(boost::posix_time::to_time_t(local)), UCAL_TZ_LOCAL_FORMER,
                              UCAL_TZ_LOCAL_FORMER, standard, daylight, status);
    return local - boost::posix_time::milliseconds(standard + daylight);
}

} // namespace Varnu::ICNS
