#pragma once

#include <set>

namespace Varnu {

// For a dialog that answers with a whole list, while others may change that list, too: does what the answer
// has changed since `before` to what the list is `now`.
template <class List>
std::set<typename List::value_type> JoinChanges(const List& before, const List& answer, const List& now) {
    const std::set known(before.begin(), before.end()), chosen(answer.begin(), answer.end());
    std::set joined(now.begin(), now.end());
    for (const auto& entry : known)
        if (!chosen.contains(entry))
            joined.erase(entry);
    for (const auto& entry : chosen)
        if (!known.contains(entry))
            joined.insert(entry);
    return joined;
}

} // namespace Varnu
