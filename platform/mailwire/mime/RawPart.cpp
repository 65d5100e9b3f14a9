/*
 * Turns a part's transferred bytes into its content. The transfer encoding comes off first, then
 * the charset is converted, then flowed lines are joined, each step needing the result of the one
 * before. Parts that aren't text, and attachments other than calendars, stop after the first step
 * and keep their bytes.
 */
#include "platform/mailwire/mime/Decoding.h"
#include "platform/mailwire/mime/FlowedText.h"
#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/MailReading.h"

#include <algorithm>

namespace Mailwire {

namespace {

// What a page says of itself near its beginning.
std::string FindCharsetOfPage(const std::string& page) {
    const std::string start = Lower(page.substr(0, 2048));
    // Without "<meta" the inner find gives npos, and the outer one then finds nothing either.
    const std::size_t key = start.find("charset=", start.find("<meta"));
    const std::size_t begin = key == start.npos ? key : start.find_first_not_of("\"' ", key + 8);
    if (begin == start.npos)
        return {};
    // From <meta charset="utf-8"> this takes utf-8.
    const std::string charset = start.substr(begin, start.find_first_of("\"' ;/>", begin) - begin);
    return charset.starts_with("utf-16") || charset == "unicode" ? "" : charset; // it could be read as ASCII
}

// Many programs break a calendar's lines after so many bytes, be it within a letter.
std::string JoinLetters(std::string_view lines) {
    std::string joined;
    while (!lines.empty()) {
        const std::string_view line = lines.substr(0, std::min(lines.find('\n'), lines.size() - 1) + 1);
        lines.remove_prefix(line.size());
        const std::size_t end = line.find_last_not_of("\r\n") + 1;
        // C3, a line end, a blank and A9 become C3 A9; the line end and one blank go.
        const bool isBroken =
            end > 0 && (line[end - 1] & 0x80) && (lines.starts_with(' ') || lines.starts_with('\t'));
        joined += line.substr(0, isBroken ? end : line.size());
        lines.remove_prefix(isBroken);
    }
    return joined;
}

} // namespace

std::string RawPart::Decode(bool isAttachment, const std::string& charset) const {
    std::string content =
        DecodeTransfer(bytes, header["content-transfer-encoding"]["encoding"].string_value());
    const std::string& type = header["content-type"]["mime"].string_value();
    const bool isText = type.starts_with("text/") || !charset.empty();
    if (!isText || (isAttachment && type != "text/calendar"))
        return content;
    std::string name = Lower(charset.empty() ? header["content-type"]["charset"].string_value() : charset);
    // The page's own word counts only if the header names nothing better and the bytes aren't
    // UTF-8 already.
    if (type == "text/html" && (name.empty() || name == "us-ascii") &&
        !g_utf8_validate_len(content.data(), content.size(), nullptr))
        name = FindCharsetOfPage(content);
    // Must come before the conversion, which would see two broken halves of a letter.
    if (type == "text/calendar")
        content = JoinLetters(content);
    content = ToUtf8(std::move(content), name);
    if (header["content-type"]["format"].string_value() == "flowed")
        return JoinFlowedLines(content, header["content-type"]["delsp"].string_value() == "yes");
    return content;
}

} // namespace Mailwire
