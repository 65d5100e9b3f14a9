#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

// A package lies on disk with every byte substituted: it is exclusive-or this one. The same step leads back.
// `from` and `to` may be the same place.
inline void SubstituteBytes(const void* from, void* to, std::size_t length) {
    constexpr std::uint64_t kMask = 0xA6A6A6A6A6A6A6A6;
    const auto* source = static_cast<const unsigned char*>(from);
    auto* target = static_cast<unsigned char*>(to);
    std::uint64_t words[4];
    for (; length >= sizeof words; length -= sizeof words) {
        std::memcpy(words, source, sizeof words);
        for (std::uint64_t& word : words)
            word ^= kMask;
        std::memcpy(target, words, sizeof words);
        source += sizeof words;
        target += sizeof words;
    }
    for (; length > 0; --length)
        *target++ = *source++ ^ static_cast<unsigned char>(kMask);
}
