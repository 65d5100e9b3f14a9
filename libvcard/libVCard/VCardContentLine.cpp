#include "libvcard/libVCard/Additions.h"
#include "libvcard/libVCard/VCard4.h"
#include "libvcard/libVCard/VCardRFCMethods.h"

#include "DllUIWrapper/helper/format/ContentLineText.h"
#include "libvcard/libVCard/Charset.h"

#include <boost/algorithm/string/case_conv.hpp>
#include <boost/algorithm/string/join.hpp>
#include <boost/algorithm/string/predicate.hpp>

#include <algorithm>
#include <charconv>
#include <string_view>
#include <utility>

namespace lvc4 {

using ContentLine = VCard4::ContentLine;

namespace {

std::vector<std::string> Split(const std::string& text, char delimiter) {
    std::vector<std::string> tokens;
    return lvc4a::string::split(text, delimiter, tokens);
}

bool HasXNamePrefix(const std::string& name) {
    return name.size() >= 2 && (name[0] == 'X' || name[0] == 'x') && name[1] == '-';
}

bool IsNumber(const std::string& text) {
    return lvc4a::string::conformsToCharacterSet(text, "0123456789");
}

// Keeps a text on one line, and drops the backslashes with which some programs escape a colon. What comes out
// reads back as it is.
std::string ToOneLine(const std::string& text) {
    std::string line;
    line.reserve(text.size());
    bool escaped = false; // the next character, by a backslash
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\r' && text.compare(i, 2, "\r\n") == 0)
            continue;
        if (text[i] == '\r' || text[i] == '\n') {
            line += escaped ? "n" : "\\n";
            escaped = false;
            continue;
        }
        if (text[i] == ':' && escaped)
            line.pop_back();
        line += text[i];
        escaped = text[i] == '\\' && !escaped;
    }
    return line;
}

// Takes the quoted-printable encoding off a value that is on one line already.
std::string DecodeQuotedPrintable(std::string_view value) {
    std::string text;
    while (!value.empty()) {
        unsigned char byte = 0;
        const char* const code = value.data() + 1;
        const bool isCode = value.front() == '=' && value.size() > 2;
        std::size_t length = 3;
        if (isCode && std::from_chars(code, code + 2, byte, 16).ptr == code + 2) {
            text += static_cast<char>(byte);
        } else if (!isCode || value.substr(1, 2) != "\\n") { // with which a line goes on
            text += value.front();
            length = 1;
        }
        value.remove_prefix(length);
    }
    return text;
}

// The first colon outside quotes and not escaped.
std::size_t FindColon(const std::string& line) {
    std::size_t from = 0;
    while (true) {
        const std::size_t at = Varnu::ContentLineText::Find(std::string_view(line).substr(from), ':');
        if (at == line.npos)
            return at;
        if (from + at == 0 || line[from + at - 1] != '\\')
            return from + at;
        from += at + 1;
    }
}

} // namespace

ContentLine::ContentLine(const std::string& text) {
    const std::size_t colon = FindColon(text);
    if (colon == text.npos)
        return;
    const std::size_t end = text.find_last_not_of("\r\n");
    m_value = ToOneLine(text.substr(colon + 1, end - colon));
    ReadHead(text.substr(0, colon));
    DecodeValue();
}

ContentLine::ContentLine(PropertyType type, const std::string& value, const std::string& customName,
                         bool customNameIsX)
    : m_value(ToOneLine(value))
    , m_customName(customName)
    , m_type(type)
    , m_customNameIsX(customNameIsX) {}

void ContentLine::ReadHead(const std::string& head) {
    const auto pieces = Split(head, ';');
    if (pieces.empty())
        return;
    std::string name = pieces[0];
    if (const std::size_t dot = name.find('.'); dot != name.npos && name.find('=') == name.npos) {
        m_group = name.substr(0, dot);
        name.erase(0, dot + 1);
    }
    std::for_each(pieces.begin() + 1, pieces.end(),
                  [this](const std::string& piece) { ReadParameter(piece); });
    m_type = enumFromPropertyType(name);
    if (m_type == PropertyType::CUSTOM) {
        m_customName = name;
        m_customNameIsX = HasXNamePrefix(name);
    }
}

void ContentLine::ReadParameter(const std::string& text) {
    const auto parts = Split(text, '=');
    if (parts.size() != 2) {
        if (!text.empty())
            m_otherParameters.push_back(text);
        return;
    }
    const ParameterType type = enumFromParameterType(parts[0]);
    if (type == ParameterType::INVALID_PARAMETER) {
        const bool isX = HasXNamePrefix(parts[0]);
        m_customParameters.push_back(
            {isX ? parts[0] : boost::to_upper_copy(parts[0], std::locale::classic()), parts[1], isX});
        return;
    }
    std::string& value = m_parameters[type];
    if (!value.empty())
        m_otherParameters.push_back(stringFromParameterType(type) + "=" + value);
    value = parts[1];
}

