#pragma once

#include <map>
#include <string>

// The text forms of the protocol.
namespace OAuth {

using Fields = std::map<std::string, std::string>;

// "name=value&name=value", as in a query or a posted form. Fields without a value are left out.
std::string EncodeFields(const Fields& fields);
Fields DecodeFields(const std::string& text);

std::string DecodeBase64Url(std::string text); // empty when it isn't
// 43 characters that nobody can guess.
std::string MakeSecret();
// What the provider is shown of a secret before the secret itself (RFC 7636, "S256").
std::string ChallengeOf(const std::string& verifier);

} // namespace OAuth
