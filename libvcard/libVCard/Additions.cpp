#include "libvcard/libVCard/Additions.h"

#include <algorithm>

namespace lvc4a::string {

namespace {

// For each byte whether it lies within double quotes. The last quote counts for nothing when its pair is
// missing.
std::vector<bool> MapQuotes(const std::string& text) {
    std::vector<bool> quoted(text.size());
    bool inside = text.front() == '"';
    for (std::size_t i = 1; i < text.size(); ++i) {
        if (text[i] == '"' && text[i - 1] != '\\')
            inside = !inside;
        quoted[i] = inside;
    }
    if (inside)
        std::fill(std::find(quoted.rbegin(), quoted.rend(), false).base(), quoted.end(), false);
    return quoted;
}

} // namespace

std::vector<std::string>& split(const std::string& text, const std::string& delimiter,
                                std::vector<std::string>& tokens) {
    tokens.clear();
    std::size_t at = delimiter.empty() ? text.npos : text.find(delimiter);
    if (at == text.npos) {
        if (!text.empty())
            tokens.push_back(text);
        return tokens;
    }
    const auto quoted =
        delimiter.find('"') == delimiter.npos ? MapQuotes(text) : std::vector<bool>(text.size());
    std::string token;
    std::size_t start = 0;
    for (; at != text.npos; at = text.find(delimiter, start)) {
        token.append(text, start, at - start);
        if (at != 0 && quoted[at]) {
            token += delimiter;
        } else if (at != 0 && text[at - 1] == '\\') {
            if (!token.empty())
                token.pop_back();
            token += delimiter;
        } else if (at != 0) {
            tokens.push_back(std::move(token));
            token.clear();
        }
        start = at + delimiter.size();
    }
    token.append(text, start);
    if (!token.empty())
        tokens.push_back(std::move(token));
    return tokens;
}

std::vector<std::string>& split(const std::string& text, char delimiter, std::vector<std::string>& tokens) {
    return split(text, std::string(1, delimiter), tokens);
}

bool conformsToCharacterSet(const std::string& text, const std::string& set) {
    return text.find_first_not_of(set.c_str()) == text.npos;
}

} // namespace lvc4a::string
