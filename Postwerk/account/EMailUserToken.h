#pragma once

#include <string>

namespace Varnu {

// Keeps the inviting person's number from being read in an invitation's link. A token is raw bytes, which the
// caller encodes. Any thread.
class CEMailUserToken {
public:
    static std::string Encrypt(const std::string& plain); // empty for an empty text
    // False, with `plain` as it was, for bytes that are no token.
    static bool Decrypt(const std::string& token, std::string& plain);
};

} // namespace Varnu
