#pragma once

#include <cstdint>

// Values that the toolkit and its users hand to each other. Coordinates are whole pixels, y grows downwards.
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

// Key codes, the same on every system. Letters and digits have their capital ASCII code, every other key 0.
enum Key : int {
    KeyBackspace = 8,
    KeyTab = 9,
    KeyReturn = 13,
    KeyEscape = 27,
    KeyLeft = 37,
    KeyUp = 38,
    KeyRight = 39,
    KeyDown = 40,
    KeyDelete = 46,
};

struct NativeWindowKeyInfo {
    int key = 0;
    bool ctrl = false; // Command on macOS
};

struct NativeWindowMouseInfo {
    ZQPoint position;
};

struct NativeWindowCharInfo {
    wchar_t character = 0;
};

} // namespace ZQ::Types
