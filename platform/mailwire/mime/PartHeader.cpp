/*
 * Collects what is known of one part and writes it as a JSON record, in the same form whether a
 * server's structure or the mail itself was read. SetType and SetDisposition have to come before
 * SetSubject, which makes up a name only if they found none. The functions at the end work on the
 * tree of parts: they number, reorder and search it.
 */
#include "platform/mailwire/mime/PartHeader.h"

#include "platform/mailwire/mime/Decoding.h"
#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/HeaderText.h"
#include "platform/mailwire/mime/MailReading.h"

#include <algorithm>

namespace Mailwire {

using json11::Json;

constexpr std::size_t kLongestSubject = 1000;

void PartHeader::SetType(const std::string& written, const Parameters& parameters) {
    const std::size_t slash = written.find('/');
    // Exactly one slash with something on both sides: "text", "/plain", "text/" and "a/b/c" all
    // become text/plain.
    const bool makesSense = slash != written.npos && slash > 0 && slash + 1 < written.size() &&
                            written.find('/', slash + 1) == written.npos;
    type = makesSense ? Lower(written) : "text/plain";
    charset = Trim(WithoutComments(parameters.GetText("charset")));
    if (type == "text/plain") {
        format = Lower(parameters.GetText("format"));
        delsp = Lower(parameters.GetText("delsp"));
    }
    if (type == "text/calendar")
        method = parameters.GetText("method");
    name = parameters.GetText("name");
    const std::string kind = Lower(parameters.GetText("smime-type"));
    // A block that doesn't say its kind is taken as signed too; TakeSignedContent gives nothing if
    // it turns out to be another.
    isSigned = (type == "application/pkcs7-mime" || type == "application/x-pkcs7-mime") &&
               (kind.empty() || kind == "signed-data");
}

void PartHeader::SetDisposition(const std::string& written, const Parameters& parameters) {
    hasDisposition = true;
    // Whatever isn't "inline" counts as not inline, also an unknown word.
    isInline = Lower(written) == "inline";
    fileName = parameters.GetText("filename");
}

void PartHeader::SetSubject(std::string_view written) {
    std::string& known = fileName.empty() ? name : fileName;
    // Cutting before decoding limits the work on a huge subject.
    if (known.empty())
        known = Trim(DecodeWords(written.substr(0, kLongestSubject)));
    // "Plan" becomes "Plan.eml", "Plan.EML" stays, and without a subject there is no name.
    if (!known.empty() && !Lower(known).ends_with(".eml"))
        known += ".eml";
}

Json PartHeader::ToRecord() const {
    const auto add = [](Json::object& object, const char* key, const std::string& value) {
        // Empty values are left out, so a missing key means unknown.
        if (!value.empty())
            object.emplace(key, ToValidUtf8(value));
    };
    Json::object contentType;
    add(contentType, "mime", type);
    add(contentType, "charset", charset);
    add(contentType, "format", format);
    add(contentType, "delsp", delsp);
    add(contentType, "method", method);
    add(contentType, "name", name);
    Json::object header;
    header.emplace("content-type", std::move(contentType));
    add(header, "partid", id);
    add(header, "content-id", contentId);
    // A length of 0 is written as well; ReadStructure looks for it to notice a part that the
    // server made up.
    if (length)
        header.emplace("length", static_cast<int>(*length));
    if (hasDisposition) {
        Json::object disposition;
        add(disposition, "filename", fileName);
        header.emplace("content-disposition", std::move(disposition));
        header.emplace("content-disposition.inline", isInline ? 1 : 0);
    }
    if (!encoding.empty()) {
        Json::object transfer;
        add(transfer, "encoding", encoding);
        header.emplace("content-transfer-encoding", std::move(transfer));
    }
    return header;
}

void LearnCharset(std::string& known, const std::string& type, const std::string& charset) {
    // After "us-ascii" and then "koi8-r" the mail's charset is koi8-r, and later parts don't
    // change it.
    if (known.empty() && type.starts_with("text/") && Lower(charset) != "us-ascii")
        known = charset;
}

std::string ChildId(const std::string& parentId, int number) {
    // The second child of the root is "2", and the third child of that is "2.3".
    return parentId.empty() ? std::to_string(number) : parentId + "." + std::to_string(number);
}

void PutStartFirst(Json::array& parts, const Parameters& parameters) {
    const std::string id = ReadId(parameters.GetText("start"));
    const auto start = std::ranges::find_if(parts, [&](const Json& part) {
        // Without a start parameter nothing matches and the order stays.
        return !id.empty() && part["header"]["content-id"].string_value() == id;
    });
    // The others keep their order: A, B, C with C as start become C, A, B.
    if (start != parts.end())
        std::rotate(parts.begin(), start, start + 1);
}

Json FindPartHeader(const Json& part, const std::string& partId) {
    // A root multipart has no partid, which reads as an empty string, so an empty partId finds it.
    if (part["header"]["partid"].string_value() == partId)
        return part["header"];
    for (const Json& child : part["children"].array_items()) {
        if (Json found = FindPartHeader(child, partId); !found.is_null())
            return found;
    }
    return nullptr;
}

} // namespace Mailwire
