#include "libvcard/libVCard/VCard4.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/ContentLineText.h"

#include <boost/algorithm/string/predicate.hpp>

#include <algorithm>
#include <map>
#include <set>

namespace lvc4 {

using PropertyType = VCard4::PropertyType;
using ParameterType = VCard4::ParameterType;

namespace {

constexpr const char* kPropertyNames[] = {
    "",       "SOURCE",       "KIND",       "FN",    "N",      "NICKNAME",  "PHOTO",
    "BDAY",   "ANNIVERSARY",  "GENDER",     "ADR",   "TEL",    "EMAIL",     "IMPP",
    "LANG",   "TZ",           "GEO",        "TITLE", "ROLE",   "LOGO",      "ORG",
    "MEMBER", "RELATED",      "CATEGORIES", "NOTE",  "PRODID", "REV",       "SOUND",
    "UID",    "CLIENTPIDMAP", "URL",        "KEY",   "FBURL",  "CALADRURI", "CALURI"};
constexpr const char* kParameterNames[] = {"LANGUAGE",  "VALUE",    "PREF",    "ALTID", "PID", "TYPE",
                                           "MEDIATYPE", "CALSCALE", "SORT-AS", "GEO",   "TZ"};

// Some programs write all names small.
bool IsSame(std::string_view a, std::string_view b) {
    return std::ranges::equal(
        a, b, [](char x, char y) { return Varnu::AsciiText::Lower(x) == Varnu::AsciiText::Lower(y); });
}

template <class Type, std::size_t count>
Type TypeOf(const char* const (&names)[count], const std::string& name, Type unknown) {
    const auto found = std::ranges::find_if(names, [&](const char* other) { return IsSame(name, other); });
    return found == std::end(names) ? unknown : static_cast<Type>(found - names);
}

template <class Type, std::size_t count>
std::string NameOf(const char* const (&names)[count], Type type) {
    const auto index = static_cast<std::size_t>(type);
    return index < count ? names[index] : "";
}

constexpr std::string_view kFrame[] = {"BEGIN:VCARD", "VERSION:4.0", "VERSION:3.0", "VERSION:2.1",
                                       "END:VCARD"};

// Properties that a card has once at most.
bool IsSingle(PropertyType type) {
    static const std::set<PropertyType> types = {
        PropertyType::KIND,   PropertyType::N,      PropertyType::BDAY, PropertyType::ANNIVERSARY,
        PropertyType::GENDER, PropertyType::PRODID, PropertyType::REV,  PropertyType::UID};
    return types.contains(type);
}

bool IsFrame(std::string_view line) {
    line = line.substr(0, line.find_last_not_of(" \t") + 1);
    return std::ranges::any_of(kFrame, [&](std::string_view frame) { return IsSame(line, frame); });
}

bool BeginsLikeProperty(const std::string& line) {
    const std::size_t end =
        line.find_first_not_of("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-._");
    return end != 0 && end != line.npos && (line[end] == ':' || line[end] == ';');
}

// A day such as 1990-02-28 or --02-28, as vCard 3.0 has it. In version 4.0 it is a text, and so does the
// contact form store it.
bool HasDashedDate(const VCard4::ContentLine& line) {
    const std::string& value = line.propertyValue();
    return (line.property() == PropertyType::BDAY || line.property() == PropertyType::ANNIVERSARY) &&
           ((value.size() >= 10 && value[4] == '-' && value[7] == '-') ||
            (value.size() == 7 && value.starts_with("--") && value[4] == '-'));
}

// In a quoted-printable value "=" at the end of a line means that the next one goes on, whatever that looks
// like.
std::string JoinSoftLineBreaks(std::string_view text) {
    std::string joined;
    for (bool goesOn = false; !text.empty();) {
        const std::string_view whole = text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1);
        const std::string_view line = whole.substr(0, whole.find_last_not_of("\r\n") + 1);
        text.remove_prefix(whole.size());
        goesOn =
            line.ends_with('=') && !boost::istarts_with(text, "END:VCARD", std::locale::classic()) &&
            (goesOn || Varnu::AsciiText::ContainsNoCase(line.substr(0, line.find(':')), "QUOTED-PRINTABLE"));
        joined += goesOn ? line.substr(0, line.size() - 1) : whole;
    }
    return joined;
}

// Pictures, sounds and keys hold no line breaks: some programs fold them with other line ends than the
// card's.
void UnfoldData(std::string& line) {
    const std::string name = line.substr(0, line.find_first_of(";:"));
    const PropertyType type = VCard4::enumFromPropertyType(name.substr(name.find('.') + 1));
    if (type != PropertyType::PHOTO && type != PropertyType::LOGO && type != PropertyType::SOUND &&
        type != PropertyType::KEY)
        return;
    std::string unfolded;
    Varnu::ContentLineReader reader(line, "\n");
    for (std::string part; reader.Next(part);)
        unfolded += (unfolded.empty() || type != PropertyType::KEY ? "" : "\n") + part;
    line = std::move(unfolded);
}

// The lines of a text without those of the frame. What doesn't look like a property belongs to the value
// before it: some programs, and our older cards, have line breaks in values as they are.
std::vector<std::string> ReadLines(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    // The first line end tells what the others are: a single line feed may be one of a value.
    const bool hasReturns = text.substr(0, text.find('\n')).ends_with('\r');
    Varnu::ContentLineReader reader(text, hasReturns ? "\r\n" : "\n");
    std::vector<std::string> lines;
    bool afterProperty = false;
    std::size_t lineBreaks = 1; // before the next line
    for (std::string line; reader.Next(line);) {
        if (line.empty()) {
            ++lineBreaks;
            continue;
        }
        if (IsFrame(line)) {
            afterProperty = false;
        } else if (BeginsLikeProperty(line)) {
            lines.push_back(line);
            afterProperty = true;
        } else if (afterProperty) {
            lines.back().append(lineBreaks, '\n') += line;
        }
        lineBreaks = 1;
    }
    return lines;
}

} // namespace

