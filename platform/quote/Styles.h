#pragma once

#include "platform/quote/Addresses.h"

// Writes CSS anew, of what is known to be harmless. The result holds no "<".
namespace Quote {

// The value of a style attribute.
std::string CleanDeclarations(std::string_view css, Addresses& addresses);
// Its rules reach the element of that class, which stands for html and body, and what is inside it: nothing
// else. `media` is the attribute of the style element.
std::string CleanStyleSheet(std::string_view css, std::string_view media, std::string_view scopeClass,
                            Addresses& addresses);

} // namespace Quote
