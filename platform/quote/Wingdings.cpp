/*
 * Turns letters that are shown in the font Wingdings into Unicode signs. IsInWingdings finds out
 * whether an element's letters are in that font, ReadWingdings rewrites letters by the table, and
 * ForgetWingdings takes the font's name out of the element. The font has to be asked for before it
 * is forgotten, since "inherit" then counts as another font.
 */
#include "platform/quote/Wingdings.h"

#include "DllUIWrapper/helper/AsciiText.h"

#include <boost/algorithm/string/replace.hpp>

namespace Quote {

namespace {

struct Sign {
    int code;
    const char* text;
};

// Those that text processors put in for ":)" or "-->", or before the points of a list, and signatures before
// a number.
constexpr Sign kSigns[] = {
    {'J', "\u263A"},  {'K', "\U0001F610"}, {'L', "\u2639"},  {'C', "\U0001F44D"}, {'D', "\U0001F44E"},
    {'F', "\u261E"},  {'(', "\u260E"},     {')', "\u2706"},  {'*', "\u2709"},     {'+', "\u2709"},
    {'l', "\u25CF"},  {'m', "\u274D"},     {'n', "\u25A0"},  {'o', "\u25A1"},     {'p', "\u2750"},
    {'q', "\u2751"},  {'r', "\u2752"},     {'u', "\u25C6"},  {'v', "\u2756"},     {'x', "\u2612"},
    {0xA7, "\u25AA"}, {0xA8, "\u25FB"},    {0xAB, "\u2605"}, {0xD8, "\u27A2"},    {0xDF, "\u2190"},
    {0xE0, "\u2192"}, {0xE1, "\u2191"},    {0xE2, "\u2193"}, {0xE7, "\u2190"},    {0xE8, "\u2794"},
    {0xF0, "\u21E8"}, {0xF3, "\u21D4"},    {0xFB, "\u2717"}, {0xFC, "\u2713"},    {0xFD, "\u2612"},
    {0xFE, "\u2611"},
};

// Some programs write the letters as U+F000 and more. 0 for what is no letter of the font.
int CodeOf(std::string_view letter) {
    // "§", the bytes C2 A7, gives 2 << 6 | 0x27 = 0xA7, and U+F0A7 gives the same once 0xF000 is
    // taken off. Other letters of three bytes get a number that the table lacks: U+20AC becomes
    // negative.
    constexpr int kPrivate = 0xF000;
    const auto bits = [&](std::size_t at) { return letter[at] & 0x3F; };
    switch (letter.size()) {
    case 1:
        return letter[0];
    case 2:
        return (letter[0] & 0x1F) << 6 | bits(1);
    case 3:
        return ((letter[0] & 0x0F) << 12 | bits(1) << 6 | bits(2)) - kPrivate;
    default:
        return 0;
    }
}

} // namespace

bool IsInWingdings(const Node& element, bool isAround) {
    constexpr std::string_view kName = "wingdings";
    const std::string style = ";" + Varnu::AsciiText::Lower(element.Get("style"));
    std::string font = Varnu::AsciiText::Lower(element.Get("face"));
    // The last of several equal properties counts, and a font-family goes before a font wherever
    // the two stand. Either goes before the face attribute.
    for (const std::string_view property : {";font:", ";font-family:"}) {
        if (const std::size_t found = style.rfind(property); found != style.npos)
            font = style.substr(found + property.size());
    }
    // This still holds whatever follows in the style, so only its beginning is compared.
    const std::string_view first = Trim(font, "\"' ");
    // "Wingdings 2" has other signs.
    return first.empty() ? isAround
                         : first.starts_with(kName) && !first.substr(kName.size()).starts_with(' ');
}

void ForgetWingdings(Node& element) {
    for (auto& [name, value] : element.attributes) {
        if (IsOneOf(name, {"face", "style"}))
            boost::ireplace_all(value, "wingdings", "inherit", std::locale::classic());
    }
}

std::string ReadWingdings(std::string_view letters) {
    std::string text;
    for (std::size_t begin = 0, end; begin < letters.size(); begin = end) {
        end = begin + 1;
        // Bytes of the form 10xxxxxx continue a UTF-8 character, so each turn takes a whole one.
        // What has no sign is copied as it is.
        while (end < letters.size() && (letters[end] & 0xC0) == 0x80)
            ++end;
        const std::string_view letter = letters.substr(begin, end - begin);
        const auto* const sign = std::ranges::find(kSigns, CodeOf(letter), &Sign::code);
        text += sign == std::end(kSigns) ? letter : sign->text;
    }
    return text;
}

} // namespace Quote
