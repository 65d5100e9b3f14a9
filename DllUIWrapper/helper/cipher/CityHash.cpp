/*
 * Reduces a byte string to 64 bits, in a different way for up to 16, 32 and 64 bytes and for
 * longer ones. The shorter ways read words from both ends, which may overlap, so no padding is
 * needed. The long way carries x, y, z and two pairs of lanes through blocks of 64 bytes.
 * Arithmetic wraps at 64 bits, and the constants, the rotations and the order of operands all
 * shape the result.
 */
#include "DllUIWrapper/helper/cipher/CityHash.h"

#include <bit>
#include <utility>

namespace Varnu {
namespace {

using u64 = std::uint64_t;
using std::rotr;

constexpr u64 kPrime0 = 0xc3a5c85c97cb3127, kPrime1 = 0xb492b66fbe98f273, kPrime2 = 0x9ae16a3b2f90404f,
              kPrime3 = 0xc949d7c7509e6557;

// Little-endian. A negative offset counts from the end.
u64 Word(std::string_view bytes, int offset, int width = 8) {
    // For 11 bytes, offset -8 starts at byte 3. Nothing is checked here: the caller picks offsets
    // that fit the length.
    const std::size_t start = offset < 0 ? bytes.size() + offset : offset;
    u64 word = 0;
    for (int i = 0; i < width; ++i)
        word |= u64{static_cast<unsigned char>(bytes[start + i])} << 8 * i;
    return word;
}

// Brings the top 17 bits down into the lowest ones, which a multiplication can't do, as its
// carries only move up.
u64 Spread(u64 value) {
    return value ^ value >> 47;
}

u64 Fold(u64 low, u64 high) {
    constexpr u64 kFactor = 0x9ddfea08eb382d69;
    return Spread((high ^ Spread((low ^ high) * kFactor)) * kFactor) * kFactor;
}

u64 HashUpTo16(std::string_view bytes) {
    const u64 size = bytes.size();
    // The two words overlap below 16 bytes: at 9 bytes they share seven.
    if (size > 8)
        return Fold(Word(bytes, 0), rotr(Word(bytes, -8) + size, int(size))) ^ Word(bytes, -8);
    // The cast comes after the shift, so the top three bits of the first four bytes drop out.
    // Widening it would change the hashes.
    if (size >= 4)
        return Fold(size + std::uint32_t(Word(bytes, 0, 4) << 3), Word(bytes, -4, 4));
    if (size == 0)
        return kPrime2;
    // One to three bytes are covered by the first, the middle and the last, which may coincide:
    // for one byte all three are the same.
    const u64 front = Word(bytes, 0, 1) + (Word(bytes, int(size / 2), 1) << 8);
    const u64 back = size + (Word(bytes, -1, 1) << 2);
    return Spread(front * kPrime2 ^ back * kPrime3) * kPrime2;
}

u64 HashUpTo32(std::string_view bytes) {
    const u64 first = Word(bytes, 0) * kPrime1, second = Word(bytes, 8), last = Word(bytes, -8) * kPrime2;
    return Fold(rotr(first - second, 43) + rotr(last, 30) + Word(bytes, -16) * kPrime0,
                first + rotr(second ^ kPrime3, 20) - last + bytes.size());
}

struct Lanes {
    u64 first, second;
};

u64 HashUpTo64(std::string_view bytes) {
    const auto half = [](u64 seed, u64 next, u64 third, u64 salt) {
        const u64 sum = seed + next + third;
        return Lanes{sum + salt,
                     rotr(seed + salt, 52) + rotr(sum, 31) + rotr(seed, 37) + rotr(seed + next, 7)};
    };
    // The front half mixes the first 32 bytes and the back half the last 32, each with some words
    // of the other's. From 33 to 64 bytes that leaves none out.
    const Lanes front = half(Word(bytes, 0) + (bytes.size() + Word(bytes, -16)) * kPrime0, Word(bytes, 8),
                             Word(bytes, 16), Word(bytes, 24));
    const Lanes back = half(Word(bytes, 16) + Word(bytes, -32), Word(bytes, -24), Word(bytes, -16),
                            Word(bytes, 24) + Word(bytes, -8));
    const u64 mixed = Spread((front.first + back.second) * kPrime2 + (back.first + front.second) * kPrime0);
    return Spread(mixed * kPrime0 + front.second) * kPrime2;
}

// Takes in the 32 bytes at the offset.
Lanes Absorb(std::string_view bytes, int offset, u64 seed, u64 salt) {
    const u64 start = seed + Word(bytes, offset), last = Word(bytes, offset + 24);
    const u64 sum = start + Word(bytes, offset + 8) + Word(bytes, offset + 16);
    return {sum + last, rotr(salt + start + last, 21) + rotr(sum, 44) + start};
}

u64 HashLong(std::string_view bytes) {
    // The state starts from the last 64 bytes, because the loop stops with up to 64 bytes left and
    // doesn't take those in. Of 130 bytes it takes two blocks, and the final 2 count only through
    // this start.
    u64 y = Word(bytes, -16) + Word(bytes, -56);
    u64 z = Fold(Word(bytes, -48) + bytes.size(), Word(bytes, -24));
    Lanes low = Absorb(bytes, -64, bytes.size(), z), high = Absorb(bytes, -32, y + kPrime1, Word(bytes, -40));
    u64 x = Word(bytes, -40) * kPrime1 + Word(bytes, 0);
    for (; bytes.size() > 64; bytes.remove_prefix(64)) {
        // The order matters: y and z still use the old lanes, and each pair is replaced only after
        // its last use.
        x = rotr(x + y + low.first + Word(bytes, 8), 37) * kPrime1 ^ high.second;
        y = rotr(y + low.second + Word(bytes, 48), 42) * kPrime1 + low.first + Word(bytes, 40);
        z = rotr(z + high.first, 33) * kPrime1;
        low = Absorb(bytes, 0, low.second * kPrime1, x + high.first);
        high = Absorb(bytes, 32, z + high.second, y + Word(bytes, 16));
        std::swap(x, z);
    }
    return Fold(Fold(low.first, high.first) + Spread(y) * kPrime1 + z, Fold(low.second, high.second) + x);
}

} // namespace

std::uint64_t CityHash64(std::string_view bytes) {
    if (bytes.size() <= 16)
        return HashUpTo16(bytes);
    if (bytes.size() <= 32)
        return HashUpTo32(bytes);
    return bytes.size() <= 64 ? HashUpTo64(bytes) : HashLong(bytes);
}

} // namespace Varnu
