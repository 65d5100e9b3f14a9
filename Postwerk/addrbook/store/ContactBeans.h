#pragma once

#include <string>

namespace ZQ::ORM {
class IColumnVisitor;
}

// The rows of an account's "contact.db". They refer to each other by value only: the managers keep the tables
// in step. Texts are UTF-8.
namespace Varnu::PluginNS::EMailNS {

struct CContactPersonBean {
    static const char* GetClassName() { return "contactPersonBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    int m_personId = 0;
    std::string m_name;
    std::string m_nickName;
    std::string m_extInfo; // the person's vCard
    int m_groupId = 0;
};

// One address of a person.
struct CContactPersonLinkBean {
    static const char* GetClassName() { return "contactPersonLinkBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    int recordId = 0;
    int m_personId = 0;
    std::string m_address;
};

// An address that was taken from a person, or stopped being their default one, and when.
struct CContactFormerAddressBean {
    static const char* GetClassName() { return "contactFormerAddressBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    int recordId = 0;
    std::string m_address;
    int m_date = 0;
};

// A named list of addresses.
struct CContactLabelBean {
    static const char* GetClassName() { return "contactLabelBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    int m_labelId = 0;
    std::string m_title;
};

// One address of a label.
struct CContactLabelLinkBean {
    static const char* GetClassName() { return "contactLabelLinkBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    int recordId = 0;
    std::string m_address;
    int m_labelId = 0;
};

// A section of persons.
struct CContactGroupBean {
    static const char* GetClassName() { return "contactGroupBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    int m_groupId = 0;
    std::string m_groupName;
    int m_groupType = 0;
};

} // namespace Varnu::PluginNS::EMailNS
