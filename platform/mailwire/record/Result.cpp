#include "platform/mailwire/record/Result.h"

#include "DllUIWrapper/helper/AsciiText.h"

#include <algorithm>
#include <iterator>

namespace Mailwire {

namespace {

constexpr const char* kCodesOfNotNow[] = {"unavailable", "inuse", "limit", "throttled", "serverbug"};
constexpr const char* kCodesOfNever[] = {"authenticationfailed", "authorizationfailed", "expired"};
// For the many servers that say it in words only.
constexpr const char* kWordsOfNotNow[] = {
    "try again later", "try later",      "too many",          "temporar",  "bandwidth limit",    "rate limit",
    "server busy",     "server is busy", "frequency limited", "throttled", "server unavailable",
};

} // namespace

bool Result::IsTemporaryRefusal() const {
    if (code != 0 || response == 0)
        return false;
    const std::string word = Varnu::AsciiText::Lower(detail["info"]["textcode"].string_value());
    if (std::ranges::find(kCodesOfNotNow, word) != std::end(kCodesOfNotNow))
        return true;
    const std::string status = Varnu::AsciiText::Lower(detail["info"]["status"].string_value());
    return std::ranges::find(kCodesOfNever, word) == std::end(kCodesOfNever) &&
           std::ranges::any_of(kWordsOfNotNow,
                               [&](const char* words) { return status.find(words) != status.npos; });
}

Result Succeeded(const json11::Json& data) {
    if (data.is_null())
        return {};
    return {0, 0, json11::Json::object{{"info", json11::Json::object{{"data", data}}}}};
}

Result Failed(Fault fault, const std::string& message) {
    return {static_cast<int>(fault), 0, json11::Json::object{{"msg", message}}};
}

Result Refused(Refusal refusal, const std::string& status, const std::string& textCode) {
    json11::Json::object info{{"status", status}};
    if (!textCode.empty())
        info["textcode"] = textCode;
    return {0, static_cast<int>(refusal), json11::Json::object{{"info", info}}};
}

Result RefusedBySmtp(int reply, std::vector<std::string> lines) {
    for (std::size_t i = 0; i + 1 < lines.size(); ++i)
        lines[i] += ' '; // whoever shows them joins them with nothing between
    return {0, reply, json11::Json::object{{"info", json11::Json::object{{"lines", lines}}}}};
}

} // namespace Mailwire
