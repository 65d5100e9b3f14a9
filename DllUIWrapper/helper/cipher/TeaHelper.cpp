/*
 * Enciphers a byte string as one block of little-endian 32-bit words, so that each word of the
 * result depends on the whole text. Encryption appends the length as a last word; decryption runs
 * the rounds backwards, then uses that word to cut off the padding and to notice a wrong key. The
 * C functions return memory from malloc, which Apply owns while it copies the result into a
 * string.
 */
#include "DllUIWrapper/helper/cipher/TeaHelper.h"

#include <boost/endian/conversion.hpp>

#include <array>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>
#include <vector>

namespace Varnu {

namespace {

using Word = std::uint32_t;
using Words = std::vector<Word>;
using Key = std::array<Word, 4>;

constexpr Word DELTA = 0x9e3779b9;

// The last word is padded with zeros.
Words ToWords(const void* data, std::size_t length) {
    Words words((length + 3) / 4);
    std::memcpy(words.data(), data, length);
    for (Word& word : words)
        boost::endian::little_to_native_inplace(word);
    return words;
}

void* ToBytes(Words words, std::size_t length, std::size_t* outLength) {
    for (Word& word : words)
        boost::endian::native_to_little_inplace(word);
    // It must be malloc, since callers release the result with free(). The extra byte is for the
    // NUL.
    auto* const bytes = static_cast<char*>(std::malloc(length + 1));
    if (!bytes)
        return nullptr;
    std::memcpy(bytes, words.data(), length);
    bytes[length] = '\0';
    *outLength = length;
    return bytes;
}

Key ToKey(const char* text) {
    char bytes[17] = {};
    // Stops at a NUL and leaves zeros behind it: "abc" gives the words 0x00636261, 0, 0, 0.
    std::strncpy(bytes, text, 16);
    Key key{};
    const Words words = ToWords(bytes, 16);
    std::copy(words.begin(), words.end(), key.begin());
    return key;
}

// What a word changes by, from its neighbours before and after it.
Word Mix(Word before, Word after, Word sum, std::size_t at, const Key& key) {
    // Both parts of the key index are 0 to 3, and so is their xor.
    return ((before >> 5 ^ after << 2) + (after >> 3 ^ before << 4)) ^
           ((sum ^ after) + (key[(at & 3) ^ (sum >> 2 & 3)] ^ before));
}

} // namespace

void* xxtea_encrypt(const void* data, std::size_t length, const char* key, std::size_t* outLength) try {
    if (length == 0)
        return nullptr;
    const Key k = ToKey(key);
    Words words = ToWords(data, length);
    words.push_back(Word(length));
    const std::size_t count = words.size();
    Word sum = 0;
    // Short texts get more rounds: 2 words get 32, 52 words 7, longer ones 6. The count is at
    // least 2 here.
    for (std::size_t round = 6 + 52 / count; round > 0; --round) {
        sum += DELTA;
        // Words change in place, so the last word's neighbour after it is the first word, already
        // changed in this round.
        for (std::size_t at = 0; at < count; ++at)
            words[at] += Mix(words[(at + count - 1) % count], words[(at + 1) % count], sum, at, k);
    }
    return ToBytes(std::move(words), count * 4, outLength);
} catch (const std::bad_alloc&) {
    return nullptr;
}

void* xxtea_decrypt(const void* data, std::size_t length, const char* key, std::size_t* outLength) try {
    const std::size_t count = (length + 3) / 4;
    if (count < 2)
        return nullptr;
    const Key k = ToKey(key);
    Words words = ToWords(data, length);
    // Starts at the sum that encryption ended with and reaches 0 after as many rounds. Going from
    // the last word to the first gives Mix the same neighbours that encryption had.
    for (Word sum = Word(6 + 52 / count) * DELTA; sum != 0; sum -= DELTA)
        for (std::size_t at = count; at-- > 0;)
            words[at] -= Mix(words[(at + count - 1) % count], words[(at + 1) % count], sum, at, k);
    const std::size_t plain = words.back();
    // With 3 words only lengths 5 to 8 pass. This also keeps ToBytes from reading past the words.
    if ((plain + 3) / 4 != count - 1)
        return nullptr;
    return ToBytes(std::move(words), plain, outLength);
} catch (const std::bad_alloc&) {
    return nullptr;
}

namespace {

bool Apply(decltype(&xxtea_encrypt) cipher, const std::string& key, const std::string& text,
           std::string& out) {
    std::size_t length = 0;
    const std::unique_ptr<void, decltype(&std::free)> result(
        cipher(text.data(), text.size(), key.c_str(), &length), &std::free);
    if (result)
        out.assign(static_cast<const char*>(result.get()), length);
    return result != nullptr;
}

} // namespace

bool CTeaHelper::Encrypt(const std::string& plain, std::string& out) const {
    return Apply(&xxtea_encrypt, m_key, plain, out);
}

bool CTeaHelper::Decrypt(const std::string& cipher, std::string& out) const {
    return Apply(&xxtea_decrypt, m_key, cipher, out);
}

} // namespace Varnu
