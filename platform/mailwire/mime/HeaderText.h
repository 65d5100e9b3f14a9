#pragma once

#include <functional>
#include <string>
#include <string_view>

// What all header fields are made of. Any sender writes them, so all of this takes time in step with the
// text's length, and no stack.
namespace Mailwire {

// Calls `take` with each field's name in lower case and its unfolded value, which is cut off where no honest
// one goes on. A field with a blank around its name comes last, as servers that check the sender may overlook
// it. Returns what follows the header's empty line.
using TakeField = std::function<void(const std::string& name, std::string value, bool isCut)>;
std::string_view ForEachField(std::string_view lines, const TakeField& take);

// The length of what the text begins with; 0 when it begins with something else, or that has no end.
std::size_t EncodedWordLength(std::string_view text);
std::size_t QuotedLength(std::string_view text);
std::size_t CommentLength(std::string_view text);

// What stands between the quotes. Backslashes that escape nothing stay, as in paths.
std::string Unquote(std::string_view quoted);
std::string WithoutComments(std::string_view text);
// Valid UTF-8 with its encoded words read.
std::string DecodeWords(std::string_view text, bool isAmongChinese = false);
// The id of a mail or a part, without its brackets.
std::string ReadId(std::string_view text);

} // namespace Mailwire
