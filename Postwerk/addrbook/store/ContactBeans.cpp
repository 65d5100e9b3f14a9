/*
 * Describes each row type to the ORM: every field goes to the visitor under its member's name,
 * which thereby becomes the column's name. Renaming a member therefore changes the table, and the
 * conditions in ContactDBManager must follow.
 */
#include "Postwerk/addrbook/store/ContactBeans.h"

#include "OrmLib/orm/OrmField.h"

namespace Varnu::PluginNS::EMailNS {

using namespace ZQ::ORM;

#define KEY(name) OrmFieldT(#name, name, kPrimaryKey | kAutoIncrement)
#define INDEXED(name) OrmFieldT(#name, name, kIndexed)
#define COLUMN(name) OrmFieldT(#name, name)

void CContactPersonBean::TableMetaInfo(IColumnVisitor& visitor) {
    visitor& KEY(m_personId) & COLUMN(m_name) & COLUMN(m_nickName) & COLUMN(m_extInfo) & COLUMN(m_groupId);
}

void CContactPersonLinkBean::TableMetaInfo(IColumnVisitor& visitor) {
    // Both are looked up: the person to list their addresses, the address to find its person.
    visitor& KEY(recordId) & INDEXED(m_personId) & INDEXED(m_address);
}

void CContactFormerAddressBean::TableMetaInfo(IColumnVisitor& visitor) {
    visitor& KEY(recordId) & COLUMN(m_address) & COLUMN(m_date);
}

void CContactLabelBean::TableMetaInfo(IColumnVisitor& visitor) {
    visitor& KEY(m_labelId) & COLUMN(m_title);
}

void CContactLabelLinkBean::TableMetaInfo(IColumnVisitor& visitor) {
    visitor& KEY(recordId) & INDEXED(m_address) & COLUMN(m_labelId);
}

void CContactGroupBean::TableMetaInfo(IColumnVisitor& visitor) {
    visitor& KEY(m_groupId) & COLUMN(m_groupName) & COLUMN(m_groupType);
}

#undef KEY
#undef INDEXED
#undef COLUMN

} // namespace Varnu::PluginNS::EMailNS
