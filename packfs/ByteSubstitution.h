#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

// A package lies on disk with every byte substituted: it is exclusive-or this one. The same step leads back.
inline void SubstituteBytes(const void* from, void* to, std::size_t length) {
    constexpr unsigned char kMask = 0xA6;
    constexpr std::uint64_t kWideMask = 0x0101010101010101u * kMask;
    const auto* source = static_cast<const unsigned char*>(from);
    auto* target = static_cast<unsigned char*>(to);
    std::size_t at = 0;
    for (; at + sizeof kWideMask <= length; at += sizeof kWideMask) {
        std::uint64_t word;
        std::memcpy(&word, source + at, sizeof word);
        word ^= kWideMask;
        std::memcpy(target + at, &word, sizeof word);
    }
    for (; at < length; ++at)
        target[at] = source[at] ^ kMask;
}
