/*
 * Fixes the exact bytes that the AES, TEA and data protection helpers produce, since stored data
 * and other programs depend on them. Known texts are compared with expected results, then
 * encrypted and decrypted again at various lengths. Further tests cover odd keys and damaged
 * input: AES answers with an empty string, while TEA returns false and leaves the output alone.
 */
#include "DllUIWrapper/helper/cipher/AesCbc256Cpp.h"
#include "DllUIWrapper/helper/cipher/ProtectDataHelper.h"
#include "DllUIWrapper/helper/cipher/TeaHelper.h"

#include <boost/algorithm/hex.hpp>
#include <gtest/gtest.h>

using Varnu::CAesCbc256Cpp;
using Varnu::CProtectDataHelper;
using Varnu::CTeaHelper;

namespace {

std::string Hex(const std::string& bytes) {
    return boost::algorithm::hex_lower(bytes);
}

std::string Bytes(const std::string& hex) {
    return boost::algorithm::unhex(hex);
}

// Uses a new cipher for each call, so no state passes from one check to the next.
std::string Encrypt(const std::string& key, const std::string& plain) {
    CAesCbc256Cpp cipher;
    cipher.SetKey(key);
    std::string out;
    cipher.Encrypt(plain, out);
    return out;
}

std::string Decrypt(const std::string& key, const std::string& text) {
    CAesCbc256Cpp cipher;
    cipher.SetKey(key);
    std::string out;
    cipher.Decrypt(text, out);
    return out;
}

const std::string KEY = Bytes("000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f");

// The first block is the example of FIPS 197, appendix C.3. The whole texts were made with
// openssl enc -aes-256-ecb -nopad.
TEST(Aes, EnciphersBlocksAndTellsTheLengthInTheLast) {
    const std::string block = Bytes("00112233445566778899aabbccddeeff");
    EXPECT_EQ(Hex(Encrypt(KEY, block)), "8ea2b7ca516745bfeafc49904b496089f29000b62a499fd0a9f39a6add2e7780");
    // The 17th byte goes into the last block together with the length, so the result is again 32
    // bytes and starts with the same block as above.
    EXPECT_EQ(Hex(Encrypt(KEY, block + "a")),
              "8ea2b7ca516745bfeafc49904b496089e9c1232627fadc616cda051638d716fc");
    // Even an empty text gives one block, as the length has to be told somewhere.
    EXPECT_EQ(Hex(Encrypt(KEY, "")), "f29000b62a499fd0a9f39a6add2e7780");
    // Only the first 32 bytes of a key count, and a shorter one is filled up with zero bytes: 5 +
    // 27 = 32.
    EXPECT_EQ(Encrypt(KEY + "more", block), Encrypt(KEY, block));
    EXPECT_EQ(Encrypt("short", block), Encrypt(std::string("short").append(27, '\0'), block));

    for (const std::string& plain : {std::string("a"), block + std::string(15, '\0'), block + block + "b"})
        EXPECT_EQ(Decrypt(KEY, Encrypt(KEY, plain) + "cut off"), plain);
    EXPECT_EQ(Decrypt(KEY, Encrypt(KEY, block)), block + std::string(16, '\0'));
}

TEST(Aes, DamagedTextGivesNothing) {
    EXPECT_EQ(Decrypt(KEY, ""), "");
    // Less than one block, so there is no last block to read a length from.
    EXPECT_EQ(Decrypt(KEY, "cut off"), "");
    EXPECT_EQ(Decrypt(KEY, Bytes("818d3bbc2dbbb56f50d148fa400d92c2")), ""); // 16 bytes of value 17
}

TEST(ProtectData, KeepsReadingWhatIsStored) {
    // What users have stored must stay readable, so a change of key or format shows up here. Both
    // directions are compared with the same fixed bytes.
    const std::string stored = Bytes("3a584b45f7404f4ff897f631dffeff0a");
    EXPECT_EQ(Hex(CProtectDataHelper::Protect("secret")), Hex(stored));
    EXPECT_EQ(CProtectDataHelper::Unprotect(stored), "secret");
}

// The text, its key and its cipher text are the example that libraries of this form publish.
TEST(Tea, AgreesWithOtherLibraries) {
    const std::string plain = "Hello World! \u4f60\u597d\uff0c\u4e2d\u56fd\uff01";
    CTeaHelper cipher;
    cipher.SetKey("1234567890");
    std::string out;
    ASSERT_TRUE(cipher.Encrypt(plain, out));
    // The text has 31 bytes in UTF-8; filled up to 32 and with 4 more for the length it gives 36.
    EXPECT_EQ(Hex(out), "427701d42d2b1d0a19d5e4623cce1db19b518bda4dae9eecaaf5fbe9c157bebac81d72fa");
    // The key ends at its first zero byte, so this one equals the key used above.
    cipher.SetKey(std::string("1234567890\0other", 16));
    // Input and output are the same string here, which Decrypt has to allow.
    ASSERT_TRUE(cipher.Decrypt(out, out));
    EXPECT_EQ(out, plain);
}

TEST(Tea, KeepsEveryLengthAndRefusesWhatDoesNotFit) {
    CTeaHelper cipher;
    cipher.SetKey("a key of more than sixteen bytes");
    std::string out;
    for (const std::size_t length : {1, 3, 4, 5, 8, 1000}) {
        // Zero bytes look just like padding, so the text comes back whole only if its length was
        // stored with it.
        const std::string plain(length, '\0');
        ASSERT_TRUE(cipher.Encrypt(plain, out));
        // Rounded up to a multiple of 4, plus 4 for the length: 5 bytes become 8 + 4 = 12.
        EXPECT_EQ(out.size(), (length + 3) / 4 * 4 + 4);
        ASSERT_TRUE(cipher.Decrypt(out, out));
        EXPECT_EQ(out, plain);
    }
    ASSERT_TRUE(cipher.Encrypt("secret", out));
    const std::string good = out;
    cipher.SetKey("another key");
    // The first is whole but was made with another key; the others are empty or too short.
    for (const std::string& bad : {good, std::string(), good.substr(0, 4), good.substr(0, 8)})
        EXPECT_FALSE(cipher.Decrypt(bad, out));
    EXPECT_FALSE(cipher.Encrypt("", out));
    // None of the refused calls has touched the output.
    EXPECT_EQ(out, good);
}

} // namespace
