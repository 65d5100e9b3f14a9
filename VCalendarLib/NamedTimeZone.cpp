/*
 * Finds how far a clock is ahead of UTC from no more than the name of its zone, and writes a
 * VTIMEZONE for the clock of the computer itself. A name is reduced to a key and sought in a table
 * that is built at the first lookup; the zone behind it is loaded once and then shared by all
 * threads. NamedZoneToUtc tries the names first and plain offsets such as "UTC-05:00" after them.
 * DescribeOwnZone lists the clock changes up to 2038 and takes ICU's own description if it makes
 * just these; otherwise DescribeZone writes them out one by one.
 */
#include "VCalendarLib/NamedTimeZone.h"

#include "DllUIWrapper/helper/AsciiText.h"

#include <boost/algorithm/string/join.hpp>
#include <boost/algorithm/string/trim.hpp>
#include <boost/date_time/posix_time/posix_time.hpp>
#include <glib.h>
#include <unicode/basictz.h>
#include <unicode/strenum.h>
#include <unicode/vtzone.h>

#include <algorithm>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <regex>
#include <sstream>
#include <vector>

namespace Varnu::ICNS {
namespace {

constexpr std::int64_t kDay = 86400;

// The table and each lookup have to use the same key. "W. Europe Standard Time" becomes
// "w.europestandardtime".
std::string Key(std::string name) {
    std::erase_if(name, [](char c) { return c == ' ' || c == '"' || c == '\\'; });
    return AsciiText::Lower(name);
}

std::string Utf8(const icu::UnicodeString& text) {
    std::string utf8;
    return text.toUTF8String(utf8);
}

// Asks the host anew at each call. The name is empty when ICU finds no zone.
icu::UnicodeString OwnName() {
    const std::unique_ptr<icu::TimeZone> own(icu::TimeZone::detectHostTimeZone());
    icu::UnicodeString name;
    return own ? own->getID(name) : name;
}

// A zone's clock. The computer's table of zones is kept up to date; that of the library which names them may
// be years older, while governments change their summer time at short notice.
class CZone {
public:
    explicit CZone(const icu::UnicodeString& id)
        : m_current(g_time_zone_new_identifier(Utf8(id).c_str()))
        , m_listed(icu::TimeZone::createTimeZone(id)) {}
    // A copy would give back the same GLib reference a second time.
    CZone(const CZone&) = delete;
    CZone& operator=(const CZone&) = delete;
    ~CZone() {
        if (m_current)
            g_time_zone_unref(m_current);
    }

