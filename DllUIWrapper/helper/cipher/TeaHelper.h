#pragma once

#include <cstddef>
#include <string>

namespace Varnu {

// The corrected block TEA over a text's bytes, its length included. The key is the first 16 bytes of the key
// text up to a NUL. The result is followed by a NUL that `outLength` doesn't count, and the caller frees it
// with free(). Null on failure: empty input, a wrong key, damaged data.
void* xxtea_encrypt(const void* data, std::size_t length, const char* key, std::size_t* outLength);
void* xxtea_decrypt(const void* data, std::size_t length, const char* key, std::size_t* outLength);

// The same for byte strings. On failure `out` stays as it was.
class CTeaHelper {
public:
    void SetKey(const std::string& key) { m_key = key; }
    bool Encrypt(const std::string& plain, std::string& out) const;
    bool Decrypt(const std::string& cipher, std::string& out) const;

private:
    std::string m_key;
};

} // namespace Varnu
