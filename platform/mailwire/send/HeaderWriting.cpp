#include "platform/mailwire/send/HeaderWriting.h"

#include "platform/mailwire/mime/Gmime.h"

namespace Mailwire {

namespace {

constexpr std::size_t kLineLength = 76;
constexpr std::size_t kLongestWord = 200; // a line has to end before its 998th character
constexpr std::size_t kLongestQuote = 60; // so that no line ends inside it, which not every reader allows
constexpr std::size_t kBytesInWord = 45;  // an encoded word has at most 75 characters
constexpr std::size_t kBytesInParameter = 250;

// Printable ASCII whose blanks survive the folding of the line.
bool IsPlain(const std::string& text) {
    std::size_t word = 0;
    for (const char c : text) {
        const bool isBlank = c == ' ';
        if (c < ' ' || c > '~' || (isBlank && word == 0) || word == kLongestWord)
            return false;
        word = isBlank ? 0 : word + 1;
    }
    return !text.ends_with(' ') && text.find("=?") == std::string::npos;
}

bool CanQuote(const std::string& text) {
    return text.size() <= kLongestQuote && IsPlain(text);
}

// Where to cut a text that is too long: between two characters and, where that is possible, after a multiple
// of three bytes, as some readers stop at a word whose base64 is padded.
std::size_t FindCut(std::string_view text, std::size_t size) {
    const auto isBetween = [&](std::size_t i) { return (text[i] & 0xC0) != 0x80; };
    for (std::size_t end = size; end > size / 2; --end) {
        if (end % 3 == 0 && isBetween(end))
            return end;
    }
    std::size_t end = size;
    while (end > size - 4 && !isBetween(end))
        --end;
    return end;
}

std::string TakePiece(std::string_view& text, std::size_t size) {
    const std::string piece(text.substr(0, text.size() > size ? FindCut(text, size) : size));
    text.remove_prefix(piece.size());
    return piece;
}

std::string Quote(const std::string& text) {
    std::string quoted = "\"";
    for (const char c : text)
        quoted += c == '"' || c == '\\' ? std::string{'\\', c} : std::string{c};
    return quoted + '"';
}

std::string Encode(std::string_view text) {
    std::string words;
    while (!text.empty()) {
        const std::string piece = TakePiece(text, kBytesInWord);
        const GlibText encoded(g_base64_encode(reinterpret_cast<const guchar*>(piece.data()), piece.size()));
        words += (words.empty() ? "=?utf-8?B?" : " =?utf-8?B?") + Text(encoded.get()) + "?=";
    }
    return words;
}

} // namespace

std::string WriteHeader(const std::string& name, const std::string& value) {
    std::string line = name + ": " + value;
    std::size_t lineStart = 0;
    std::size_t blank = 0;
    for (std::size_t i = name.size() + 2; i < line.size(); ++i) {
        if (line[i] == ' ')
            blank = i;
        else if (line[i] == '\n')
            lineStart = i + 1;
        if (i - lineStart >= kLineLength && blank > lineStart) {
            line.insert(blank, "\r\n");
            lineStart = blank + 2;
            i += 2;
        }
    }
    return line + "\r\n";
}

std::string FormatText(const std::string& text) {
    return IsPlain(text) ? text : Encode(text);
}

std::string WithAsciiHost(const std::string& address) {
    PrepareGmime();
    const GlibObject<InternetAddress> mailbox(internet_address_mailbox_new(nullptr, address.c_str()));
    return Text(internet_address_mailbox_get_idn_addr(INTERNET_ADDRESS_MAILBOX(mailbox.get())));
}

std::string FormatAddress(const std::string& name, const std::string& address) {
    const std::string shown = Trim(name);
    return shown.empty() ? address : (CanQuote(shown) ? Quote(shown) : Encode(shown)) + " <" + address + ">";
}

std::string FormatParameter(const std::string& name, const std::string& value) {
    if (CanQuote(value) && value.find_first_of("\\\"") == std::string::npos) // readers differ on these
        return ";\r\n " + name + "=" + Quote(value);
    std::string parameter;
    std::string_view rest = value;
    for (int i = 0; !rest.empty(); ++i) {
        const bool isWhole = i == 0 && rest.size() <= kBytesInParameter;
        const GlibText escaped(
            g_uri_escape_string(TakePiece(rest, kBytesInParameter).c_str(), nullptr, false));
        parameter += ";\r\n " + name + (isWhole ? "*=" : "*" + std::to_string(i) + "*=") +
                     (i == 0 ? "utf-8''" : "") + escaped.get();
    }
    return parameter;
}

} // namespace Mailwire
