#pragma once

#include "platform/quote/Document.h"

namespace Quote {

// Whether this element's letters are signs of the font "Wingdings", as those around it are or aren't.
bool IsInWingdings(const Node& element, bool isAround);

// Where the mail is passed on, that font may show yet other signs for what is written instead.
void ForgetWingdings(Node& element);

// What the letters show in that font, which few computers have.
std::string ReadWingdings(std::string_view letters);

} // namespace Quote
