/*
 * Splits what follows a field's first semicolon into names and values, kept in the order written.
 * The constructor finds the pairs and hands them to Add, which also takes pairs that are already
 * apart. GetText prefers the form in pieces or with escapes, and otherwise reads the encoded words
 * of the plain value.
 */
#include "platform/mailwire/mime/Parameters.h"

#include "platform/mailwire/mime/Decoding.h"
#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/HeaderText.h"

#include <algorithm>
#include <map>

namespace Mailwire {

namespace {

constexpr std::size_t kMostParameters = 200;

// Moves rest behind the value, so that a semicolon within quotes doesn't start another parameter.
std::string TakeValue(std::string_view& rest) {
    rest.remove_prefix(std::min(rest.find_first_not_of(" \t"), rest.size()));
    if (const std::size_t length = QuotedLength(rest)) {
        const std::string value = Unquote(rest.substr(0, length));
        rest.remove_prefix(length);
        return value;
    }
    std::string_view value = rest.substr(0, rest.find(';'));
    rest.remove_prefix(value.size());
    if (value.starts_with('"')) // its end is missing, or follows a backslash
        value = value.substr(1, value.size() - (value.size() > 1 && value.ends_with('"') ? 2 : 1));
    return Trim(value);
}

} // namespace

Parameters::Parameters(std::string_view rest) {
    for (std::size_t start; (start = rest.find(';')) != rest.npos;) {
        rest.remove_prefix(start + 1);
        // A name without a value is skipped, and the search goes on at the next semicolon.
        const std::size_t end = rest.find_first_of("=;");
        if (end == rest.npos || rest[end] != '=')
            continue;
        std::string name = Trim(WithoutComments(rest.substr(0, end)));
        rest.remove_prefix(end + 1);
        Add(std::move(name), TakeValue(rest));
    }
}

void Parameters::Add(std::string name, std::string value) {
    if (value.find('\n') != value.npos)
        std::erase_if(value, [](char c) { return c == '\r' || c == '\n'; });
    if (m_parameters.size() < kMostParameters)
        m_parameters.emplace_back(Lower(std::move(name)), std::move(value));
}

std::string Parameters::GetWritten(const std::string& name) const {
    // The first of several equal names wins.
    for (const auto& [key, value] : m_parameters) {
        if (key == name)
            return value;
    }
    return {};
}

std::string Parameters::GetText(const std::string& name) const {
    const std::string extended = GetExtended(name);
    return extended.empty() ? DecodeWords(GetWritten(name)) : extended;
}

// "name*0", "name*1" and so on are pieces. With a star at the end one is escaped, and the first of these
// begins with "charset'language'".
std::string Parameters::GetExtended(const std::string& name) const {
    // Sorted by number, as pieces may come in any order; of two with one number the first stays. A
    // bare "name*" has no digits and counts as piece 0.
    std::map<unsigned long, std::pair<std::string_view, bool>> pieces;
    for (const auto& [key, value] : m_parameters) {
        if (key.size() > name.size() && key[name.size()] == '*' && key.starts_with(name))
            pieces.try_emplace(std::strtoul(key.c_str() + name.size() + 1, nullptr, 10), value,
                               key.ends_with('*'));
    }
    std::string charset, bytes;
    for (auto [number, piece] : pieces) {
        auto& [text, isEscaped] = piece;
        // An apostrophe in a later piece is plain text. From "utf-8'en'%41b" the charset is utf-8,
        // and "%41b" remains.
        const std::size_t first = isEscaped && number == pieces.begin()->first ? text.find('\'') : text.npos;
        if (const std::size_t second = first == text.npos ? first : text.find('\'', first + 1);
            second != text.npos) {
            charset = text.substr(0, first);
            text.remove_prefix(second + 1);
        }
        bytes += isEscaped ? DecodeEscapes(text, '%') : std::string(text);
    }
    if (bytes.empty())
        return bytes;
    // Converted only once joined, since a letter's bytes may be spread over two pieces.
    return charset.empty() ? DecodeWords(bytes) : ToUtf8(bytes, charset);
}

} // namespace Mailwire
