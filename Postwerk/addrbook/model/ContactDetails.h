#pragma once

#include "libvcard/libVCard/VCard4.h"

#include <array>
#include <string>

namespace Varnu::PluginNS {

class CContactPerson;

// What the windows show of a person's vCard, as a person reads it. UTF-8.
struct contact_details_t {
    static constexpr int kRows = 4;

    // An address or a number; its type is an emailAddrType_t or a telephoneType_t.
    struct row_t {
        std::string value;
        int type = 0;
        bool isDefault = false;

        bool operator==(const row_t&) const = default;
    };
    using rows_t = std::array<row_t, kRows>;

    std::string familyName, firstName, nickName;
    std::string gender; // "M", "F", or empty for all else
    std::string birthday, company, department, title;
    rows_t emails, phones;
    std::string country, province, city, postcode, street;
    std::string note;
};

// A person's vCard while it is looked at or edited. Writing changes what differs from the details that were
// read, and keeps all else as it is: further lines, fields and parameters, and what this program can't read.
class CContactCardText {
public:
    CContactCardText() = default;
    explicit CContactCardText(const CContactPerson& person);

    // What the card lacks of name, nickname and addresses comes from the person.
    const contact_details_t& GetDetails() const { return m_details; }
    std::string Write(const contact_details_t& details) const;

private:
    lvc4::VCard4 m_card;
    contact_details_t m_details;
};

// By which to write to a person who has any: the one that is marked as the default, or else the first
// of the card.
std::string DefaultAddress(const CContactPerson& person);

} // namespace Varnu::PluginNS
