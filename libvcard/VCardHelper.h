#pragma once

#include "libvcard/libVCard/VCard4.h"

#include <string>
#include <vector>

// The kinds of addresses and numbers that the contact forms offer, and the ids of their texts.
namespace EmailSpace {
enum emailAddrType_t : int { email_normal, email_private, email_work, email_default };
inline const std::vector<std::string> emailAddrTypeNameList = {
    "EMail Address", "Private Email Address", "Business Email Address", "Default Email Address"};
} // namespace EmailSpace

namespace TelePhoneSpace {
enum telephoneType_t : int { phone_normal, phone_private, phone_work, phone_fax, phone_home, phone_default };
inline const std::vector<std::string> telephoneTypeNameList = {
    "Person Telephone number", "Person private phone number", "Person work phone number",
    "Person work fax number",  "Person home phone number",    "Person default phone number"};
} // namespace TelePhoneSpace

// Single properties of a card. FN, NICKNAME, TITLE, ROLE and NOTE are given and taken as a person reads them,
// the others as written.
class CVCardHelper {
public:
    // The first line of the property; false, with `line` as it was, when there is none.
    static bool GetPropertyLine(const lvc4::VCard4& card, lvc4::VCard4::PropertyType type,
                                lvc4::VCard4::ContentLine& line);
    static std::string GetPropertyValue(const lvc4::VCard4& card, lvc4::VCard4::PropertyType type);
    static std::vector<std::string> GetPropertyValues(const lvc4::VCard4& card,
                                                      lvc4::VCard4::PropertyType type);

    // Changes what GetPropertyValue gives; further lines of the property stay. An empty value removes the
    // line. False when the card doesn't hold the value: then it is as it was, unless the value is empty.
    static bool SetPropertyValue(lvc4::VCard4& card, lvc4::VCard4::PropertyType type,
                                 const std::string& value, const std::string& valueType);

    // The fields of N, ORG or ADR, as a person reads them. To change some of them, change those of what the
    // card holds and set them all.
    static std::vector<std::string> GetPropertyFields(const lvc4::VCard4& card,
                                                      lvc4::VCard4::PropertyType type);
    static bool SetPropertyFields(lvc4::VCard4& card, lvc4::VCard4::PropertyType type,
                                  const std::vector<std::string>& fields);
};
