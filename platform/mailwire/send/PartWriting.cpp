/*
 * Writes the MIME structure of a mail by appending to one string. WriteParts takes one companion
 * off the list in each call, opens a multipart if it has parts, and calls itself for what belongs
 * inside; with the list used up it writes the body. Whatever is written ends with a line break, so
 * that a delimiter can follow directly.
 */
#include "platform/mailwire/send/PartWriting.h"

#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/send/HeaderWriting.h"

#include <algorithm>

namespace Mailwire {

namespace {

constexpr std::size_t kLongestLine = 998;
// 57 bytes are 19 groups of three and give 76 characters, so only the last line can need padding.
constexpr std::size_t kBytesInLine = 57;
constexpr std::size_t kEncodedLine = 78; // with its end
constexpr std::size_t kRoomForDelimiters = 1000;

void WriteEncoded(std::string& message, std::string_view bytes) {
    const std::size_t start = message.size();
    // An upper bound, cut to size at the end: 100 bytes get two lines or 156 characters, of which
    // 140 are used.
    const std::size_t longestEnd = start + (bytes.size() / kBytesInLine + 1) * kEncodedLine;
    message.reserve(longestEnd + kRoomForDelimiters);
    message.resize(longestEnd);
    // Taken only now, since reserve and resize may move the text.
    char* end = message.data() + start;
    for (; !bytes.empty(); bytes.remove_prefix(std::min(kBytesInLine, bytes.size()))) {
        int state = 0;
        int rest = 0;
        end += g_base64_encode_step(reinterpret_cast<const guchar*>(bytes.data()),
                                    std::min(kBytesInLine, bytes.size()), false, end, &state, &rest);
        end += g_base64_encode_close(false, end, &state, &rest);
        *end++ = '\r';
        *end++ = '\n';
    }
    message.resize(static_cast<std::size_t>(end - message.data()));
}

// Whether mail servers hand these bytes on unchanged without an encoding.
bool CanTravelPlainly(std::string_view bytes) {
    while (!bytes.empty()) {
        const std::size_t end = std::min(bytes.find("\r\n"), bytes.size());
        const std::string_view line = bytes.substr(0, end);
        if (line.size() > kLongestLine || std::any_of(line.begin(), line.end(), [](unsigned char c) {
                return c == '\r' || c == '\n' || c == '\0' || c > 127;
            }))
            return false;
        // The last line may lack its break, so the step over it is limited to what is left.
        bytes.remove_prefix(std::min(end + 2, bytes.size()));
    }
    return true;
}

void WritePart(std::string& message, const OutgoingPart& part) {
    std::string type = part.type;
    const std::string lowerType = Lower(type);
    const bool isMail = lowerType.starts_with("message/");
    const bool isEncoded =
        !isMail || !CanTravelPlainly(part.content); // which MIME forbids for a mail in a mail
    // MIME allows no base64 on a multipart, and a mail that needs it can't keep its type either.
    // Both travel as plain files, as does a part whose type has no slash.
    if ((isMail && isEncoded) || lowerType.starts_with("multipart/") || type.find('/') == std::string::npos)
        type = "application/octet-stream";
    if (!part.fileName.empty())
        type += FormatParameter("name", part.fileName);

    message += WriteHeader("Content-Type", type);
    if (!part.disposition.empty())
        message +=
            WriteHeader("Content-Disposition", part.disposition + FormatParameter("filename", part.fileName));
    if (!part.contentId.empty())
        message += WriteHeader("Content-ID", "<" + part.contentId + ">");
    // The additional break is the empty line that ends the part's headers.
    message += WriteHeader("Content-Transfer-Encoding", isEncoded ? "base64" : "7bit") + "\r\n";
    if (isEncoded)
        WriteEncoded(message, part.content);
    else
        message += part.content + "\r\n";
}

} // namespace

void WriteParts(std::string& message, const OutgoingPart& body, std::span<const Companions> companions) {
    if (companions.empty())
        return WritePart(message, body);
    const auto& [type, parts] = companions.front();
    if (parts.empty())
        return WriteParts(message, body, companions.subspan(1));
    const GlibText random(g_uuid_string_random());
    // An underscore never occurs in base64, and the random id keeps nested multiparts apart.
    const std::string boundary = "=_" + Text(random.get());
    message += WriteHeader("Content-Type", type + FormatParameter("boundary", boundary));
    message += "\r\n--" + boundary + "\r\n";
    // The body goes before its companions, because a multipart/related takes its first part as the
    // root.
    WriteParts(message, body, companions.subspan(1));
    for (const OutgoingPart& part : parts) {
        message += "--" + boundary + "\r\n";
        WritePart(message, part);
    }
    message += "--" + boundary + "--\r\n";
}

} // namespace Mailwire
