#pragma once

#include <optional>
#include <string>

namespace lvc4 {

// The text in UTF-8; nothing when it isn't of that character set, or the set is unknown. Without a name, what
// is not UTF-8 already is taken for GB2312 where it can be, else for Windows-1252.
std::optional<std::string> ToUtf8(const std::string& text, const std::string& charset);

// A whole file of cards, in UTF-8 as far as its lines together tell what those without a character set are
// written in. Alone, "姚远" looks like UTF-8, "陶喆" like Windows-1252, and "Größer" like Chinese.
std::string FileToUtf8(const std::string& file);

} // namespace lvc4
