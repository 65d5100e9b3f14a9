#include "platform/quote/Styles.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "platform/quote/Document.h"

#include <boost/algorithm/string/replace.hpp>

#include <cmath>
#include <cstdlib>
#include <map>

namespace Quote {

namespace {

using Varnu::AsciiText::Lower;

constexpr int kDeepestMediaRule = 4;
// The engine draws each shadow of a list, and each picture of a ground: minutes for thousands.
constexpr std::size_t kLongestValue = 1000; // tokens

// Words that nobody sees here would be read by others when the mail is forwarded: many programs know no style
// sheet. What hides words in a usual way is seen to then.
bool HidesWords(const std::string& name) {
    return name.find("mask") != name.npos || name.starts_with("-webkit-text-stroke") ||
           name.starts_with("contain") || name.ends_with("inline-size") || name.ends_with("block-size") ||
           name.find("logical") != name.npos || name.find("text-combine") != name.npos ||
           name.ends_with("blend-mode") || name.starts_with("border-image") ||
           IsOneOf(name, {"all", "-webkit-line-clamp", "-webkit-opacity", "-webkit-text-fill-color",
                          "-webkit-text-security", "text-underline-offset", "rotate", "scale", "translate",
                          "zoom"});
}

// Without a position, which no mail can give, these only lay a box over the words before it. Who copies those
// would take along what it covers.
bool LiftsBox(const std::string& name) {
    return name.starts_with("offset") || name.ends_with("transform-style") ||
           IsOneOf(name, {"isolation", "will-change", "z-index", "-webkit-box-reflect"});
}

// A picture that is fetched only when the person scrolls to it would tell the sender. So nothing puts off
// what a mail loads, or how it looks: where it is quoted, that would come sooner.
bool IsAllowedProperty(const std::string& name) {
    // Who could write in a mail would tell its sender what, and who copies a number shall get the one in
    // sight.
    const bool changesKeys = name.find("user-") != name.npos;
    const bool reorders = name == "-webkit-rtl-ordering";
    const bool isLate = name.find("transition") != name.npos;
    // The engine can take minutes to fill a hundred thousand columns, to let words flow around large shapes,
    // or to draw a line around all that hundreds of boxes hold.
    return IsPlainCssName(name) && !name.starts_with("--") && !HidesWords(name) && !LiftsBox(name) &&
           !changesKeys && !reorders && !isLate && !name.starts_with("outline") &&
           !IsOneOf(name, {"position", "behavior", "-moz-binding", "content-visibility", "columns",
                           "column-count", "column-width", "-webkit-columns", "-webkit-column-count",
                           "-webkit-column-width", "shape-outside"});
}

// What only a sheet adds is missing where it is dropped, as from the quote of an answer. So it holds and
// covers no words. Many mails need such a box behind what floats.
bool IsAllowedWhereGenerated(const std::string& name) {
    return IsOneOf(name, {"clear", "content", "display"});
}

bool HasUrl(CssTokens value) {
    return std::ranges::count(value, CssToken::Url, &CssToken::kind) > 0;
}

bool CallsFunction(CssTokens value) {
    return std::ranges::count(value, CssToken::Function, &CssToken::kind) > 0;
}

bool Names(CssTokens value, std::string_view name) {
    return std::ranges::any_of(value, [&](const CssToken& token) { return Lower(token.text) == name; });
}

// Where it is answered, the mail may stand in letters of another size. By how much they differ from those
// here, a word of no size could be read there.
bool MeasuresLetters(const std::string& property, CssTokens value) {
    return property.starts_with("font") && CallsFunction(value) &&
           std::ranges::any_of(value, [](const CssToken& token) {
               return token.Is('-') || (token.kind == CssToken::Number && token.text.starts_with('-'));
           });
}

// Programs that don't know the first show what it cuts off, and only phones follow the other.
bool CutsWords(const std::string& property, CssTokens value) {
    return (property.starts_with("overflow") && Names(value, "clip")) ||
           (property.ends_with("text-size-adjust") && !Names(value, "100"));
}

double PixelsOf(const CssToken& length) {
    constexpr double kLetter = 16;
    static const std::map<std::string, double> pixels{
        {"", 1},           {"px", 1},         {"%", kLetter / 100}, {"pt", 96 / 72.0},
        {"cm", 96 / 2.54}, {"mm", 96 / 25.4}, {"q", 96 / 101.6},    {"in", 96}};
    const auto unit = pixels.find(Lower(length.unit));
    return length.kind == CssToken::Number
               ? std::abs(std::atof(length.text.c_str())) * (unit == pixels.end() ? kLetter : unit->second)
               : 0;
}

// The engine takes many seconds over a long text that has each letter or word on a line of its own.
bool SpreadsWords(const std::string& property, CssTokens value) {
    constexpr double kWidest = 50; // pixels
    return IsOneOf(property, {"letter-spacing", "word-spacing"}) &&
           std::ranges::any_of(value, [](const CssToken& token) {
               return token.kind == CssToken::Function || PixelsOf(token) > kWidest;
           });
}

// A thick one lies over the words beside its own.
bool DrawsThickLine(const std::string& property, CssTokens value) {
    constexpr double kThickest = 5; // pixels
    return IsOneOf(property, {"text-decoration", "text-decoration-thickness"}) &&
           (Names(value, "calc") || std::ranges::any_of(value, [](const CssToken& token) {
                return !token.unit.empty() && PixelsOf(token) > kThickest; // no colour's number
            }));
}

// The areas that a grid names are lost with their names, and all that asks for one would lie in one place.
bool AsksForArea(const std::string& property, CssTokens value) {
    return (property.starts_with("grid-area") || property.starts_with("grid-row") ||
            property.starts_with("grid-column")) &&
           std::ranges::any_of(value, [](const CssToken& token) {
               return token.kind == CssToken::Name &&
                      !IsOneOf(Lower(token.text), {"auto", "span", "important"});
           });
}

// Nobody needs a thousand columns of a grid. Where a mail has some such, the engine takes a minute.
bool RepeatsOften(CssTokens value) {
    const bool isLong = value.size() > 20;
    for (; !value.empty(); value = value.subspan(1))
        if (value[0].kind == CssToken::Function && Lower(value[0].text) == "repeat") {
            const CssTokens count = TrimBlanks(value.subspan(1));
            if (isLong || count.empty() || count[0].kind != CssToken::Number || count[0].text.size() > 2)
                return true;
        }
    return false;
}

// As a list's marks and the signs around a quotation can. Few programs would show them to others. In some
// lists, the number 9874 is written "not".
bool WritesWords(const std::string& property, CssTokens value) {
    return property.starts_with("counter-") ||
           (property.find("font") == property.npos && property != "content" &&
            std::ranges::count(value, CssToken::String, &CssToken::kind) > 0);
}

bool IsAllowedFunction(const std::string& name) {
    return IsPlainCssName(name) &&
           ((name.ends_with("-gradient") && name.find("repeating-") == name.npos) || // nor countless stripes
            IsOneOf(name, {"rgb", "rgba", "hsl", "hsla", "hwb", "calc", "from", "to", "color-stop", "repeat",
                           "minmax"}));
}

// None that follows the window, or one that others may know: by these, a word of no size could be read where
// the mail is passed on. Besides, a mail's frame is as high as its content, and would grow for ever.
bool IsAllowedUnit(const std::string& unit) {
    return IsOneOf(unit, {"",   "%",   "px",  "pt",   "pc",   "in", "cm", "mm",  "q",    "em",   "rem", "ex",
                          "ch", "deg", "rad", "grad", "turn", "s",  "ms", "dpi", "dpcm", "dppx", "fr"});
}

std::string WriteUrl(const std::string& picture) {
    std::string text;
    for (const char c : picture)
        text += c == '"' || c == '\\' || c == '<' ? Varnu::CWebURLEncoder::Encode({c}) : std::string(1, c);
    return text.empty() ? "" : "url(\"" + text + "\")";
}

// Empty for what a value must not hold.
std::string WriteToken(const CssToken& token, std::string_view signs, Addresses& addresses) {
    switch (token.kind) {
    case CssToken::Blank:
        return " ";
    case CssToken::Name:
        if (Lower(token.text) == "wavy") // the engine takes minutes over it below words that stand far apart
            return "solid";
        if (Lower(token.text).ends_with("-override")) // draws a number from its end: it isn't what one copies
            return "isolate";
        return IsPlainCssName(token.text) ? token.text : "";
    case CssToken::Hash:
        return std::ranges::all_of(token.text, IsCssNameCharacter) ? "#" + token.text : "";
    case CssToken::Number:
        return IsAllowedUnit(Lower(token.unit)) ? token.text + token.unit : "";
    case CssToken::String:
        return QuoteCssString(token.text);
    case CssToken::Url:
        return WriteUrl(addresses.Picture(token.text));
    case CssToken::Function:
        return IsAllowedFunction(Lower(token.text)) ? token.text + "(" : "";
    default:
        return token.IsAnyOf(signs) ? token.text : "";
    }
}

// Of the signs only these may stand in it. Empty when anything is wrong. `noPicture` stands for one that
// can't be shown.
std::string WriteValue(CssTokens tokens, std::string_view signs, Addresses& addresses,
                       const char* noPicture = "") {
    std::string value;
    int depth = 0;
    for (const CssToken& token : tokens) {
        std::string text = WriteToken(token, signs, addresses);
        if (token.kind == CssToken::Url && text.empty())
            text = noPicture;
        depth += token.Opens() - token.Closes();
        // Where it is answered, the mail may stand in another font. By a sum with the size of its letters, a
        // word of no size could be read there.
        const bool isOfFont = depth > 0 && IsOneOf(Lower(token.unit), {"ch", "ex"});
        if (text.empty() || depth < 0 || isOfFont)
            return {};
        // Side by side, two harmless tokens could be read as a call or a comment.
        const bool glues =
            token.IsAnyOf("(*") && !value.empty() && !value.ends_with(' ') && !value.ends_with('(');
        value += (glues ? " " : "") + text;
    }
    return depth == 0 ? value : "";
}

// `mayStand` picks from the allowed properties, and those that it takes load no picture.
std::string WriteDeclarations(CssTokens tokens, Addresses& addresses,
                              bool (*mayStand)(const std::string&) = nullptr) {
    std::string declarations;
    bool isLight = false, hasGround = false, lacksGround = false;
    while (!tokens.empty()) {
        CssTokens rest = TakeUntil(tokens, ';');
        const CssTokens name = TakeUntil(rest, ':');
        const std::string property =
            name.size() == 1 && name[0].kind == CssToken::Name ? Lower(name[0].text) : "";
        if (!IsAllowedProperty(property) || (mayStand && !mayStand(property)))
            continue;
        if (rest.size() > kLongestValue || (HasUrl(rest) && (mayStand || property == "cursor")) ||
            (mayStand && Names(rest, "list-item")) || CutsWords(property, rest) ||
            WritesWords(property, rest) || SpreadsWords(property, rest) || DrawsThickLine(property, rest) ||
            MeasuresLetters(property, rest) || AsksForArea(property, rest) || RepeatsOften(rest))
            continue;
        // The ground that it stands on remains, or white words would stand on white.
        std::string value = WriteValue(TrimBlanks(rest), ",/()+-*!", addresses,
                                       property.starts_with("background") ? "none" : "");
        // Where grids stand in one another, the engine would take twice as long for each of them.
        if ((property.ends_with("-items") || property.ends_with("-self")) && Names(rest, "baseline"))
            boost::ireplace_all(value, "baseline", "start", std::locale::classic());
        if (property == "visibility") // a collapsed column has no words in the window, and all on paper
            boost::ireplace_all(value, "collapse", "hidden", std::locale::classic());
        // A drawn picture would stand in the place of an element's words, too.
        if (property == "content" && value.find_first_of("\"(") != value.npos)
            value = R"("")";
        if (property == "color")
            isLight = Lower(value).starts_with("#fff") || Lower(value).starts_with("white");
        if (property == "background" || property == "background-color")
            (value.empty() ? lacksGround : hasGround) |= !value.empty() || CallsFunction(rest);
        if (!value.empty())
            declarations += (declarations.empty() ? "" : ";") + name[0].text + ":" + value;
    }
    // The white words of a button whose colour has a name elsewhere would stand on white.
    return declarations + (isLight && lacksGround && !hasGround ? ";background:#757575" : "");
}

std::string WriteRule(const std::string& selectors, const std::string& declarations) {
    return declarations.empty() ? "" : selectors + "{" + declarations + "}";
}

// A mail's frame grows when its quote is opened, perhaps for a word that the reader has searched for. Its
// sender must not learn that by a picture that a rule for high frames loads.
bool AsksForHeight(CssTokens query) {
    return std::ranges::any_of(query, [](const CssToken& token) {
        const std::string name = Lower(token.text);
        return name.find("height") != name.npos || name.find("aspect-ratio") != name.npos ||
               name == "orientation";
    });
}

std::string WriteMediaRule(CssTokens query, const std::string& rules, Addresses& addresses) {
    if (query.size() > kLongestValue)
        return {};
    const std::string condition = WriteValue(TrimBlanks(query), ",/():", addresses);
    return condition.empty() || rules.empty() || AsksForHeight(query)
               ? ""
               : "@media " + condition + "{" + rules + "}";
}

std::string WriteRules(CssTokens tokens, const Scope& scope, Addresses& addresses, int depth) {
    std::string rules;
    while (!(tokens = TrimBlanks(tokens)).empty()) {
        const bool isAtRule = tokens[0].kind == CssToken::AtName;
        const std::size_t end = FindSign(tokens, isAtRule ? "{;" : "{");
        const bool hasBlock = end < tokens.size() && tokens[end].Is('{');
        const CssTokens prelude = TakeUntil(tokens, hasBlock || !isAtRule ? '{' : ';');
        if (!hasBlock)
            continue;
        const CssTokens block = TakeUntil(tokens, '}');
        if (!isAtRule) {
            const auto [lasting, generated] = ScopeSelectors(prelude, scope);
            const auto write = [&](const std::string& selectors, auto mayStand) {
                rules += selectors.empty()
                             ? ""
                             : WriteRule(selectors, WriteDeclarations(block, addresses, mayStand));
            };
            write(lasting, nullptr);
            write(generated, IsAllowedWhereGenerated);
        } else if (Lower(prelude[0].text) == "media" && depth < kDeepestMediaRule) {
            rules +=
                WriteMediaRule(prelude.subspan(1), WriteRules(block, scope, addresses, depth + 1), addresses);
        }
    }
    return rules;
}

} // namespace

std::string CleanDeclarations(std::string_view css, Addresses& addresses) {
    return WriteDeclarations(TokenizeCss(css), addresses);
}

std::string CleanStyleSheet(std::string_view css, std::string_view media, const Scope& scope,
                            Addresses& addresses) {
    const std::string rules = WriteRules(TokenizeCss(css), scope, addresses, 0);
    return Trim(media).empty() ? rules : WriteMediaRule(TokenizeCss(media), rules, addresses);
}

} // namespace Quote
