#include "platform/quote/SignFonts.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/WideText.h"

#include <boost/algorithm/string/replace.hpp>

#include <cctype>

namespace Quote {

namespace {

struct Sign {
    wchar_t letter;
    wchar_t sign;
};

// Those that text processors put in for ":)" or "-->", or before the points of a list, and signatures before
// a number.
constexpr Sign kWingdings[] = {
    {L'J', L'\u263A'}, {L'K', L'\U0001F610'}, {L'L', L'\u2639'}, {L'C', L'\U0001F44D'}, {L'D', L'\U0001F44E'},
    {L'F', L'\u261E'}, {L'(', L'\u260E'},     {L')', L'\u2706'}, {L'*', L'\u2709'},     {L'+', L'\u2709'},
    {L'l', L'\u25CF'}, {L'm', L'\u274D'},     {L'n', L'\u25A0'}, {L'o', L'\u25A1'},     {L'p', L'\u2750'},
    {L'q', L'\u2751'}, {L'r', L'\u2752'},     {L'u', L'\u25C6'}, {L'v', L'\u2756'},     {L'x', L'\u2612'},
    {0xA7, L'\u25AA'}, {0xA8, L'\u25FB'},     {0xAB, L'\u2605'}, {0xD8, L'\u27A2'},     {0xDF, L'\u2190'},
    {0xE0, L'\u2192'}, {0xE1, L'\u2191'},     {0xE2, L'\u2193'}, {0xE7, L'\u2190'},     {0xE8, L'\u2794'},
    {0xF0, L'\u21E8'}, {0xF3, L'\u21D4'},     {0xFB, L'\u2717'}, {0xFC, L'\u2713'},     {0xFD, L'\u2612'},
    {0xFE, L'\u2611'},
};

// What formulas, measures and the points of a list are written with: "5 mg" may mean "5 µg".
constexpr std::wstring_view kSymbol = // from '!' on
    L"!∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼";
constexpr std::wstring_view kUpperSymbol = // from 0xA1 on
    L"ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪\uF8FF〉∫";

// Copied from a document, the points of its lists have lost the font.
constexpr Sign kPoints[] = {
    {0xB7, L'\u2022'}, {0xA7, L'\u25AA'}, {0xD8, L'\u27A2'},
    {0xFC, L'\u2713'}, {L'v', L'\u2756'}, {0xE0, L'\u2192'},
};

template <std::size_t N>
wchar_t Find(const Sign (&signs)[N], wchar_t letter) {
    const auto* const found = std::ranges::find(signs, letter, &Sign::letter);
    return found == std::end(signs) ? L'\0' : found->sign;
}

// Who writes on behind a point that was copied in the font sees words, as the computer has no such signs. A
// letter or two may be a sign of Symbol, as in "µg", and any row of those that Wingdings is used for.
bool HasWord(std::string_view text, SignFont font) {
    const auto isLetter = [](unsigned char c) { return std::isalpha(c) != 0; };
    if (font == SignFont::Symbol)
        return !std::ranges::search_n(text, 3, true, {}, isLetter).empty();
    return std::ranges::any_of(text, [](unsigned char c) { return std::isalnum(c) && !Find(kWingdings, c); });
}

wchar_t FindSymbol(wchar_t letter) {
    const auto& [signs, first] =
        letter < 0xA1 ? std::pair(kSymbol, L'!') : std::pair(kUpperSymbol, wchar_t{0xA1});
    return letter >= first && letter - first < std::ssize(signs) ? signs[letter - first] : L'\0';
}

} // namespace

SignFont FindSignFont(const Node& element, SignFont around) {
    const std::string style = ";" + Varnu::AsciiText::Lower(element.Get("style"));
    std::string font = Varnu::AsciiText::Lower(element.Get("face"));
    for (const std::string_view property : {";font:", ";font-family:"}) {
        if (const std::size_t found = style.rfind(property); found != style.npos)
            font = style.substr(found + property.size());
    }
    std::string_view first = Trim(font, "\"' ");
    first = Trim(first.substr(0, first.find_first_of("\"',;")));
    if (first.empty())
        return around;
    // "Wingdings 2" has other signs, and "Symbola" has letters.
    return IsOneOf(first, {"wingdings", "wingdings-regular"})    ? SignFont::Wingdings
           : IsOneOf(first, {"symbol", "symbol mt", "symbolmt"}) ? SignFont::Symbol
                                                                 : SignFont::None;
}

void ForgetSignFont(Node& element) {
    for (auto& [name, value] : element.attributes) {
        if (!IsOneOf(name, {"face", "style"}))
            continue;
        for (const char* font : {"wingdings", "symbol"})
            boost::ireplace_all(value, font, "inherit", std::locale::classic());
    }
}

std::string ReadSigns(std::string_view letters, SignFont font) {
    constexpr wchar_t kPrivate = 0xF000; // some programs write the letters from there on
    if (font == SignFont::None ? letters.find('\xEF') == letters.npos : HasWord(letters, font))
        return std::string(letters);
    std::wstring text = Varnu::Wide(std::string(letters));
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool isPrivate = text[i] > kPrivate && text[i] <= kPrivate + 0xFF;
        const wchar_t letter = text[i] - (isPrivate ? kPrivate : 0);
        wchar_t sign = L'\0';
        if (font == SignFont::Wingdings)
            sign = Find(kWingdings, letter);
        else if (font == SignFont::Symbol)
            sign = FindSymbol(letter);
        else if (isPrivate && i + 1 < text.size() &&
                 std::wstring_view(L" \t\n\u00A0").find(text[i + 1]) != text.npos)
            sign = Find(kPoints, letter); // alone, it may be of a font of pictures
        if (sign)
            text[i] = sign;
    }
    return Varnu::Utf8(text);
}

} // namespace Quote
