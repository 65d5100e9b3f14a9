#pragma once

#include <algorithm>
#include <string>
#include <string_view>

// Upper and lower case as protocols and addresses know them: A to Z, whatever the person's locale.
namespace Varnu::AsciiText {

constexpr char Lower(char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
}

constexpr bool IsControl(char c) {
    return (c >= 0 && c < ' ') || c == 0x7f;
}

inline std::string Lower(std::string_view text) {
    std::string lower(text);
    for (char& c : lower)
        c = Lower(c);
    return lower;
}

inline bool ContainsNoCase(std::string_view text, std::string_view part) {
    const auto same = [](char a, char b) { return Lower(a) == Lower(b); };
    return part.empty() ||
           std::search(text.begin(), text.end(), part.begin(), part.end(), same) != text.end();
}

} // namespace Varnu::AsciiText
