#include "CloudFile/sync/BceAuthentication.h"

#include "CloudFile/StoreSettings.h"
#include "CloudFile/sync/StoreAddresses.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/TimeHelper.h"

#include <boost/algorithm/hex.hpp>
#include <boost/algorithm/string.hpp>
#include <openssl/hmac.h>

#include <algorithm>

namespace {

using texts_t = std::vector<std::string>;

texts_t Split(const std::string& text, const std::string& separator) {
    texts_t pieces;
    return boost::split(pieces, text, boost::is_any_of(separator));
}

// By their encoded names.
std::map<std::string, std::string> HeadersToSign(const httpMessage& message) {
    constexpr auto Encode = BceAuthentication::__UriEncode;
    std::map<std::string, std::string> chosen;
    if (message.signDefaultHeaders)
        chosen = {{"host", ""}, {"content-length", ""}, {"content-type", ""}, {"content-md5", ""}};
    for (const auto& [name, value] : message.headers) {
        if (!message.signDefaultHeaders)
            chosen[Encode(Varnu::AsciiText::Lower(name))] = Encode(value);
        else if (chosen.contains(name) || name.find("x-bce-") != std::string::npos)
            chosen[Encode(name)] = Encode(value);
    }
    return chosen;
}

} // namespace

std::string BceAuthentication::getSignature(const httpMessage& message, const std::string& accessKey,
                                            const std::string& secretKey, const std::string& timestamp,
                                            const std::string& validity) {
    const std::string prefix = "bce-auth-v1/" + accessKey + "/" + timestamp + "/" + validity;
    std::string signedHeaders;
    const std::string request = __getCanonicalRequest(message, signedHeaders);
    return prefix + "/" + signedHeaders + "/" +
           __hmac_sha256_hex(__hmac_sha256_hex(secretKey, prefix), request);
}

std::string BceAuthentication::__getCanonicalRequest(const httpMessage& message, std::string& signedHeaders) {
    texts_t query = Split(message.query, "&");
    __EncodeAndSort(query, "=");
    texts_t names, lines;
    for (const auto& [name, value] : HeadersToSign(message)) {
        names.push_back(name);
        lines.push_back(name + ":" + value);
    }
    signedHeaders = message.signDefaultHeaders ? "" : boost::join(names, ";");
    return message.method + "\n" + __UriEncodeExceptSlash(message.uri) + "\n" + boost::join(query, "&") +
           "\n" + boost::join(lines, "\n");
}

void BceAuthentication::__EncodeAndSort(texts_t& pieces, const std::string& separator) {
    for (std::string& piece : pieces)
        if (const texts_t parts = Split(piece, separator); parts.size() > 1)
            piece = __UriEncode(parts[0]) + separator + __UriEncode(parts[1]);
    std::ranges::sort(pieces);
}

std::string BceAuthentication::__UriEncode(const std::string& text) {
    std::string encoded;
    for (const char c : text) {
        const char lower = Varnu::AsciiText::Lower(c);
        if ((lower >= 'a' && lower <= 'z') || (c >= '0' && c <= '9') ||
            std::string_view("-_.~").find(c) != std::string_view::npos)
            encoded += c;
        else
            encoded += "%" + boost::algorithm::hex(std::string(1, c));
    }
    return encoded;
}

std::string BceAuthentication::__UriEncodeExceptSlash(const std::string& path) {
    std::string encoded = __UriEncode(path.starts_with('/') ? path : "/" + path);
    boost::replace_all(encoded, "%2F", "/");
    boost::replace_all(encoded, "%25", "%");
    return encoded;
}

std::string BceAuthentication::__hmac_sha256_hex(const std::string& key, const std::string& data) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int length = 0;
    HMAC(EVP_sha256(), key.data(), int(key.size()), reinterpret_cast<const unsigned char*>(data.data()),
         data.size(), digest, &length);
    return boost::algorithm::hex_lower(std::string(digest, digest + length));
}

std::string GenerateSignature(const httpMessage& message, int validSeconds) {
    return GenerateSignature(message, ___GetUTCTime(), validSeconds);
}

std::string GenerateSignature(const httpMessage& message, const std::string& timestamp, int validSeconds) {
    using CloudFileNS::CStoreHost;
    return BceAuthentication::getSignature(message, CStoreHost::GetAccessKey(), CStoreHost::GetSecretKey(),
                                           timestamp, std::to_string(validSeconds));
}

std::string ___GetUTCTime() {
    return Varnu::StoreAddresses::FormatTime(Varnu::TimeHelper::TickCount());
}
