#pragma once

#include <cstdint>

namespace Varnu {

// AES with a 256-bit key (FIPS 197), one block of 16 bytes at a time. It looks nothing up by secret values,
// so that its timing tells nothing about them.
struct aes256_context {
    std::uint8_t key[32];
    std::uint8_t enckey[32]; // the stretch of the key schedule that the current rounds use
    std::uint8_t deckey[32]; // the schedule's end, where deciphering begins
};

void aes256_init(aes256_context* context, const std::uint8_t* key); // a key of 32 bytes
void aes256_encrypt_ecb(aes256_context* context, std::uint8_t* block);
void aes256_decrypt_ecb(aes256_context* context, std::uint8_t* block);
void aes256_done(aes256_context* context); // wipes the keys

} // namespace Varnu
