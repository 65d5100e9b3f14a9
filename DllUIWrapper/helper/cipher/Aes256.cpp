#include "DllUIWrapper/helper/cipher/Aes256.h"

#include <algorithm>
#include <bit>

namespace Varnu {

namespace {

using Byte = std::uint8_t;

constexpr int ROUNDS = 14;

// Products in the cipher's field of 256 elements.
Byte Double(Byte a) {
    return a << 1 ^ (a >> 7) * 0x1b;
}

Byte Multiply(Byte a, Byte b) {
    Byte product = 0;
    for (int bit = 0; bit < 8; ++bit, a = Double(a))
        product ^= a * (b >> bit & 1);
    return product;
}

// The 254th power; for 0 it is 0.
Byte Inverse(Byte a) {
    Byte inverse = 1;
    for (int i = 0; i < 7; ++i) {
        a = Multiply(a, a);
        inverse = Multiply(inverse, a);
    }
    return inverse;
}

Byte Substitute(Byte a) {
    const Byte b = Inverse(a);
    return b ^ std::rotl(b, 1) ^ std::rotl(b, 2) ^ std::rotl(b, 3) ^ std::rotl(b, 4) ^ 0x63;
}

Byte SubstituteBack(Byte a) {
    return Inverse(std::rotl(a, 1) ^ std::rotl(a, 3) ^ std::rotl(a, 6) ^ 0x05);
}

// Moves on, or back, by 32 bytes in the key schedule. Each byte depends on the one four places before it, so
// going back is the same from the other end.
void MoveKeys(Byte* keys, int step, bool back) {
    for (int n = 0; n < 32; ++n) {
        const int i = back ? 31 - n : n;
        if (i < 4)
            keys[i] ^= Substitute(keys[28 + (i + 1) % 4]) ^ (i == 0 ? 1 << step : 0);
        else
            keys[i] ^= i / 4 == 4 ? Substitute(keys[i - 4]) : keys[i - 4];
    }
}

void AddKey(Byte* block, const Byte* key) {
    for (int i = 0; i < 16; ++i)
        block[i] ^= key[i];
}

// Substitutes every byte and rotates row r of the block, the bytes r, r + 4, r + 8 and r + 12, by r places.
void SubstituteAndShift(Byte* block) {
    Byte old[16];
    std::copy_n(block, 16, old);
    for (int i = 0; i < 16; ++i)
        block[i] = Substitute(old[i * 5 % 16]);
}

void SubstituteAndShiftBack(Byte* block) {
    Byte old[16];
    std::copy_n(block, 16, old);
    for (int i = 0; i < 16; ++i)
        block[i * 5 % 16] = SubstituteBack(old[i]);
}

void MixColumns(Byte* block) {
    for (Byte* column = block; column != block + 16; column += 4) {
        const Byte first = column[0];
        const Byte sum = column[0] ^ column[1] ^ column[2] ^ column[3];
        for (int i = 0; i < 4; ++i)
            column[i] ^= sum ^ Double(column[i] ^ (i < 3 ? column[i + 1] : first));
    }
}

// Four times mixed is not mixed at all.
void MixColumnsBack(Byte* block) {
    for (int i = 0; i < 3; ++i)
        MixColumns(block);
}

} // namespace

void aes256_init(aes256_context* context, const Byte* key) {
    std::copy_n(key, 32, context->key);
    std::copy_n(key, 32, context->deckey);
    for (int step = 0; step < ROUNDS / 2; ++step)
        MoveKeys(context->deckey, step, false);
}

void aes256_encrypt_ecb(aes256_context* context, Byte* block) {
    Byte* const keys = context->enckey; // those of two rounds
    std::copy_n(context->key, 32, keys);
    AddKey(block, keys);
    for (int round = 1; round <= ROUNDS; ++round) {
        SubstituteAndShift(block);
        if (round < ROUNDS)
            MixColumns(block);
        if (round % 2 == 0)
            MoveKeys(keys, round / 2 - 1, false);
        AddKey(block, keys + round % 2 * 16);
    }
}

void aes256_decrypt_ecb(aes256_context* context, Byte* block) {
    Byte* const keys = context->enckey;
    std::copy_n(context->deckey, 32, keys);
    for (int round = ROUNDS; round > 0; --round) {
        AddKey(block, keys + round % 2 * 16);
        if (round % 2 == 0)
            MoveKeys(keys, round / 2 - 1, true);
        if (round < ROUNDS)
            MixColumnsBack(block);
        SubstituteAndShiftBack(block);
    }
    AddKey(block, keys);
}

void aes256_done(aes256_context* context) {
    // Volatile, or the compiler leaves out writes that nobody reads.
    auto* bytes = reinterpret_cast<volatile Byte*>(context);
    std::fill_n(bytes, sizeof *context, Byte(0));
}

} // namespace Varnu
