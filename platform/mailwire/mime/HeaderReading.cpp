#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/MailReading.h"

#include <functional>
#include <map>

namespace Mailwire {

namespace {

using json11::Json;

std::string WithoutBrackets(std::string id) {
    id.erase(0, id.find_first_not_of(" \t<"));
    id.erase(id.find_last_not_of(" \t>") + 1);
    return id;
}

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

void AddAddresses(InternetAddressList* list, Json::array& addresses) {
    for (int i = 0; i < internet_address_list_length(list); ++i) {
        InternetAddress* address = internet_address_list_get_address(list, i);
        if (INTERNET_ADDRESS_IS_GROUP(address)) {
            AddAddresses(internet_address_group_get_members(INTERNET_ADDRESS_GROUP(address)), addresses);
            continue;
        }
        const std::string email = Text(internet_address_mailbox_get_addr(INTERNET_ADDRESS_MAILBOX(address)));
        if (!email.empty())
            addresses.push_back(
                Json::object{{"email", email}, {"name", Text(internet_address_get_name(address))}});
    }
}

Json::array ReadAddresses(const std::string& value) {
    Json::array addresses;
    if (const GlibObject<InternetAddressList> list{
            internet_address_list_parse(ReadingOptions(), value.c_str())})
        AddAddresses(list.get(), addresses);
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
        if (Json value = field->second.read(line.substr(start)); !value.is_null())
            header[field->second.key] = std::move(value);
    }
    return header;
}

} // namespace Mailwire