    // In seconds that it is ahead.
    int OffsetAt(std::int64_t utc) const {
        // For universal time GLib finds an interval at every instant, so no failure has to be
        // handled here.
        if (m_current)
            return g_time_zone_get_offset(m_current,
                                          g_time_zone_find_interval(m_current, G_TIME_TYPE_UNIVERSAL, utc));
        std::int32_t standard = 0, daylight = 0; // milliseconds
        UErrorCode status = U_ZERO_ERROR;
        // False says that the time is UTC, not local. ICU gives the standard offset and the summer
        // time's addition apart, so both are summed.
        m_listed->getOffset(1000.0 * double(utc), false, standard, daylight, status);
        return (standard + daylight) / 1000;
    }

private:
    GTimeZone* const m_current; // null where the computer has no such file
    const std::unique_ptr<icu::TimeZone> m_listed;
};

std::map<std::string, icu::UnicodeString> ListZones() {
    std::map<std::string, icu::UnicodeString> zones;
    const auto add = [&](const icu::UnicodeString& name, const icu::UnicodeString& id) {
        // The first entry for a key stays, so the order of the calls decides which one wins.
        zones.try_emplace(Key(Utf8(name)), id);
    };
    add(OwnName(), OwnName()); // it may be a new one
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<icu::StringEnumeration> ids(icu::TimeZone::createEnumeration(status));
    while (const icu::UnicodeString* id = ids ? ids->snext(status) : nullptr) {
        add(*id, *id);
        UErrorCode found = U_ZERO_ERROR;
        icu::UnicodeString windowsName, mainZone;
        // Many zones share one Windows name, which has to lead to a single main zone:
        // Europe/Vienna gives "W. Europe Standard Time", and that gives Europe/Berlin. The
        // repeated entries are ignored.
        if (!icu::TimeZone::getWindowsID(*id, windowsName, found).isEmpty() &&
            !icu::TimeZone::getIDForWindowsID(windowsName, nullptr, mainZone, found).isEmpty())
            add(windowsName, mainZone);
    }
    return zones;
}

// They stay: to read one takes long, and a series asks thousands of times.
const CZone& Load(const icu::UnicodeString& id) {
    static std::mutex mutex;
    // Nothing is ever erased, and a map doesn't move its nodes, so the references stay valid after
    // the lock is released.
    static std::map<icu::UnicodeString, CZone> loaded;
    const std::lock_guard lock(mutex);
    return loaded.try_emplace(id, id).first->second;
}

// Cuts one leading part of the path off after each miss: "/x/Europe/Paris" is tried as
// "/x/europe/paris", "x/europe/paris" and "europe/paris". Only the last 100 characters count,
// which limits the number of rounds.
const CZone* FindZone(const std::string& tzid) {
    constexpr std::size_t longestName = 100;
    static const auto zones = ListZones();
    for (std::string key = Key(tzid.substr(tzid.size() - std::min(tzid.size(), longestName)));;
         key.erase(0, key.find('/') + 1)) {
        if (const auto zone = zones.find(key); zone != zones.end())
            return &Load(zone->second);
        if (key.find('/') == key.npos)
            return nullptr;
    }
}

// In seconds that it is ahead, from names such as "UTC-05:00", "GMT-0500" and "+1".
std::optional<int> FindOffset(const std::string& tzid) {
    // It is matched against a key, so lower case without blanks is enough.
    static const std::regex pattern("(?:utc|gmt)?([+-])(0?\\d|1[0-4]):?([0-5]\\d)?");
    const std::string key = Key(tzid);
    std::smatch parts;
    if (!std::regex_match(key, parts, pattern))
        return std::nullopt;
    const int minutes = 60 * std::stoi(parts[2]) + (parts[3].matched ? std::stoi(parts[3]) : 0);
    // The sign applies to hours and minutes together: "-03:30" gives 210 minutes and so -12600.
    return (parts[1] == "-" ? -60 : 60) * minutes;
}

constexpr std::int64_t kEnd = 2'145'916'800; // 2038

clock_changes_t ListChanges(const CZone& zone, std::int64_t since) {
    return FindChanges(since, kEnd, 28 * kDay, zone.OffsetAt(since),
                       [&](std::int64_t time) { return zone.OffsetAt(time); });
}

// Those and no others.
bool Makes(const icu::BasicTimeZone& zone, const clock_changes_t& changes) {
    // The search leaves out the time it starts from, so it starts a second before the first
    // change. There must be at least one.
    double time = 1000.0 * double(changes.begin()->first - 1);
    icu::TimeZoneTransition next;
    const bool hasAll = std::ranges::all_of(changes, [&](const auto& change) {
        const bool isSame =
            zone.getNextTransition(time, false, next) && next.getTime() == 1000.0 * double(change.first) &&
            next.getTo()->getRawOffset() + next.getTo()->getDSTSavings() == 1000 * change.second;
        time = next.getTime();
        return isSame;
    });
    // The zone may change again only from 2038 on, where the list ends.
    return hasAll && (!zone.getNextTransition(time, false, next) || next.getTime() >= 1000.0 * double(kEnd));
}

// From behind its BEGIN to its END. Not every program reads offsets with seconds.
PluginNS::CCalNode ReadNode(const std::string& name, std::istringstream& lines) {
    // Nested components are read from the same stream, so the caller goes on right behind their
    // END.
    PluginNS::CCalNode node(name);
    for (std::string line; std::getline(lines, line);) {
        boost::trim_right(line);
        const auto colon = line.find(':');
        if (line == "END:" + name)
            break;
        // "+HHMMSS" has seven characters. "+010000" is cut to "+0100", while an offset with real
        // seconds such as "+001730" stays whole.
        if (line.starts_with("BEGIN:"))
            node.AddChild(ReadNode(line.substr(colon + 1), lines));
        else if (line.starts_with("TZOFFSET") && line.ends_with("00") && line.size() == colon + 8)
            node.AddProperty(line.substr(0, colon), line.substr(colon + 1, 5));
        else if (colon != line.npos && !line.starts_with("X-") && !line.starts_with("TZNAME"))
            node.AddProperty(line.substr(0, colon), line.substr(colon + 1));
    }
    return node;
}

// "+0530"
std::string OffsetText(int seconds) {
    // Without its sign the text is always HHMMSS at the front: -12600 gives "033000" and then
    // "-0330". Seconds are dropped.
    const std::string time = to_iso_string(boost::posix_time::seconds(std::abs(seconds)));
    return (seconds < 0 ? "-" : "+") + time.substr(0, 4);
}

} // namespace

// Between `same`, which still shows the old value, and `other`, which doesn't, the span is halved
// until they are a second apart. With a step of 10 and a change at 13, the look at 20 differs,
// then 15, 12 and 13 are tried. The search goes on from the change itself. Changes that cancel
// each other out within one step go unseen, so the step must be shorter than the shortest summer
// time.
clock_changes_t FindChanges(std::int64_t begin, std::int64_t end, std::int64_t step, int value,
                            const std::function<int(std::int64_t)>& valueAt) {
    clock_changes_t changes;
    for (std::int64_t time = begin; time < end;) {
        std::int64_t same = time, other = time + step;
        if (valueAt(other) != value) {
            while (other - same > 1) {
                const std::int64_t middle = (same + other) / 2;
                (valueAt(middle) == value ? same : other) = middle;
            }
            changes[other] = value = valueAt(other);
        }
        time = other;
    }
    return changes;
}

std::optional<described_zone_t> DescribeOwnZone(const boost::posix_time::ptime& utc) {
    const std::int64_t since = boost::posix_time::to_time_t(utc) - 366 * kDay; // its last changes count too
    const icu::UnicodeString name = OwnName();
    const CZone* const own = FindZone(Utf8(name));
    const clock_changes_t changes = own ? ListChanges(*own, since) : clock_changes_t();
    // This also covers an unknown zone, so `own` isn't null below.
    if (changes.empty())
        return std::nullopt;
    const std::unique_ptr<icu::VTimeZone> zone(icu::VTimeZone::createVTimeZoneByID(name));
    if (!zone || !Makes(*zone, changes))
        return described_zone_t{Utf8(name), DescribeZone(Utf8(name), own->OffsetAt(since), changes)};
    UErrorCode status = U_ZERO_ERROR;
    icu::UnicodeString description;
    // Leaves out what lies before `since`. The BEGIN line is taken off here because ReadNode
    // starts behind it.
    zone->write(1000.0 * double(since), description, status);
    std::istringstream lines(Utf8(description));
    std::string first;
    if (U_FAILURE(status) || !std::getline(lines, first) || !first.starts_with("BEGIN:VTIMEZONE"))
        return std::nullopt;
    return described_zone_t{Utf8(name), ReadNode("VTIMEZONE", lines)};
}

// Each change by itself: not every program reads a yearly one that comes to an end.
PluginNS::CCalNode DescribeZone(const std::string& tzid, int offset, const clock_changes_t& changes) {
    std::map<std::pair<int, int>, std::vector<std::string>> times; // by the offsets before and after
    for (const auto& [time, later] : changes) {
        // A DTSTART is given by the clock before the change. Paris, 3600 ahead, changes on 31
        // March 2024 at 01:00 UTC, which is written as 20240331T020000.
        times[{offset, later}].push_back(to_iso_string(boost::posix_time::from_time_t(time + offset)));
        offset = later;
    }
    PluginNS::CCalNode zone("VTIMEZONE");
    zone.AddProperty("TZID", tzid);
    for (const auto& [offsets, starts] : times) {
        PluginNS::CCalNode change(offsets.first < offsets.second ? "DAYLIGHT" : "STANDARD");
        change.AddProperty("TZOFFSETFROM", OffsetText(offsets.first));
        change.AddProperty("TZOFFSETTO", OffsetText(offsets.second));
        change.AddProperty("DTSTART", starts.front());
        // The times are in ascending order, so DTSTART is the earliest and RDATE holds the rest.
        if (starts.size() > 1)
            change.AddProperty("RDATE", boost::join(std::vector(starts.begin() + 1, starts.end()), ","));
        zone.AddChild(change);
    }
    return zone;
}

std::optional<boost::posix_time::ptime> NamedZoneToUtc(const std::string& tzid,
                                                       const boost::posix_time::ptime& local) {
    const CZone* const zone = FindZone(tzid);
    if (!zone) {
        const auto offset = FindOffset(tzid);
        return offset ? std::optional(local - boost::posix_time::seconds(*offset)) : std::nullopt;
    }
    // Counted as if the local time were UTC; less the right offset it is the true time.
    const std::int64_t shown = boost::posix_time::to_time_t(local);
    // They differ when the clock is changed about then.
    const int before = zone->OffsetAt(shown - kDay), after = zone->OffsetAt(shown + kDay);
    // The later offset counts only if it fits and the earlier one doesn't. In Paris 02:30 occurs
    // twice on 27 October 2024: the earlier offset, 7200, fits, and the first of the two is meant.
    // On 31 March 2024 02:30 is skipped and neither fits; the earlier offset, 3600, makes it 01:30
    // UTC, when clocks show 03:30.
    const bool isChanged = zone->OffsetAt(shown - before) != before && zone->OffsetAt(shown - after) == after;
    return local - boost::posix_time::seconds(isChanged ? after : before);
}

} // namespace Varnu::ICNS
