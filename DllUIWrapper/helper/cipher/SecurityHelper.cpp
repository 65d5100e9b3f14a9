/*
 * Computes MD5 digests through OpenSSL; the text forms all pass through the one that takes a
 * pointer and a length.
 */
#include "DllUIWrapper/helper/cipher/SecurityHelper.h"

#include <boost/algorithm/hex.hpp>
#include <openssl/evp.h>

#include <iterator>

namespace Varnu::Helper {

std::vector<unsigned char> CSecurityHelper::Md5(const char* data, int length) {
    // EVP_Digest writes 16 bytes for MD5 and knows nothing of the vector's size, so the room must
    // be there before the call.
    std::vector<unsigned char> digest(16);
    EVP_Digest(data, length, digest.data(), nullptr, EVP_md5(), nullptr);
    return digest;
}

std::string CSecurityHelper::Md5ToString(const char* data, int length) {
    std::string text;
    boost::algorithm::hex_lower(Md5(data, length), std::back_inserter(text));
    return text;
}

std::string CSecurityHelper::Md5ToString(const std::string& data) {
    return Md5ToString(data.data(), int(data.size()));
}

std::string CSecurityHelper::Md5ToString(const std::vector<unsigned char>& data) {
    return Md5ToString(reinterpret_cast<const char*>(data.data()), int(data.size()));
}

} // namespace Varnu::Helper
