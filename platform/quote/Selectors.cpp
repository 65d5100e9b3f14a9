#include "platform/quote/Selectors.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "platform/quote/Document.h"

#include <cstdio>

namespace Quote {

namespace {

using Varnu::AsciiText::Lower;

// The engine takes minutes over a single selector of a hundred thousand. An honest one has a few dozen.
constexpr std::size_t kMostTokens = 200;

// Class names such as "sm:wide" are common.
std::string EscapeName(std::string_view name) {
    if (IsPlainCssName(name))
        return std::string(name);
    std::string text;
    for (const char c : name) {
        char escape[8];
        std::snprintf(escape, sizeof escape, "\\%x ", static_cast<unsigned char>(c));
        text +=
            IsCssNameCharacter(c) && (!text.empty() || IsPlainCssName({&c, 1})) ? std::string(1, c) : escape;
    }
    return text;
}

// Empty for what a selector must not hold. `within` is the bracket or function around the token.
std::string WriteToken(const CssToken& token, std::string_view within) {
    // A combinator in a function could test what stands around the mail.
    const bool mayCombine = within.empty() || within == "[" || within.starts_with("nth-");
    switch (token.kind) {
    case CssToken::Blank:
        return mayCombine ? " " : "";
    case CssToken::Name:
        return within.starts_with("nth-") && Lower(token.text) == "of" ? "" : EscapeName(token.text);
    case CssToken::Hash:
        return "#" + EscapeName(token.text);
    case CssToken::Number:
        return within.starts_with("nth-") && (token.unit.empty() || IsPlainCssName(token.unit))
                   ? token.text + token.unit
                   : "";
    case CssToken::String:
        return within == "[" ? QuoteCssString(token.text) : "";
    case CssToken::Function: // none that asks for the language, which may be that of the page around the mail
        return IsOneOf(Lower(token.text),
                       {"not", "nth-child", "nth-last-child", "nth-of-type", "nth-last-of-type"})
                   ? token.text + "("
                   : "";
    default:
        // For "~" the engine compares each element with all before it, which takes half a minute in a long
        // mail.
        return token.IsAnyOf(".:*[])") || (mayCombine && token.IsAnyOf(">+")) ||
                       (within == "[" && token.IsAnyOf("=|^$~"))
                   ? token.text
                   : "";
    }
}

// The reading pane gives links and pictures these, and others than the quote of an answer has. So a rule that
// asks for them would have others read other words there.
bool IsOnlyShown(const std::string& attribute) {
    return IsOneOf(attribute, {"alt", "background", "decoding", "src", "target", "title"});
}

// None of what changes by what the person does, such as pointing at the mail or writing where it is quoted:
// it would show other words then.
bool IsLastingPseudo(const std::string& name) {
    return IsOneOf(name, {"after", "any-link", "before", "first-child", "first-letter", "first-line",
                          "first-of-type", "last-child", "last-of-type", "link", "only-child", "only-of-type",
                          "root"});
}

// False when a token is not allowed or a bracket not closed.
bool Write(CssTokens tokens, std::string& out) {
    std::vector<std::string> open{""};
    for (const CssToken& token : tokens) {
        if (open.back() == "[" && IsOnlyShown(Lower(token.text)) &&
            out.find_last_of("[|") == out.find_last_not_of(' '))
            return false;
        if (token.kind == CssToken::Name && out.ends_with(':') && !IsLastingPseudo(Lower(token.text)))
            return false;
        const std::string text = WriteToken(token, open.back());
        if (text.empty() || (token.Closes() && (open.size() == 1 || token.Is(']') != (open.back() == "["))))
            return false;
        const bool isButton = token.kind == CssToken::Name && Lower(text) == "button" && open.back() != "[" &&
                              !out.ends_with('.');
        out += isButton ? "." + std::string(kButtonClass) : text;
        if (token.Opens())
            open.push_back(Lower(token.text));
        else if (token.Closes())
            open.pop_back();
    }
    return open.size() == 1;
}

// How many tokens at the front name the html or the body element.
std::size_t RootName(CssTokens tokens) {
    const auto isName = [&](std::size_t at, std::initializer_list<std::string_view> names) {
        return at < tokens.size() && tokens[at].kind == CssToken::Name &&
               IsOneOf(Lower(tokens[at].text), names);
    };
    return isName(0, {"html", "body"}) ? 1 : isName(1, {"root"}) && tokens[0].Is(':') ? 2 : 0;
}

// Takes off the tests of one element: what stands before the next combinator.
CssTokens TakeCompound(CssTokens& tokens) {
    const CssTokens compound = tokens.first(FindSign(tokens, " >+~"));
    tokens = TrimBlanks(tokens.subspan(compound.size()));
    return compound;
}

bool IsGenerated(CssTokens selector) {
    for (std::size_t i = 1; i < selector.size(); ++i)
        if (selector[i - 1].Is(':') &&
            IsOneOf(Lower(selector[i].text), {"after", "before", "first-letter", "first-line"}))
            return true;
    return false;
}

std::string ScopeSelector(CssTokens tokens, std::string_view scopeClass) {
    if (tokens.empty() || tokens.size() > kMostTokens || tokens.front().IsAnyOf(">"))
        return {};
    std::string selector = "." + std::string(scopeClass);
    while (const std::size_t root = RootName(tokens)) {
        const CssTokens tests = TakeCompound(tokens).subspan(root);
        // Anything else would become part of our class name.
        if (!tests.empty() && !tests.front().IsAnyOf(".[") && tests.front().kind != CssToken::Hash)
            return {};
        // Where it is quoted, the mail stands in another place, such as behind a note.
        if (FindSign(tests, ":") < tests.size() || !Write(tests, selector))
            return {};
        if (!tokens.empty() && tokens.front().Is('>') && RootName(TrimBlanks(tokens.subspan(1))))
            tokens = TrimBlanks(tokens.subspan(1));
    }
    if (tokens.empty())
        return selector;
    const bool reachesSiblings = tokens.front().IsAnyOf("+~") || tokens.front().kind == CssToken::Number;
    return !reachesSiblings && Write(tokens, selector += ' ') ? selector : "";
}

// Whether it begins with a class or an id of the body. Many mails set their ground so.
bool MayMeanBody(CssTokens selector, const Scope& scope) {
    if (selector.size() > 1 && selector[0].Is('.'))
        return scope.bodyNames.contains("." + selector[1].text);
    return !selector.empty() && selector[0].kind == CssToken::Hash &&
           scope.bodyNames.contains("#" + selector[0].text);
}

} // namespace

CssTokens TrimBlanks(CssTokens tokens) {
    while (!tokens.empty() && tokens.front().kind == CssToken::Blank)
        tokens = tokens.subspan(1);
    while (!tokens.empty() && tokens.back().kind == CssToken::Blank)
        tokens = tokens.first(tokens.size() - 1);
    return tokens;
}

std::size_t FindSign(CssTokens tokens, std::string_view signs) {
    const bool findsBlank = signs.find(' ') != signs.npos;
    int depth = 0;
    for (std::size_t i = 0; i < tokens.size(); ++i) {
        const CssToken& token = tokens[i];
        if (depth == 0 && (token.IsAnyOf(signs) || (findsBlank && token.kind == CssToken::Blank)))
            return i;
        depth += token.Opens() - (token.Closes() && depth > 0);
    }
    return tokens.size();
}

CssTokens TakeUntil(CssTokens& tokens, char sign) {
    const CssTokens front = tokens.first(FindSign(tokens, {&sign, 1}));
    tokens = tokens.subspan(std::min(front.size() + 1, tokens.size()));
    return TrimBlanks(front);
}

ScopedSelectors ScopeSelectors(CssTokens selectors, const Scope& scope) {
    ScopedSelectors lists;
    const auto add = [&](CssTokens tokens) {
        const std::string selector = ScopeSelector(tokens, scope.ownClass);
        std::string& list = IsGenerated(tokens) ? lists.generated : lists.lasting;
        list += (list.empty() || selector.empty() ? "" : ",") + selector;
    };
    while (!selectors.empty()) {
        const CssTokens tokens = TakeUntil(selectors, ',');
        add(tokens);
        if (MayMeanBody(tokens, scope)) {
            std::vector<CssToken> ofBody{{CssToken::Name, "body"}};
            ofBody.insert(ofBody.end(), tokens.begin(), tokens.end());
            add(ofBody);
        }
    }
    return lists;
}

} // namespace Quote
