#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/MailReading.h"

#include <algorithm>
#include <functional>
#include <map>
#include <optional>

namespace Mailwire {

namespace {

using json11::Json;

Json ReadText(const std::string& value) {
    return GlibText(g_mime_utils_header_decode_text(ReadingOptions(), value.c_str())).get();
}

Json ReadDate(const std::string& value) {
    GDateTime* date = g_mime_utils_header_decode_date(value.c_str());
    if (!date)
        return nullptr;
    const auto seconds = static_cast<int>(g_date_time_to_unix(date));
    g_date_time_unref(date);
    return seconds;
}

void AddAddress(Json::array& addresses, std::string email, std::string name) {
    if (email.empty())
        return;
    Json::object record;
    record.emplace("email", std::move(email));
    record.emplace("name", std::move(name));
    addresses.emplace_back(std::move(record));
}

void AddAddresses(Json::array& addresses, InternetAddressList* list) {
    for (int i = 0; i < internet_address_list_length(list); ++i) {
        InternetAddress* address = internet_address_list_get_address(list, i);
        if (INTERNET_ADDRESS_IS_GROUP(address))
            AddAddresses(addresses, internet_address_group_get_members(INTERNET_ADDRESS_GROUP(address)));
        else
            AddAddress(addresses, Text(internet_address_mailbox_get_addr(INTERNET_ADDRESS_MAILBOX(address))),
                       Text(internet_address_get_name(address)));
    }
}

// `address`, `Name <address>` or `"Name" <address>`.
bool ReadPlainAddress(const std::string& text, Json::array& addresses) {
    const std::size_t open = text.find('<');
    std::string email = text;
    std::string name;
    if (open != std::string::npos && text.ends_with('>')) {
        email = text.substr(open + 1, text.size() - open - 2);
        name = Trim(text.substr(0, open));
    }
    if (name.size() > 1 && name.front() == '"' && name.back() == '"')
        name = name.substr(1, name.size() - 2);
    if (name.find_first_of("\"@<>") != std::string::npos || email.find_first_of("\"<> ") != std::string::npos)
        return false;
    if (name.find("=?") != std::string::npos)
        name = GlibText(g_mime_utils_header_decode_phrase(ReadingOptions(), name.c_str())).get();
    AddAddress(addresses, std::move(email), std::move(name));
    return true;
}

// Nearly all lists are of a plain form, for which the library's reader takes ten times as long. Empty for the
// others.
std::optional<Json::array> ReadPlainAddresses(const std::string& value) {
    Json::array addresses;
    if (!g_str_is_ascii(value.c_str()) || value.find_first_of("\\()[]:;\t") != std::string::npos)
        return std::nullopt;
    bool isQuoted = false;
    for (std::size_t start = 0, end = 0; end <= value.size(); ++end) {
        if (end < value.size() && value[end] == '"')
            isQuoted = !isQuoted;
        if (end < value.size() && (isQuoted || value[end] != ','))
            continue;
        if (!ReadPlainAddress(Trim(value.substr(start, end - start)), addresses))
            return std::nullopt;
        start = end + 1;
    }
    return addresses;
}

Json::array ReadAddresses(const std::string& value) {
    if (auto plain = ReadPlainAddresses(value))
        return *std::move(plain);
    Json::array addresses;
    if (const GlibObject<InternetAddressList> list{
            internet_address_list_parse(ReadingOptions(), value.c_str())})
        AddAddresses(addresses, list.get());
    return addresses;
}

Json ReadFrom(const std::string& value) {
    const Json::array addresses = ReadAddresses(value);
    return addresses.empty() ? Json() : addresses.front();
}

Json ReadReferences(const std::string& value) {
    Json::array references;
    for (std::size_t open = value.find('<'); open != std::string::npos; open = value.find('<', open)) {
        const std::size_t close = value.find('>', open);
        if (close == std::string::npos)
            break;
        references.push_back(value.substr(open + 1, close - open - 1));
        open = close;
    }
    return references;
}

struct Field {
    const char* key;
    std::function<Json(const std::string&)> read;
};

const std::map<std::string, Field>& Fields() {
    static const std::map<std::string, Field> fields = {
        {"message-id", {"message-id", WithoutBrackets}},
        {"date", {"date", ReadDate}},
        {"from", {"from", ReadFrom}},
        {"to", {"to", ReadAddresses}},
        {"cc", {"cc", ReadAddresses}},
        {"bcc", {"bcc", ReadAddresses}},
        {"reply-to", {"replyto", ReadAddresses}},
        {"subject", {"subject", ReadText}},
        {"references", {"references", ReadReferences}},
        {"x-zorvan-guid", {"x-zorvan-guid", [](const std::string& value) { return Json(value); }}},
    };
    return fields;
}

// The next header line with its continuations joined to it; empty at the end of the header.
std::string TakeLine(std::string_view& lines) {
    std::string line;
    do {
        const std::size_t end = std::min(lines.find('\n'), lines.size());
        std::string_view part = lines.substr(0, end);
        lines.remove_prefix(std::min(end + 1, lines.size()));
        if (part.ends_with('\r'))
            part.remove_suffix(1);
        line += part;
    } while (!line.empty() && (lines.starts_with(' ') || lines.starts_with('\t')));
    return line;
}

} // namespace

Json ReadHeader(std::string_view lines) {
    Json::object header;
    for (std::string line = TakeLine(lines); !line.empty(); line = TakeLine(lines)) {
        const std::size_t colon = std::min(line.find(':'), line.size());
        const auto field = Fields().find(Lower(line.substr(0, line.find_last_not_of(" \t", colon - 1) + 1)));
        if (field == Fields().end() || header.contains(field->second.key))
            continue;
        const std::size_t start = std::min(line.find_first_not_of(" \t", colon + 1), line.size());
        if (Json value = field->second.read(WithReadableWords(ToValidUtf8(line.substr(start))));
            !value.is_null())
            header[field->second.key] = std::move(value);
    }
    return header;
}

} // namespace Mailwire
