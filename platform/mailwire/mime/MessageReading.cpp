/*
 * Walks a mail from its header lines down through nested multiparts and builds a tree of JSON
 * records. A part that isn't split goes through a callback, which adds its decoded content to the
 * record or collects its raw bytes. One reader serves one mail, because the number of parts left
 * and the charset learned so far carry over from part to part in reading order.
 */
#include "platform/mailwire/mime/Decoding.h"
#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/HeaderText.h"
#include "platform/mailwire/mime/MailReading.h"
#include "platform/mailwire/mime/PartHeader.h"

#include <algorithm>
#include <map>

namespace Mailwire {

namespace {

using json11::Json;

constexpr std::size_t npos = std::string_view::npos;

// What stands before the parameters.
std::string MainValue(std::string_view field) {
    // Blanks go even from the middle: "text / plain; format=flowed" gives "text/plain".
    std::string value = WithoutComments(field.substr(0, field.find(';')));
    std::erase_if(value, [](char c) { return c == ' ' || c == '\t' || c == '"'; });
    return value;
}

// The line end before a delimiter belongs to the delimiter. A mail that was cut off lacks the last one.
std::vector<std::string_view> Split(std::string_view content, const std::string& boundary) {
    std::vector<std::string_view> parts;
    const std::string delimiter = "--" + boundary;
    std::size_t start = npos;
    // Text before the first delimiter is dropped, since start is still npos when that delimiter is
    // met.
    for (std::size_t next = 0; next < content.size() && parts.size() < kMostParts;) {
        const std::size_t begin = next;
        // Where no line feed is left, npos shrinks to the last index, so next becomes the size and
        // the loop ends.
        next = std::min(content.find('\n', begin), content.size() - 1) + 1;
        if (content[begin] != '-' || !content.substr(begin, next - begin).starts_with(delimiter))
            continue;
        const std::string_view rest =
            content.substr(begin + delimiter.size(), next - begin - delimiter.size());
        const bool isLast = rest.starts_with("--");
        // Only blanks may follow a delimiter. With the boundary "ab", the line "--abc" stays
        // content, while "--ab--" ends the list because the search then starts behind its two last
        // dashes.
        if (rest.find_first_not_of(" \t\r\n", isLast ? 2 : 0) != npos)
            continue;
        if (start != npos) {
            std::string_view part = content.substr(start, begin - start);
            part.remove_suffix(part.ends_with("\r\n") ? 2 : part.ends_with('\n') ? 1 : 0);
            parts.push_back(part);
        }
        if (isLast)
            return parts;
        start = next;
    }
    // Where the delimiter is the very last line, this adds an empty part.
    if (start != npos)
        parts.push_back(content.substr(start));
    return parts;
}

// Reads a mail's parts as servers number and size them. A mail within the mail is one part, not looked into.
class MessageReader {
public:
    using OnPart = std::function<void(Json::object& record, std::string_view bytes, bool isAttachment)>;

    explicit MessageReader(OnPart onPart) : m_onPart(std::move(onPart)) {}

