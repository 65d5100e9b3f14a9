/*
 * Cuts CSS into a flat list of tokens that own their text. TokenizeCss asks one Tokenizer for
 * token after token until nothing is left; the tokenizer holds a view of the remaining text and
 * removes what it has read from the front. Next chooses the kind of token from the first few
 * characters, and the Read methods take the rest. What can't be read becomes a Broken token, and
 * reading goes on behind it. Two helpers for writing CSS check whether a name or a text can do
 * without escapes.
 */
#include "platform/quote/CssTokens.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "platform/quote/Document.h"

#include <cctype>

namespace Quote {

namespace {

bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

bool IsBlank(char c) {
    return kBlanks.find(c) != kBlanks.npos;
}

class Tokenizer {
public:
    explicit Tokenizer(std::string_view css) : m_rest(css) {}

    bool AtEnd() const { return m_rest.empty(); }

    // Needs text that is left, and then takes at least one byte of it, which lets the loop in
    // TokenizeCss end. Blanks go first: "-->" would otherwise read as the name "--" and a ">".
    CssToken Next() {
        if (SkipBlanks())
            return {CssToken::Blank};
        if (Peek() == '"' || Peek() == '\'')
            return ReadString();
        if (StartsNumber())
            return ReadNumber();
        if (StartsName())
            return ReadNameOrCall();
        const char sign = Take();
        if (sign == '@' && StartsName())
            return {CssToken::AtName, ReadName()};
        // Unlike a name, this may begin with a digit, as in "#123".
        if (sign == '#' && ContinuesName(0))
            return {CssToken::Hash, ReadName()};
        // Exactly one character, as CssToken::Is and IsAnyOf read text[0] of a sign without a
        // check.
        return {CssToken::Sign, std::string(1, sign)};
    }

private:
    // Past the end it gives a NUL, which is no blank, digit or name character, so looking ahead
    // needs no check of the length.
    char Peek(std::size_t ahead = 0) const { return ahead < m_rest.size() ? m_rest[ahead] : '\0'; }

    char Take() {
        const char c = Peek();
        m_rest.remove_prefix(AtEnd() ? 0 : 1);
        return c;
    }

    bool Skip(std::string_view text) {
        const bool found = m_rest.starts_with(text);
        m_rest.remove_prefix(found ? text.size() : 0);
        return found;
    }

    // Where the text is missing, all that is left goes: an unclosed comment runs to the end.
    void SkipPast(std::string_view text) {
        m_rest.remove_prefix(std::min(m_rest.find(text), m_rest.size()));
        Skip(text);
    }

    bool SkipBlanks() {
        const std::size_t before = m_rest.size();
        for (;;) {
            if (IsBlank(Peek()))
                Take();
            else if (Skip("/*"))
                SkipPast("*/");
            else if (!Skip("<!--") && !Skip("-->"))
                return m_rest.size() != before;
        }
    }

    bool ContinuesName(std::size_t at) const {
        return IsCssNameCharacter(Peek(at)) || (Peek(at) == '\\' && Peek(at + 1) != '\n');
    }

    // Steps over one "-": "-a" and "--a" start a name, "-5" and a lone "-" don't.
    bool StartsName() const {
        const std::size_t at = Peek() == '-';
        return ContinuesName(at) && !IsDigit(Peek(at));
    }

    bool StartsNumber() const {
        std::size_t at = Peek() == '+' || Peek() == '-';
        at += Peek(at) == '.';
        return IsDigit(Peek(at));
    }

    void AppendCharacter(std::string& text) {
        if (const char c = Take(); c != '\\') {
            text += c;
            return;
        }
        // Up to six hex digits, and a single blank behind them belongs to the escape: "\41 b"
        // gives "Ab", while without the blank the "b" would be a third digit.
        std::string digits;
        while (digits.size() < 6 && std::isxdigit(static_cast<unsigned char>(Peek())))
            digits += Take();
        if (digits.empty()) {
            text += Take();
            return;
        }
        if (IsBlank(Peek()))
            Take();
        const std::string resolved =
            Varnu::CCodecConvertHelper::UnicodeToUtf8(std::wstring(1, std::stoi(digits, nullptr, 16)));
        text += resolved.empty() ? "\uFFFD" : resolved;
    }

