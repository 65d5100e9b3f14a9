#pragma once

#include <cstdint>

namespace ZQ::Types {

struct ZQPoint {
    std::int32_t x = 0, y = 0;
    bool operator==(const ZQPoint&) const = default;
};

struct ZQSize {
    std::int32_t width = 0, height = 0;
    bool operator==(const ZQSize&) const = default;
};

struct ZQRect {
    std::int32_t x = 0, y = 0, width = 0, height = 0;
    bool operator==(const ZQRect&) const = default;
};

// The same order of bytes as a colour number: red lowest.
struct ZQColor {
    std::uint8_t red = 0, green = 0, blue = 0, alpha = 255;
    bool operator==(const ZQColor&) const = default;
};

} // namespace ZQ::Types
