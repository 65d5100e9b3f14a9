#pragma once

#include "platform/quote/Document.h"

namespace Quote {

// Their letters are signs, and few computers have them.
enum class SignFont { None, Wingdings, Symbol };

// Of this element's letters. `around` is that of those around it.
SignFont FindSignFont(const Node& element, SignFont around);

// Where the mail is passed on, the font may show yet other signs for what is written instead.
void ForgetSignFont(Node& element);

// What the letters show in that font. Where none is named, only the points of a list are known.
std::string ReadSigns(std::string_view letters, SignFont font);

} // namespace Quote
