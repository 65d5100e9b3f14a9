#pragma once

#include <cstdint>
#include <string_view>

namespace Varnu {

// The 64-bit CityHash in the variant that libc++ hashes strings with. Stored files are named and found by it,
// so it must give the same on every system and for good.
std::uint64_t CityHash64(std::string_view bytes);

} // namespace Varnu
