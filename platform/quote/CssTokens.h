#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Quote {

struct CssToken {
    enum Kind { Blank, Name, Function, AtName, Hash, Number, String, Url, Sign, Broken };

    bool Is(char sign) const { return kind == Sign && text[0] == sign; }
    bool IsAnyOf(std::string_view signs) const { return kind == Sign && signs.find(text[0]) != signs.npos; }
    bool Opens() const { return kind == Function || IsAnyOf("([{"); }
    bool Closes() const { return IsAnyOf(")]}"); }

    Kind kind;
    std::string text{}; // with its escapes resolved, without "@", "#", "(" and quotes
    std::string unit{}; // of a number
};

// Comments count as blanks, and so do the marks of an HTML comment. A url() is one token, quoted or not.
std::vector<CssToken> TokenizeCss(std::string_view css);

bool IsCssNameCharacter(char c);
// Whether it reads as the same name when it is written without escapes.
bool IsPlainCssName(std::string_view name);
// In quotes; empty when it would need an escape or holds a "<".
std::string QuoteCssString(std::string_view text);

} // namespace Quote
