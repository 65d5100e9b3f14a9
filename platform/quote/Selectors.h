#pragma once

#include "platform/quote/CssTokens.h"

#include <set>
#include <span>

namespace Quote {

using CssTokens = std::span<const CssToken>;

CssTokens TrimBlanks(CssTokens tokens);
// The index of the first of these signs outside of brackets, or the size. A blank may be among them.
std::size_t FindSign(CssTokens tokens, std::string_view signs);
// Takes off what stands before the next such sign, and the sign.
CssTokens TakeUntil(CssTokens& tokens, char sign);

// Of what stands for a button, and is found by its rules.
inline constexpr const char* kButtonClass = "zorvan-mail-button";

struct ScopedSelectors {
    std::string lasting;
    std::string generated; // they fit no element, but what a sheet adds to one, or the beginning of its text
};

// The element that stands for a mail's html and body.
struct Scope {
    std::string ownClass;            // no other element has it
    std::set<std::string> bodyNames; // its classes and its id in the mail, as ".dark" and "#page"
};

// The selectors of a rule, each confined to that element. Those that can't be are left out.
ScopedSelectors ScopeSelectors(CssTokens selectors, const Scope& scope);

} // namespace Quote