bool VCard4::loadFromString(const std::string& text) {
    m_lines.clear();
    for (std::string& line : ReadLines(JoinSoftLineBreaks(text))) {
        UnfoldData(line);
        ContentLine content(line);
        if (HasDashedDate(content))
            content.addParameter(ParameterType::VALUE, "text");
        if (content.validate())
            line.clear();
        m_lines.push_back({std::move(content), std::move(line)});
    }
    return !m_lines.empty();
}

bool VCard4::loadFromFile(const std::string& path) {
    const std::string text = Varnu::FileContentHelper::Load(path);
    return !text.empty() && loadFromString(text);
}

std::string VCard4::ToText(bool stored) const {
    std::string text = "BEGIN:VCARD\r\nVERSION:4.0\r\n";
    for (const Line& line : m_lines)
        text += (line.refused.empty() ? line.content.ToText(stored) : line.refused) + "\r\n";
    return text + "END:VCARD";
}

std::vector<std::uint8_t> VCard4::binaryRepresentation() const {
    const std::string text = ToText(false) + "\r\n";
    return {text.begin(), text.end()};
}

bool VCard4::addContentLine(const ContentLine& line) {
    if (!line.validate())
        return false;
    m_lines.push_back({line, ""});
    return true;
}

void VCard4::replaceContentLines(PropertyType type, const std::vector<ContentLine>& lines) {
    std::erase_if(m_lines,
                  [&](const Line& line) { return line.refused.empty() && line.content.property() == type; });
    for (const ContentLine& line : lines)
        addContentLine(line);
}

bool VCard4::hasContentLine(PropertyType type) const {
    return std::ranges::any_of(m_lines, [&](const Line& line) { return line.content.property() == type; });
}

void VCard4::removeAllContentLines() {
    m_lines.clear();
}

void VCard4::removeContentLinesWithProperty(PropertyType type, const std::string& name) {
    std::erase_if(m_lines, [&](const Line& line) {
        return type == PropertyType::CUSTOM ? line.content.propertyName() == name
                                            : line.content.property() == type;
    });
}

std::vector<VCard4::ContentLine> VCard4::contentLinesForProperty(PropertyType type) const {
    std::vector<ContentLine> lines;
    for (const Line& line : m_lines)
        if (line.refused.empty() && line.content.property() == type)
            lines.push_back(line.content);
    return lines;
}

std::vector<VCard4::ContentLine> VCard4::contentLinesForProperty(const std::string& name) const {
    std::vector<ContentLine> lines;
    for (const Line& line : m_lines)
        if (line.refused.empty() && line.content.propertyName() == name)
            lines.push_back(line.content);
    return lines;
}

bool VCard4::validate() const {
    std::map<PropertyType, int> counts;
    for (const Line& line : m_lines) {
        if (!line.refused.empty())
            continue;
        const std::string name = line.content.propertyName();
        const int count = ++counts[line.content.property()];
        if (name == "BEGIN" || name == "END" || name == "VERSION" ||
            (count > 1 && IsSingle(line.content.property())))
            return false;
    }
    return counts.contains(PropertyType::FN);
}

void VCard4::synchronizeWith(const VCard4& other) {
    for (const Line& line : std::vector(other.m_lines)) {
        const PropertyType type = line.content.property();
        if (type == PropertyType::FN || IsSingle(type))
            removeContentLinesWithProperty(type, "");
        m_lines.push_back(line);
    }
}

std::string VCard4::stringFromPropertyType(PropertyType type) {
    return NameOf(kPropertyNames, type);
}

PropertyType VCard4::enumFromPropertyType(const std::string& name) {
    return TypeOf(kPropertyNames, name, PropertyType::CUSTOM);
}

std::string VCard4::stringFromParameterType(ParameterType type) {
    return NameOf(kParameterNames, type);
}

ParameterType VCard4::enumFromParameterType(const std::string& name) {
    return TypeOf(kParameterNames, name, ParameterType::INVALID_PARAMETER);
}

} // namespace lvc4
