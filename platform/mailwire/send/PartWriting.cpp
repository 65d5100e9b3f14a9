#include "platform/mailwire/send/PartWriting.h"

#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/send/HeaderWriting.h"

#include <algorithm>

namespace Mailwire {

namespace {

constexpr std::size_t kLongestLine = 998;
constexpr std::size_t kBytesInLine = 57; // 76 characters of base64

std::string EncodeLines(std::string_view bytes) {
    std::string lines;
    lines.reserve(bytes.size() / kBytesInLine * 78 + 78);
    for (; !bytes.empty(); bytes.remove_prefix(std::min(kBytesInLine, bytes.size()))) {
        const GlibText line(g_base64_encode(reinterpret_cast<const guchar*>(bytes.data()),
                                            std::min(kBytesInLine, bytes.size())));
        lines += lines.empty() ? "" : "\r\n";
        lines += line.get();
    }
    return lines;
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
        bytes.remove_prefix(std::min(end + 2, bytes.size()));
    }
    return true;
}

} // namespace

std::string WritePart(const PartHeading& heading, std::string_view content) {
    std::string type = heading.type;
    const std::string lowerType = Lower(type);
    const bool isMail = lowerType.starts_with("message/") && CanTravelPlainly(content);
    if ((lowerType.starts_with("message/") && !isMail) || lowerType.starts_with("multipart/") ||
        type.find('/') == std::string::npos)
        type = "application/octet-stream";
    if (!heading.fileName.empty())
        type += FormatParameter("name", heading.fileName);

    std::string part = WriteHeader("Content-Type", type);
    if (!heading.disposition.empty())
        part += WriteHeader("Content-Disposition",
                            heading.disposition + FormatParameter("filename", heading.fileName));
    if (!heading.contentId.empty())
        part += WriteHeader("Content-ID", "<" + heading.contentId + ">");
    part += WriteHeader("Content-Transfer-Encoding", isMail ? "7bit" : "base64") + "\r\n";
    return part +
           (isMail ? std::string(content) : EncodeLines(content)); // MIME lets no mail in a mail be encoded
}

std::string JoinParts(const std::string& type, const std::string& first,
                      const std::vector<std::string>& others) {
    if (others.empty())
        return first;
    const GlibText random(g_uuid_string_random());
    const std::string boundary = "=_" + Text(random.get());
    std::string joined = WriteHeader("Content-Type", type + FormatParameter("boundary", boundary));
    const std::string delimiter = "\r\n--" + boundary;
    joined += delimiter + "\r\n" + first;
    for (const std::string& other : others)
        joined += delimiter + "\r\n" + other;
    return joined + delimiter + "--";
}

} // namespace Mailwire
