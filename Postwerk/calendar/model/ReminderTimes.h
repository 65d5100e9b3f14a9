#pragma once

#include <functional>
#include <optional>
#include <set>

// When meetings remind: some time before each occurrence starts, which is the lead, and once more at the
// start. A meeting has one stored time, that of the occurrence whose turn it is. Shown or not, it stands
// until the person answers it; an answer covers the start too. All in seconds; nothing here asks the clock or
// the calendar.
namespace Varnu::PluginNS::ReminderTimes {

struct reminder_t {
    int time = 0; // 0: none
    int lead = 0;
    bool isShown = false;
    int length = 0; // of whole days, which begin when nobody is there: in them, a missed one still counts
};

// The starts of a meeting's occurrences from the first time up to the second.
using starts_t = std::function<std::set<int>(int from, int to)>;

int First(int start, int lead);
// After everything that is due by now was answered; 0 when nothing follows.
int Next(const starts_t& starts, int lead, int now);
// The chosen delay, but a series is not kept from its next occurrence.
int Snoozed(const starts_t& starts, int lead, int now, int delay);

struct due_t {
    int time = 0; // for which it is, and by which it is told from others
    bool isStart = false;
};
// What has to be shown. `last` is when this was asked before, if that was a moment ago.
std::optional<due_t> Due(const reminder_t& reminder, const starts_t& starts, std::optional<int> last,
                         int now);

} // namespace Varnu::PluginNS::ReminderTimes
