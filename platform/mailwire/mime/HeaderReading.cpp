#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "platform/mailwire/mime/AddressReading.h"
#include "platform/mailwire/mime/Decoding.h"
#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/HeaderText.h"
#include "platform/mailwire/mime/MailReading.h"
#include "platform/mailwire/mime/PartHeader.h"

#include <algorithm>
#include <climits>
#include <map>
#include <set>

namespace Mailwire {

namespace {

using json11::Json;

constexpr std::size_t kLongestSubject = 16 << 10;
constexpr std::size_t kLongestDate = 200;
constexpr std::size_t kMostSenders = 5;       // to be named together
constexpr std::size_t kMostReferences = 1000; // each takes a row in the program's store

Json ReadSubject(std::string_view value, bool isAmongChinese) {
    return Varnu::WithoutPiles(DecodeWords(value.substr(0, kLongestSubject), isAmongChinese));
}

// A time that the record's number can't hold becomes the nearest one outside those that the program believes.
Json ReadDate(std::string_view value, bool) {
    PrepareGmime();
    GDateTime* date = g_mime_utils_header_decode_date(std::string(value.substr(0, kLongestDate)).c_str());
    if (!date)
        return nullptr;
    const gint64 seconds = g_date_time_to_unix(date);
    g_date_time_unref(date);
    return static_cast<int>(std::clamp<gint64>(seconds, -1, INT_MAX));
}

// Of several senders, whom a server has checked is not known: together they are none of those whom the person
// knows.
Json JoinSenders(const Json::array& addresses) {
    const Json* sender = addresses.empty() ? nullptr : &addresses.front();
    std::string all;
    std::set<std::string> seen;
    for (const Json& address : addresses) {
        const std::string& email = address["email"].string_value();
        if (email.find('@') == std::string::npos || !seen.insert(Varnu::AsciiText::Lower(email)).second)
            continue;
        if (all.empty())
            sender = &address;
        all += (all.empty() ? "" : ", ") + email;
        if (seen.size() == kMostSenders)
            break;
    }
    if (seen.size() > 1)
        return Json::object{{"email", all}, {"name", all}}; // or the last one would be shown without its host
    return sender ? *sender : Json();
}

Json ReadReferences(std::string_view value, bool) {
    Json::array references;
    for (std::size_t open = value.find('<'); open != value.npos; open = value.find('<', open)) {
        const std::size_t close = value.find('>', open);
        if (close == value.npos)
            break;
        references.push_back(ReadId(value.substr(open, close + 1 - open)));
        open = close;
    }
    if (references.size() > kMostReferences) // the nearest stand last
        references.erase(references.begin(), references.end() - kMostReferences);
    return references;
}

// Null where it isn't one mail: old programs name its sender or its date there.
Json ReadAnswered(std::string_view value, bool) {
    const std::string text = Trim(value);
    const bool isId = text.size() > 2 && text.front() == '<' && text.find('>') == text.size() - 1;
    return isId ? Json(Json::array{ReadId(text)}) : Json();
}

struct Field {
    const char* key;
    Json (*read)(std::string_view value, bool isAmongChinese); // null for a list of addresses
};

// Never destroyed: a mail thread may still read one while the program ends.
const std::map<std::string, Field>& Fields() {
    static const auto& fields = *new std::map<std::string, Field>{
        {"message-id", {"message-id", [](std::string_view value, bool) { return Json(ReadId(value)); }}},
        {"date", {"date", ReadDate}},
        {"from", {"from", nullptr}},
        {"to", {"to", nullptr}},
        {"cc", {"cc", nullptr}},
        {"bcc", {"bcc", nullptr}},
        {"reply-to", {"replyto", nullptr}},
        {"subject", {"subject", ReadSubject}},
        {"references", {"references", ReadReferences}},
        {"in-reply-to", {"in-reply-to", ReadAnswered}},
        {"x-zorvan-guid",
         {"x-zorvan-guid",
          [](std::string_view value, bool) { return Json(ToValidUtf8(std::string(value))); }}},
    };
    return fields;
}

// An old program writes all fields alike, and a name such as "张婷" alone could be Western.
bool HasOldChinese(std::string_view lines) {
    bool found = false;
    if (Varnu::IsAscii(lines))
        return found;
    ForEachField(lines, [&](const std::string& name, const std::string& value, bool) {
        found = found || (Fields().contains(name) && IsOldChinese(value));
    });
    return found;
}

void LearnFromParts(std::string& known, const Json& part) {
    const Json& type = part["header"]["content-type"];
    LearnCharset(known, type["mime"].string_value(), type["charset"].string_value());
    for (const Json& child : part["children"].array_items())
        LearnFromParts(known, child);
}

// A name alone is a user of the sender's host. The person's own server would take it for one of its users.
void AddHost(Json::array& list, const std::string& sender) {
    const std::size_t host = sender.rfind('@');
    for (Json& entry : list) {
        const std::string email = entry["email"].string_value();
        if (host == sender.npos || email.find('@') != email.npos)
            continue;
        Json::object record = entry.object_items();
        record["email"] = email + sender.substr(host);
        entry = std::move(record);
    }
}

} // namespace

Json ReadHeader(std::string_view lines, const Json& body) {
    std::string charset, read;
    if (!Varnu::IsAscii(lines)) {
        LearnFromParts(charset, body);
        lines = read = ReadLinesAsText(lines, charset);
    }
    Json::object header;
    std::map<std::string, Json::array> lists; // some programs write a line for each recipient
    const bool isChinese = HasOldChinese(lines);
    bool knowsSenders = true;
    ForEachField(lines, [&](const std::string& name, std::string value, bool isCut) {
        const auto field = Fields().find(name);
        if (field == Fields().end() || header.contains(field->second.key))
            return;
        if (isCut && !field->second.read) // half an address is somebody else's
            value.erase(value.rfind(',') + 1);
        if (!field->second.read) {
            Json::array& list = lists[field->second.key];
            if (list.size() < kMostAddresses)
                std::ranges::move(ReadAddresses(value, name == "from", isChinese), std::back_inserter(list));
            knowsSenders &= name != "from" || (!isCut && list.size() < kMostAddresses);
        } else if (Json read = field->second.read(value, isChinese); !read.is_null()) {
            header.emplace(field->second.key, std::move(read));
        }
    });
    // All lines count, and none unless all are read: whom a server has checked may stand in any.
    const auto senders = lists.extract("from");
    if (Json sender = senders && knowsSenders ? JoinSenders(senders.mapped()) : Json(); !sender.is_null())
        header.emplace("from", std::move(sender));
    const auto from = header.find("from");
    const std::string sender = from != header.end() ? from->second["email"].string_value() : "";
    for (auto& [key, list] : lists) {
        AddHost(list, sender);
        header.emplace(key, std::move(list));
    }
    // Some programs name only the mail that is answered, and none before it.
    if (auto answered = header.extract("in-reply-to"); answered && header["references"].array_items().empty())
        header["references"] = std::move(answered.mapped());
    if (sender.find(", ") != sender.npos && !header.contains("replyto")) // each of several gets the answer
        header.emplace("replyto", ReadAddresses(sender));
    return header;
}

} // namespace Mailwire
