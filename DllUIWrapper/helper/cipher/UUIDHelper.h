#pragma once

#include <cstdint>
#include <string>

namespace Varnu {

// New random identifiers. Any thread.
class UUIDHelper {
public:
    static std::string RandomOne(); // 32 lowercase hexadecimal digits
    static std::uint64_t GenerateOne();
};

} // namespace Varnu
