#include "Postwerk/calendar/model/ReminderTimes.h"

#include "Postwerk/calendar/model/LocalDays.h"

#include <algorithm>

namespace Varnu::PluginNS::ReminderTimes {

using LocalDays::ClampTime;

namespace {

constexpr int kInterval = 60; // between two looks at the clock, more or less
// A start is announced up to that much too early, rather than a whole interval too late.
constexpr int kAhead = 33, kLate = 30;

bool HasStartIn(const starts_t& starts, int from, int to) {
    const auto found = starts(from, ClampTime(std::int64_t(to) + 1));
    const auto first = found.lower_bound(from);
    return first != found.end() && *first <= to;
}

} // namespace

int First(int start, int lead) {
    return start <= 0 ? 0 : std::max(start - lead, 0);
}

int Next(const starts_t& starts, int lead, int now) {
    const int reminded = ClampTime(std::int64_t(now) + lead);
    const auto later = starts(reminded, std::numeric_limits<int>::max());
    const auto next = later.upper_bound(reminded);
    return next == later.end() ? 0 : First(*next, lead);
}

int Snoozed(const starts_t& starts, int lead, int now, int delay) {
    const int chosen = ClampTime(std::int64_t(now) + delay), next = Next(starts, lead, now);
    return next == 0 ? chosen : std::min(chosen, next);
}

std::optional<due_t> Due(const reminder_t& reminder, const starts_t& starts, std::optional<int> last,
                         int now) {
    if (reminder.time == 0 || reminder.time > now)
        return {};
    const int since = last.value_or(now - kInterval);
    const auto near = starts(std::min(since, now - kInterval),
                             ClampTime(std::int64_t(now) + std::max(reminder.lead, kAhead) + 1));

    // The newest occurrence whose time has come takes the place of an earlier one.
    const auto follower = near.upper_bound(ClampTime(std::int64_t(now) + reminder.lead));
    const int newest = follower == near.begin() ? 0 : First(*std::prev(follower), reminder.lead);
    const int time = std::max(newest, reminder.time);
    // What nobody was there to see is made up for until its occurrence begins, or its whole days are over.
    const int begun = ClampTime(std::int64_t(now) - reminder.length);
    // The one before may begin in between. A time that the person has chosen is for whichever begins next.
    const int start = time == newest ? ClampTime(std::int64_t(time) + reminder.lead) : time;
    if ((time > reminder.time || !reminder.isShown) && (time > since || !HasStartIn(starts, start, begun)))
        return due_t{time};

    const auto next = near.upper_bound(last ? since + kAhead : now - kLate - 1);
    if (next != near.end() && *next <= now + kAhead)
        return due_t{*next, true};
    return {};
}

} // namespace Varnu::PluginNS::ReminderTimes
