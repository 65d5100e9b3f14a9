/*
 * Turns the provider's answers into tokens, and tokens into protected text for storage and back.
 * `UpdatedBy` lays an answer over an existing token, so a renewal keeps what the answer leaves
 * out, while a first sign-in starts from an empty token. `IsFresh` judges by the time of receipt,
 * which is stored along with the token.
 */
#include "platform/oauth/Token.h"

#include "DllUIWrapper/helper/cipher/ProtectDataHelper.h"
#include "platform/json11/ParseOrNull.h"
#include "platform/oauth/Encoding.h"
#include "platform/oauth/Failure.h"

#include <boost/algorithm/string.hpp>

namespace OAuth {
namespace {

using json11::Json;
using Varnu::CProtectDataHelper;

constexpr int kFreshFor = 300, kUsualLifetime = 3600, kTimeToUseIt = 60; // seconds

// Its signature needs no check, as it came straight from the provider.
Json ClaimsOf(const std::string& idToken) {
    // An ID token is header, claims and signature, joined by dots. With other than three parts the
    // claims are null, and their fields read as empty.
    std::vector<std::string> parts;
    boost::split(parts, idToken, boost::is_any_of("."));
    return parts.size() == 3 ? json11::ParseOrNull(DecodeBase64Url(parts[1])) : Json();
}

// A renewal often brings no new refresh token; overwriting the old one with nothing would send the
// person to the browser next time.
void TakeIfGiven(std::string& field, const Json& value) {
    if (!value.string_value().empty())
        field = value.string_value();
}

} // namespace

Token Token::Parse(const std::string& stored) {
    // A text that isn't JSON gives a token with empty fields, which is never fresh and can't be
    // renewed.
    const Json fields = json11::ParseOrNull(CProtectDataHelper::Unprotect(stored));
    return {fields["name"].string_value(),
            fields["uid"].string_value(),
            fields["access"].string_value(),
            fields["refresh"].string_value(),
            static_cast<std::time_t>(fields["received"].number_value()),
            fields["lifetime"].int_value()};
}

std::string Token::Serialize() const {
    return CProtectDataHelper::Protect(Json(Json::object{{"name", name},
                                                         {"uid", uid},
                                                         {"access", access},
                                                         {"refresh", refresh},
                                                         {"received", static_cast<double>(received)},
                                                         {"lifetime", lifetime}})
                                           .dump());
}

Token Token::UpdatedBy(const Json& answer) const {
    Token token = *this;
    token.access = answer["access_token"].string_value();
    token.received = std::time(nullptr);
    // The lifetime is optional in the protocol, hence the usual one when it is absent.
    token.lifetime = answer["expires_in"].is_number() ? answer["expires_in"].int_value() : kUsualLifetime;
    TakeIfGiven(token.refresh, answer["refresh_token"]);
    const Json claims = ClaimsOf(answer["id_token"].string_value());
    TakeIfGiven(token.name, claims["email"]);
    TakeIfGiven(token.uid, claims["sub"]);
    // One address keeps one spelling. The classic locale makes the result independent of the
    // user's language, such as Turkish with its dotted i.
    boost::to_lower(token.name, std::locale::classic());
    // The name is needed too, as the token is saved under it. The throw leaves the token being
    // updated untouched.
    if (token.access.empty() || token.name.empty())
        throw Failure("oauth_refused");
    return token;
}

bool Token::IsFresh() const {
    // Negative when the clock was set back, and then the token counts as stale. With a lifetime of
    // 3600 it is fresh up to an age of 299 seconds, with 200 up to 139, as 139 + 60 < 200.
    const std::time_t age = std::time(nullptr) - received;
    return !access.empty() && age >= 0 && age < kFreshFor && age + kTimeToUseIt < lifetime;
}

} // namespace OAuth
