#pragma once

#include "DllUIWrapper/helper/cipher/Aes256.h"

#include <string>

namespace Varnu {

// Enciphers byte strings with AES-256, each block on its own: the form of stored and sent texts that others
// read too. It proves nothing about where a text comes from. One thread at a time.
class CAesCbc256Cpp {
public:
    CAesCbc256Cpp() = default;
    CAesCbc256Cpp(const CAesCbc256Cpp&) = delete;
    CAesCbc256Cpp& operator=(const CAesCbc256Cpp&) = delete;
    ~CAesCbc256Cpp() { Free(); }

    // The first 32 bytes count; a shorter key is filled up with zeros.
    void SetKey(const std::string& key);
    // Both append to `out`. A text of whole blocks comes back with 16 zero bytes behind it. Damaged data
    // gives meaningless bytes, or nothing.
    void Encrypt(const std::string& plain, std::string& out);
    void Decrypt(const std::string& cipher, std::string& out);
    void Free() { aes256_done(&m_context); }

private:
    aes256_context m_context{};
};

} // namespace Varnu
