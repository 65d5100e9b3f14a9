#pragma once

#include <cstddef>
#include <cstring>

// A package lies on disk with every byte substituted: it is exclusive-or this one. The same step leads back.
// `from` and `to` may be the same place.
inline void SubstituteBytes(const void* from, void* to, std::size_t length) {
    constexpr unsigned char kMask = 0xA6;
    const auto* source = static_cast<const unsigned char*>(from);
    auto* target = static_cast<unsigned char*>(to);
    // Blocks of a fixed length become a few wide instructions.
    for (unsigned char block[64]; length >= sizeof block; length -= sizeof block) {
        std::memcpy(block, source, sizeof block);
        for (unsigned char& byte : block)
            byte ^= kMask;
        std::memcpy(target, block, sizeof block);
        source += sizeof block;
        target += sizeof block;
    }
    for (; length > 0; --length)
        *target++ = *source++ ^ kMask;
}