    // The root's id is empty, so that its children become 1, 2 and so on. A mail that is one
    // single part gets the id 1 instead.
    Json Read(std::string_view text, const std::string& id = "", int depth = 0, bool isInDigest = false) {
        --m_partsLeft;
        std::map<std::string, std::string> fields;
        const std::string_view content =
            ForEachField(text, [&](const std::string& name, std::string value, bool) {
                // Of several fields with one name emplace keeps the first, so a name with blanks
                // around it, which comes last, can't replace a regular one.
                if (name.starts_with("content-"))
                    fields.emplace(name, ReadLinesAsText(value, m_charset));
            });
        // This fills in only a missing type. An empty one turns into text/plain in SetType, except
        // that parts of a digest are mails by default.
        const std::string& type = fields.emplace("content-type", isInDigest ? kMailType : "").first->second;
        const Parameters parameters(type);
        PartHeader header;
        header.id = id;
        header.SetType(MainValue(type), parameters);
        LearnCharset(m_charset, header.type, header.charset);
        if (header.type.starts_with("multipart/")) {
            if (const auto parts = Split(content, parameters.GetText("boundary")); !parts.empty())
                return ReadMultipart(header, parameters, parts, depth);
            header.type = "text/plain"; // so that the person can read it at least
        }
        // Has to run before the signed content is taken out: it fills in the encoding needed for
        // that, and changes the empty id to 1.
        Json part = ReadSinglePart(header, fields, content);
        // Only the root is unpacked, so a signed block within a signed block stays closed. The
        // content is read as part 1.1, and a multipart there has 1.1.1 as its first child. The
        // callback has had the block itself by now.
        if (id.empty() && header.isSigned)
            if (const auto signedMail = TakeSignedContent(DecodeTransfer(content, header.encoding)))
                return Read(*signedMail, ChildId(header.id, 1), depth + 1);
        return part;
    }

private:
    Json ReadMultipart(PartHeader& header, const Parameters& parameters,
                       const std::vector<std::string_view>& parts, int depth) {
        Json::array children;
        // Each Read lowers m_partsLeft, also for parts further down, so a large child can use up
        // what its later siblings would need.
        for (std::size_t i = 0; i < parts.size() && depth < kDeepestPart && m_partsLeft > 0; ++i)
            children.push_back(Read(parts[i], ChildId(header.id, static_cast<int>(i + 1)), depth + 1,
                                    header.type == "multipart/digest"));
        // The ids are given by now, so a part that moves to the front keeps its number on the
        // server.
        if (header.type == "multipart/related")
            PutStartFirst(children, parameters);
        // Empty values don't get into the record, so a multipart shows neither.
        header.charset = header.name = "";
        return Json::object{{"header", header.ToRecord()}, {"children", std::move(children)}};
    }

    Json ReadSinglePart(PartHeader& header, std::map<std::string, std::string>& fields,
                        std::string_view content) {
        if (header.id.empty())
            header.id = "1";
        if (header.charset.empty() && header.type.starts_with("text/"))
            header.charset = "us-ascii"; // as servers say
        header.length = static_cast<uint32_t>(content.size());
        header.contentId = ReadId(fields["content-id"]);
        header.encoding = Lower(MainValue(fields["content-transfer-encoding"]));
        if (header.encoding.empty())
            header.encoding = "7bit";
        if (const auto disposition = fields.find("content-disposition"); disposition != fields.end())
            header.SetDisposition(MainValue(disposition->second), Parameters(disposition->second));
        if (header.type == kMailType) {
            std::string subject;
            // The first subject that isn't empty counts.
            ForEachField(content, [&](const std::string& name, std::string value, bool) {
                if (name == "subject" && subject.empty())
                    subject = std::move(value);
            });
            header.SetSubject(subject);
        }
        Json::object record{{"header", header.ToRecord()}};
        // A name is enough to make an attachment, even without a disposition, as isInline is false
        // by default. Decode then leaves a text's charset alone.
        const bool isFile = !header.fileName.empty() || !header.name.empty();
        // The callback may add to the record, so it must come before the return.
        m_onPart(record, content, isFile && !header.isInline);
        return record;
    }

    const OnPart m_onPart;
    std::string m_charset; // of the mail's text
    // Shared by all levels of the mail, and multiparts count as well.
    int m_partsLeft = kMostParts;
};

} // namespace

Json ReadMessage(std::string_view message, bool withContent) {
    MessageReader reader([&](Json::object& record, std::string_view bytes, bool isAttachment) {
        if (withContent)
            record["content"] = RawPart{record["header"], std::string(bytes)}.Decode(isAttachment);
    });
    Json body = reader.Read(message);
    // Braces evaluate from left to right, so ReadHeader is done with body before it is moved away.
    return Json::object{{"header", ReadHeader(message, body)}, {"body", std::move(body)}};
}

std::vector<RawPart> ReadParts(std::string_view message) {
    std::vector<RawPart> parts;
    // Here the tree of records is thrown away, and just what the callback gathers is kept.
    MessageReader([&](Json::object& record, std::string_view bytes, bool) {
        parts.push_back({record["header"], std::string(bytes)});
    }).Read(message);
    return parts;
}

} // namespace Mailwire
