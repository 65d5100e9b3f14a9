#pragma once

#include <string>
#include <vector>

namespace lvc4a::string {

// Cuts a text at each delimiter that isn't within double quotes; a backslash before a delimiter is dropped
// and keeps it in the token. There is no empty first or last token. Returns `tokens`.
std::vector<std::string>& split(const std::string& text, const std::string& delimiter,
                                std::vector<std::string>& tokens);
std::vector<std::string>& split(const std::string& text, char delimiter, std::vector<std::string>& tokens);

// Whether every byte of the text occurs in the set.
bool conformsToCharacterSet(const std::string& text, const std::string& set);

} // namespace lvc4a::string
