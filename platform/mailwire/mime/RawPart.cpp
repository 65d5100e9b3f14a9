#include "platform/mailwire/mime/Decoding.h"
#include "platform/mailwire/mime/FlowedText.h"
#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/MailReading.h"

namespace Mailwire {

namespace {

// What a page says of itself near its beginning.
std::string FindCharsetOfPage(const std::string& page) {
    const std::string start = Lower(page.substr(0, 2048));
    const std::size_t key = start.find("charset=", start.find("<meta"));
    const std::size_t begin = key == start.npos ? key : start.find_first_not_of("\"' ", key + 8);
    if (begin == start.npos)
        return {};
    const std::string charset = start.substr(begin, start.find_first_of("\"' ;/>", begin) - begin);
    return charset.starts_with("utf-16") || charset == "unicode" ? "" : charset; // it could be read as ASCII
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
    if (type == "text/html" && (name.empty() || name == "us-ascii") &&
        !g_utf8_validate_len(content.data(), content.size(), nullptr))
        name = FindCharsetOfPage(content);
    content = ToUtf8(std::move(content), name);
    if (header["content-type"]["format"].string_value() == "flowed")
        return JoinFlowedLines(content, header["content-type"]["delsp"].string_value() == "yes");
    return content;
}

} // namespace Mailwire
