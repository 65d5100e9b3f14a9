#pragma once

#include "platform/quote/Addresses.h"
#include "platform/quote/Selectors.h"

// Writes CSS anew, of what is known to be harmless. The result holds no "<".
namespace Quote {

// The value of a style attribute.
std::string CleanDeclarations(std::string_view css, Addresses& addresses);
// Its rules reach that element and what is inside it: nothing else. `media` is the attribute of the style
// element.
std::string CleanStyleSheet(std::string_view css, std::string_view media, const Scope& scope,
                            Addresses& addresses);

} // namespace Quote
