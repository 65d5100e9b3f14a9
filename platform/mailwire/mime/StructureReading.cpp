#include "platform/mailwire/imap/Value.h"
#include "platform/mailwire/mime/Decoding.h"
#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/HeaderText.h"
#include "platform/mailwire/mime/MailReading.h"
#include "platform/mailwire/mime/PartHeader.h"

namespace Mailwire {

namespace {

using json11::Json;

// What a server tells of a single part, in its order.
enum Item { kType, kSubtype, kParameters, kId, kDescription, kEncoding, kSize, kMore };
constexpr uint32_t kLargestRead = 10 << 20;   // of a part for which the whole mail is read
constexpr uint32_t kLargestSigned = 50 << 20; // the same: 25 MB of files, which base64 makes larger twice
constexpr std::size_t kSubject = 1;           // of a mail within the mail, in what follows its size

Parameters ReadParameters(const Value& list, const std::string& charset = {}) {
    Parameters parameters;
    const std::vector<Value> items = list.GetItems();
    for (std::size_t i = 0; i + 1 < items.size(); i += 2)
        parameters.Add(items[i].GetText(), ReadLinesAsText(items[i + 1].GetText(), charset));
    return parameters;
}

// Before it stand a checksum and, for a text, its number of lines; for a mail also envelope and structure.
std::vector<Value> FindDisposition(const std::vector<Value>& items) {
    std::size_t place = kMore + 1;
    if (items.size() > kMore)
        place += items[kMore].IsList() ? 3 : items[kMore].GetNumber() ? 1 : 0;
    return place < items.size() ? items[place].GetItems() : std::vector<Value>();
}

// Where quotation marks are missing, servers end a name at its first blank: "Invoice 5.pdf" became "Invoice".
bool MayLackEnd(const PartHeader& header) {
    const std::string& name = header.fileName.empty() ? header.name : header.fileName;
    return !name.empty() && name.find('.') >= name.size() - 1 && name.find(' ') == name.npos &&
           header.type != kMailType && header.contentId.empty();
}

Json ReadSinglePart(const std::vector<Value>& items, const std::string& id, std::string& charset) {
    PartHeader header;
    header.length = items.size() > kSize ? items[kSize].GetNumber() : std::nullopt;
    header.id = id.empty() ? "1" : id;
    if (!header.length)
        return nullptr;
    header.SetType(items[kType].GetText() + "/" + items[kSubtype].GetText(),
                   ReadParameters(items[kParameters], charset));
    LearnCharset(charset, header.type, header.charset);
    if (header.type.starts_with("multipart/")) // the server did not find its parts
        return nullptr;
    if (id.empty() && header.isSigned && *header.length <= kLargestSigned) // nor does it look for them here
        return nullptr;
    header.encoding = Lower(items[kEncoding].GetText());
    if (header.encoding.empty())
        header.encoding = "7bit";
    header.contentId = ReadId(items[kId].GetText());
    if (const std::vector<Value> disposition = FindDisposition(items); !disposition.empty())
        header.SetDisposition(disposition[0].GetText(),
                              ReadParameters(disposition.size() > 1 ? disposition[1] : Value(), charset));
    if (MayLackEnd(header) && *header.length <= kLargestRead)
        return nullptr;
    if (header.type == kMailType && items.size() > kMore)
        if (const std::vector<Value> envelope = items[kMore].GetItems(); envelope.size() > kSubject)
            header.SetSubject(envelope[kSubject].GetText());
    Json::object record;
    record.emplace("header", header.ToRecord());
    return record;
}

// The parts of a forwarded mail are not this mail's.
Json ReadPart(const Value& part, const std::string& id, int depth, int& partsLeft, std::string& charset) {
    --partsLeft;
    const std::vector<Value> items = part.GetItems();
    if (items.empty() || !items.front().IsList())
        return ReadSinglePart(items, id, charset);
    Json::array children;
    std::size_t count = 0;
    for (; count < items.size() && items[count].IsList(); ++count) {
        if (depth == kDeepestPart || partsLeft <= 0)
            continue;
        const std::string childId = ChildId(id, static_cast<int>(count + 1));
        children.push_back(ReadPart(items[count], childId, depth + 1, partsLeft, charset));
        if (children.back().is_null())
            return nullptr;
    }
    PartHeader header;
    header.id = id;
    header.type = "multipart/" + (count < items.size() ? Lower(items[count].GetText()) : "mixed");
    if (header.type == "multipart/related" && count + 1 < items.size())
        PutStartFirst(children, ReadParameters(items[count + 1]));
    Json::object record;
    record.emplace("header", header.ToRecord());
    record.emplace("children", std::move(children));
    return record;
}

} // namespace

Json ReadStructure(std::string_view written) {
    int partsLeft = kMostParts;
    std::string charset; // of the mail's text
    const Json root = ReadPart(Value::Take(written), "", 0, partsLeft, charset);
    // What a server makes up for a multipart in which it finds no part, whatever text stands there.
    const Json::array& parts = root["children"].array_items();
    return parts.size() == 1 && parts.front()["header"]["length"] == 0 ? Json() : root;
}

} // namespace Mailwire
