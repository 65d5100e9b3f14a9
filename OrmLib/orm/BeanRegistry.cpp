#include "OrmLib/orm/BeanRegistry.h"

#include "OrmLib/orm/DatabaseError.h"

namespace ZQ::ORM {

const CTableMetaInfo& CBeanRegistry::__GetTableInfo(const std::string& name) const {
    const auto table = m_tables.find(name);
    if (table == m_tables.end())
        throw CDatabaseError("No Such Bean Class.");
    return table->second;
}

} // namespace ZQ::ORM
