#pragma once

#include <string>

// Whether a text has the form of a value type of vCard 4.0 (RFC 6350, section 4). Lenient about dates: month
// 0 and any year that ends in a multiple of 4 as a leap year pass.
namespace lvc4 {

bool isValidDate(const std::string& text);
bool isValidTime(const std::string& text);
bool isValidUTCOffset(const std::string& text);
bool isValidDateTime(const std::string& text); // without a zone
bool isValidDateAndOrTime(const std::string& text);
bool isValidTimestamp(const std::string& text);
bool isValidBoolean(const std::string& text);
bool isValidInteger(const std::string& text); // or several with commas between them
bool isValidFloat(const std::string& text);   // likewise
bool isValidLanguageTag(const std::string& text);

} // namespace lvc4