// vCard 2.1 encodes what isn't ASCII; version 4.0 is UTF-8 throughout.
void ContentLine::DecodeValue() {
    const auto isEncoding = [](const std::string& text) { return boost::iequals(text, "QUOTED-PRINTABLE"); };
    const bool isEncoded =
        isEncoding(valueForCustomParameter("ENCODING")) || std::ranges::any_of(m_otherParameters, isEncoding);
    const auto text =
        ToUtf8(isEncoded ? DecodeQuotedPrintable(m_value) : m_value, valueForCustomParameter("CHARSET"));
    if (!text) // it stays as it came, with what says how to read it
        return;
    if (*text != m_value)
        m_value = ToOneLine(*text);
    std::erase_if(m_otherParameters, isEncoding);
    std::erase_if(m_customParameters, [&](const CustomParameter& parameter) {
        return (parameter.name == "ENCODING" && isEncoded) || parameter.name == "CHARSET";
    });
}

std::string ContentLine::ToText(bool stored) const {
    std::vector<std::string> parameters = m_otherParameters;
    for (const auto& [type, value] : m_parameters)
        if (!value.empty())
            parameters.push_back(stringFromParameterType(type) + "=" + value);
    for (const CustomParameter& parameter : m_customParameters)
        if (!parameter.name.empty() && !parameter.value.empty())
            parameters.push_back(parameter.name + "=" + parameter.value);
    return (m_group.empty() ? "" : m_group + ".") + propertyName() +
           (stored || !parameters.empty() ? ";" : "") + boost::join(parameters, ";") + ":" + m_value;
}

std::string ContentLine::propertyName() const {
    return m_type == PropertyType::CUSTOM ? m_customName : stringFromPropertyType(m_type);
}

std::string ContentLine::valueForParameter(ParameterType type) const {
    const auto parameter = m_parameters.find(type);
    return parameter == m_parameters.end() ? "" : parameter->second;
}

std::string ContentLine::valueForCustomParameter(const std::string& name) const {
    const auto parameter = std::ranges::find(m_customParameters, name, &CustomParameter::name);
    return parameter == m_customParameters.end() ? "" : parameter->value;
}

bool ContentLine::hasCustomParameter(const std::string& name) const {
    return std::ranges::find(m_customParameters, name, &CustomParameter::name) != m_customParameters.end();
}

void ContentLine::addParameter(ParameterType type, const std::string& value) {
    if (type == ParameterType::INVALID_PARAMETER)
        return;
    std::erase_if(m_otherParameters, [name = stringFromParameterType(type) + "="](const std::string& text) {
        return text.starts_with(name);
    });
    m_parameters[type] = value;
}

void ContentLine::addCustomParameter(const std::string& name, const std::string& value, bool isX) {
    const auto parameter = std::ranges::find(m_customParameters, name, &CustomParameter::name);
    if (parameter == m_customParameters.end())
        m_customParameters.push_back({name, value, isX});
    else
        parameter->value = value;
}

bool ContentLine::setPropertyValue(const std::string& value) {
    std::string old = std::exchange(m_value, ToOneLine(value));
    if (validatePropertyAndValueIfRequired())
        return true;
    m_value = std::move(old);
    return false;
}

bool ContentLine::validate() const {
    const bool groupIsName = std::ranges::all_of(m_group, [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-';
    });
    return groupIsName && validateParameters() && validatePropertyAndValueIfRequired();
}

bool ContentLine::validateParameters() const {
    const auto passes = [this](ParameterType type, auto&& check) {
        const std::string value = valueForParameter(type);
        return value.empty() || check(value);
    };
    return std::ranges::all_of(m_customParameters,
                               [](const CustomParameter& p) { return p.isX == HasXNamePrefix(p.name); }) &&
           passes(ParameterType::LANGUAGE, isValidLanguageTag) && passes(ParameterType::PID, isValidFloat) &&
           passes(ParameterType::PREF,
                  [](const std::string& value) {
                      return IsNumber(value) && (value.size() < 3 || value == "100");
                  }) &&
           passes(ParameterType::GEO, [](const std::string& value) {
               return value.size() >= 3 && value.front() == '"' && value.back() == '"';
           });
}

bool ContentLine::validatePropertyAndValueIfRequired() const {
    if (propertyName().empty() || m_value.empty())
        return false;
    const std::string valueType = valueForParameter(ParameterType::VALUE);
    switch (m_type) {
    case PropertyType::CUSTOM:
        return m_customNameIsX == HasXNamePrefix(m_customName);
    case PropertyType::N:
        return Split(m_value, ';').size() <= 5;
    case PropertyType::BDAY:
    case PropertyType::ANNIVERSARY:
        return valueType == "text" || isValidDateAndOrTime(m_value);
    case PropertyType::GENDER:
        return std::string_view("FMNOU").find(m_value[0]) != std::string_view::npos &&
               (m_value.size() == 1 || m_value[1] == ';');
    case PropertyType::LANG:
        return isValidLanguageTag(m_value);
    case PropertyType::TZ:
        return !boost::iequals(valueType, "utc-offset") || isValidUTCOffset(m_value);
    case PropertyType::REV:
        return isValidTimestamp(m_value);
    case PropertyType::CLIENTPIDMAP: {
        const auto pieces = Split(m_value, ';');
        return pieces.size() == 2 && IsNumber(pieces[0]);
    }
    default:
        return true;
    }
}

} // namespace lvc4
