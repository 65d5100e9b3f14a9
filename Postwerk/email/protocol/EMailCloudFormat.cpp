/*
 * Turns a cloud file's record into a JSON object and back. Both directions pair the tuple's fields
 * with json_header by position.
 */
#include "Postwerk/email/protocol/EMailCloudFormat.h"

#include "platform/json11/Json.h"

#include <array>

namespace Varnu::PluginNS {

namespace {

using json11::Json;

// The order must be that of record_t; a swap would exchange values unnoticed.
constexpr std::array json_header{"fileid", "filename", "filesize", "url", "expiry"};

// Only strings are read: a number, like a missing key, gives an empty field.
IEMailCloudFormat::record_t Read(const Json& object) {
    return std::apply([&](auto... key) { return std::tuple(object[key].string_value()...); }, json_header);
}

} // namespace

void IEMailCloudFormat::Save(const record_t& record, std::string& out) {
    Json::object object;
    auto key = json_header.begin();
    std::apply([&](const auto&... value) { (object.emplace(*key++, value), ...); }, record);
    out = Json(object).dump();
}

bool IEMailCloudFormat::Load(record_t& record, const std::string& text) {
    std::string error;
    const Json object = Json::parse(text, error);
    if (error.empty())
        record = Read(object);
    return error.empty();
}

bool IEMailCloudFormat::LoadList(std::vector<record_t>& appendTo, const std::string& text) {
    std::string error;
    const Json list = Json::parse(text, error);
    // After a parse error the list is null and has no items, so nothing is appended.
    for (const Json& object : list.array_items())
        appendTo.push_back(Read(object));
    return error.empty();
}

} // namespace Varnu::PluginNS
