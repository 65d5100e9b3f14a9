/*
 * Builds the results that operations end with: failures set code, refusals set response, and
 * success leaves both at 0.
 */
#include "platform/mailwire/record/Result.h"

namespace Mailwire {

Result Succeeded(const json11::Json& data) {
    // Without data, detail stays null too.
    if (data.is_null())
        return {};
    return {0, 0, json11::Json::object{{"info", json11::Json::object{{"data", data}}}}};
}

Result Failed(Fault fault, const std::string& message) {
    return {static_cast<int>(fault), 0, json11::Json::object{{"msg", message}}};
}

Result Refused(Refusal refusal, const std::string& status, const std::string& textCode) {
    json11::Json::object info{{"status", status}};
    // Left out when empty, so its presence means the server gave one.
    if (!textCode.empty())
        info["textcode"] = textCode;
    return {0, static_cast<int>(refusal), json11::Json::object{{"info", info}}};
}

Result RefusedBySmtp(int reply, std::vector<std::string> lines) {
    // Written as i + 1 because size() - 1 would wrap around for no lines. "a", "b" becomes "a ",
    // "b".
    for (std::size_t i = 0; i + 1 < lines.size(); ++i)
        lines[i] += ' '; // whoever shows them joins them with nothing between
    return {0, reply, json11::Json::object{{"info", json11::Json::object{{"lines", lines}}}}};
}

} // namespace Mailwire
