#pragma once

#include <string>

// Header lines of outgoing mail. Texts are UTF-8 and are read back as they were written, in every script.
namespace Mailwire {

// The whole line with its end, folded at blanks besides where it is folded already.
std::string WriteHeader(const std::string& name, const std::string& value);

// What a header's value is made of.
std::string FormatText(const std::string& text);
std::string WithAsciiHost(const std::string& address); // which every server understands
std::string FormatAddress(const std::string& name, const std::string& address);
std::string FormatParameter(const std::string& name,
                            const std::string& value); // follows a value or another one

} // namespace Mailwire