    std::string ReadName() {
        std::string name;
        while (ContinuesName(0))
            AppendCharacter(name);
        return name;
    }

    // StartsNumber has already found the sign, dot or digit that is taken first. Later dots count
    // only before a digit: "-.5em" gives "-.5" with the unit "em", but "5." leaves its dot to the
    // next token.
    CssToken ReadNumber() {
        CssToken number{CssToken::Number, std::string(1, Take())};
        while (IsDigit(Peek()) || (Peek() == '.' && IsDigit(Peek(1))))
            number.text += Take();
        number.unit = Skip("%") ? "%" : StartsName() ? ReadName() : "";
        return number;
    }

    CssToken ReadString() {
        const char quote = Take();
        CssToken string{CssToken::String};
        while (!AtEnd() && Peek() != quote) {
            // The line break stays unread and starts the next token. The end of the text, however,
            // closes a string as a quote does.
            if (Peek() == '\n')
                return {CssToken::Broken};
            if (!Skip("\\\n"))
                AppendCharacter(string.text);
        }
        Take();
        return string;
    }

    CssToken ReadNameOrCall() {
        std::string name = ReadName();
        if (!Skip("("))
            return {CssToken::Name, std::move(name)};
        return Varnu::AsciiText::Lower(name) == "url" ? ReadUrl()
                                                      : CssToken{CssToken::Function, std::move(name)};
    }

    CssToken ReadUrl() {
        while (IsBlank(Peek()))
            Take();
        CssToken url{CssToken::String};
        if (Peek() == '"' || Peek() == '\'') {
            url = ReadString();
        } else {
            while (!AtEnd() && Peek() != ')')
                AppendCharacter(url.text);
        }
        // Drops whatever stands between a closing quote and the ")". After a broken string this
        // also finds the end of the url().
        SkipPast(")");
        url.kind = url.kind == CssToken::String ? CssToken::Url : CssToken::Broken;
        return url;
    }

    std::string_view m_rest;
};

} // namespace

bool IsCssNameCharacter(char c) {
    const char lower = Varnu::AsciiText::Lower(c);
    // Each byte of a character beyond ASCII has this bit, so names aren't cut within a UTF-8
    // sequence.
    return (lower >= 'a' && lower <= 'z') || IsDigit(c) || c == '-' || c == '_' || (c & 0x80);
}

std::vector<CssToken> TokenizeCss(std::string_view css) {
    constexpr std::size_t kLongest = 1000; // letters; the engine takes seconds over millions
    std::vector<CssToken> tokens;
    for (Tokenizer tokenizer(css); !tokenizer.AtEnd();) {
        tokens.push_back(tokenizer.Next());
        // A token that is too long loses its text and unit. Functions stay functions, so that
        // their ")" still has a partner, and at-names stay at-names; others become Broken.
        if (CssToken& last = tokens.back();
            last.kind != CssToken::Url && last.text.size() + last.unit.size() > kLongest)
            last = {last.Opens() || last.kind == CssToken::AtName ? last.kind : CssToken::Broken};
    }
    return tokens;
}

bool IsPlainCssName(std::string_view name) {
    const std::size_t first = name.starts_with('-');
    return name.size() > first && !IsDigit(name[first]) && std::ranges::all_of(name, IsCssNameCharacter);
}

std::string QuoteCssString(std::string_view text) {
    // Unsigned, because UTF-8 bytes would be negative in a signed char and pass for control
    // characters.
    const auto isSpecial = [](unsigned char c) { return c < ' ' || c == '"' || c == '\\' || c == '<'; };
    return std::ranges::any_of(text, isSpecial) ? "" : '"' + std::string(text) + '"';
}

} // namespace Quote
