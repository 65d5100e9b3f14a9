/*
 * Converts between the protocol's text forms and plain values, and makes the secrets of a sign-in.
 * `MakeSecret` and `ChallengeOf` both end in the same URL-safe base64, so their results can stand
 * in a query unchanged.
 */
#include "platform/oauth/Encoding.h"

#include "DllUIWrapper/helper/format/WebURLEncoder.h"

#include <openssl/evp.h>
#include <openssl/rand.h>
#include <openssl/sha.h>

#include <algorithm>
#include <array>
#include <sstream>

namespace OAuth {
namespace {

using Varnu::CWebURLEncoder;
using Digest = std::array<unsigned char, SHA256_DIGEST_LENGTH>;

// 32 bytes give 44 characters, the last a "=", so 43 remain. The buffer of 64 also has room for
// the zero that OpenSSL appends.
std::string EncodeBase64Url(const Digest& bytes) {
    unsigned char encoded[2 * sizeof bytes];
    std::string text(encoded, encoded + EVP_EncodeBlock(encoded, bytes.data(), bytes.size()));
    std::ranges::replace(text, '+', '-');
    std::ranges::replace(text, '/', '_');
    std::erase(text, '=');
    return text;
}

} // namespace

std::string EncodeFields(const Fields& fields) {
    std::string text;
    for (const auto& [name, value] : fields)
        if (!value.empty())
            text += (text.empty() ? "" : "&") + name + "=" + CWebURLEncoder::Encode(value);
    return text;
}

Fields DecodeFields(const std::string& text) {
    Fields fields;
    std::istringstream stream(text);
    // Splits at the first "=", so a value may contain more of them. Parts without one are skipped,
    // and of a repeated name the last value stays.
    for (std::string field; std::getline(stream, field, '&');)
        if (const std::size_t equals = field.find('='); equals != field.npos)
            fields[field.substr(0, equals)] = CWebURLEncoder::DecodeEx(field.substr(equals + 1), true);
    return fields;
}

std::string DecodeBase64Url(std::string text) {
    std::erase(text, '=');
    std::ranges::replace(text, '-', '+');
    std::ranges::replace(text, '_', '/');
    // OpenSSL wants full groups of four and counts padding as zero bytes. Six characters hold 6 *
    // 3 / 4 = 4 bytes; padded to eight they decode to 6, and the last 2 are cut off.
    const std::size_t size = text.size() * 3 / 4;
    text.append((4 - text.size() % 4) % 4, '=');
    std::string bytes(text.size(), '\0');
    const int decoded = EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                                        reinterpret_cast<const unsigned char*>(text.data()), text.size());
    return decoded < 0 ? "" : bytes.substr(0, size);
}

std::string MakeSecret() {
    Digest bytes;
    if (RAND_bytes(bytes.data(), bytes.size()) != 1)
        throw std::runtime_error("The system has no random numbers");
    return EncodeBase64Url(bytes);
}

std::string ChallengeOf(const std::string& verifier) {
    Digest digest;
    // Hashes the verifier's characters, not the random bytes behind them, as the provider only
    // ever sees the text.
    SHA256(reinterpret_cast<const unsigned char*>(verifier.data()), verifier.size(), digest.data());
    return EncodeBase64Url(digest);
}

} // namespace OAuth
