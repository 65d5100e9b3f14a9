#include "libvcard/VCardHelper.h"

#include "DllUIWrapper/helper/format/ContentLineText.h"

#include <algorithm>

using lvc4::VCard4;
using Varnu::ContentLineText;
using PropertyType = VCard4::PropertyType;

namespace {

bool IsText(PropertyType type) {
    return type == PropertyType::FN || type == PropertyType::NICKNAME || type == PropertyType::TITLE ||
           type == PropertyType::ROLE || type == PropertyType::NOTE;
}

std::string ToText(PropertyType type, const std::string& written) {
    return IsText(type) ? ContentLineText::Unescape(written) : written;
}

// What was written stays when it reads the same, for it may say more: "a,b" is a list, "a\,b" is not.
std::string ToWritten(const std::string& text, const std::string& written) {
    return ContentLineText::Unescape(written) == text ? written : ContentLineText::Escape(text);
}

std::vector<std::string> SplitFields(const std::string& written) {
    std::vector<std::string> fields(1);
    for (std::size_t i = 0; i < written.size(); ++i) {
        if (written[i] == ';') {
            fields.emplace_back();
            continue;
        }
        fields.back() += written[i];
        if (written[i] == '\\' && i + 1 < written.size())
            fields.back() += written[++i];
    }
    return fields;
}

bool SetFirstLine(VCard4& card, PropertyType type, const std::string& written, const std::string& valueType) {
    auto lines = card.contentLinesForProperty(type);
    if (lines.empty())
        lines.emplace_back(type, "", "", false);
    if (written.empty()) {
        lines.erase(lines.begin());
    } else {
        if (!valueType.empty())
            lines[0].addParameter(VCard4::ParameterType::VALUE, valueType);
        if (!lines[0].setPropertyValue(written) || !lines[0].validate())
            return false;
    }
    card.removeContentLinesWithProperty(type, "");
    for (const auto& line : lines)
        card.addContentLine(line);
    return !written.empty();
}

} // namespace

bool CVCardHelper::GetPropertyLine(const VCard4& card, PropertyType type, VCard4::ContentLine& line) {
    const auto lines = card.contentLinesForProperty(type);
    if (lines.empty())
        return false;
    line = lines.front();
    return true;
}

std::string CVCardHelper::GetPropertyValue(const VCard4& card, PropertyType type) {
    const auto lines = card.contentLinesForProperty(type);
    return lines.empty() ? "" : ToText(type, lines.front().propertyValue());
}

std::vector<std::string> CVCardHelper::GetPropertyValues(const VCard4& card, PropertyType type) {
    std::vector<std::string> values;
    for (const auto& line : card.contentLinesForProperty(type))
        values.push_back(ToText(type, line.propertyValue()));
    return values;
}

bool CVCardHelper::SetPropertyValue(VCard4& card, PropertyType type, const std::string& value,
                                    const std::string& valueType) {
    const auto lines = card.contentLinesForProperty(type);
    const std::string old = lines.empty() ? "" : lines.front().propertyValue();
    return SetFirstLine(card, type, IsText(type) ? ToWritten(value, old) : value, valueType);
}

std::vector<std::string> CVCardHelper::GetPropertyFields(const VCard4& card, PropertyType type) {
    auto fields = SplitFields(GetPropertyValue(card, type));
    std::ranges::transform(fields, fields.begin(), ContentLineText::Unescape);
    return fields;
}

bool CVCardHelper::SetPropertyFields(VCard4& card, PropertyType type,
                                     const std::vector<std::string>& fields) {
    const auto old = SplitFields(GetPropertyValue(card, type));
    std::string written;
    for (std::size_t i = 0; i < fields.size(); ++i)
        written += (i ? ";" : "") + ToWritten(fields[i], i < old.size() ? old[i] : "");
    return SetFirstLine(card, type, written, "");
}
