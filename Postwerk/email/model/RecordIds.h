#pragma once

#include <vector>

namespace Varnu::PluginNS {

// The record ids of mails, links or addresses: in the list's order, or as the set that is asked for.
template <class Ids = std::vector<int>, class List>
Ids RecordIdsOf(const List& objects) {
    Ids ids;
    for (const auto& object : objects)
        ids.insert(ids.end(), object->GetRecordId());
    return ids;
}

} // namespace Varnu::PluginNS
