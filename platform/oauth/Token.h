#pragma once

#include "platform/json11/Json.h"

#include <ctime>

namespace OAuth {

// What is kept of a sign-in.
struct Token {
    // Empty for bytes that Serialize did not make.
    static Token Parse(const std::string& stored);
    std::string Serialize() const;

    // With the provider's answer to a token request; what that leaves out stays. Throws Failure when then
    // nobody could sign in with it.
    Token UpdatedBy(const json11::Json& answer) const;
    // Only for a few minutes: nobody tells us when a mail server has refused it.
    bool IsFresh() const;

    std::string name; // the person's address
    std::string uid;
    std::string access;
    std::string refresh;
    std::time_t received = 0;
    int lifetime = 0; // seconds
};

} // namespace OAuth
