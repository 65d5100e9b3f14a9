#pragma once

#include <cstdint>
#include <vector>

namespace Varnu::PluginNS {

// What a long list knows of a conversation that is out of sight.
struct conversation_place_t {
    int groupId = 0;
    int date = 0;
    std::uint64_t priority = 0;

    bool operator==(const conversation_place_t&) const = default;
    bool IsAbove(const conversation_place_t& other) const {
        return priority != other.priority ? priority > other.priority : groupId > other.groupId;
    }
};

using conversation_places_t = std::vector<conversation_place_t>;

} // namespace Varnu::PluginNS
