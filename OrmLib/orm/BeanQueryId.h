#pragma once

#include "OrmLib/orm/BeanHooks.h"
#include "OrmLib/orm/DatabaseError.h"
#include "OrmLib/orm/DatabaseFactory.h"
#include "OrmLib/session/BeanEventManager.h"

#include <boost/make_shared.hpp>

namespace ZQ::ORM {

// Loads a bean by its primary key: the one that the session holds, or the row's values into `bean`. False
// when there is no such row.
template <class T>
struct BeanQueryIdT {
    template <class K>
    static bool Run(const boost::shared_ptr<CDatabaseConnection>& connection, boost::shared_ptr<T>& bean,
                    const K& key) {
        BeanEventManagerImpl<T> session(connection);
        if (const auto cached = session.FromCache(key)) {
            bean = cached;
            return true;
        }
        const CTableMetaInfo& table = connection->Database()->template GetTableInfo<T>();
        static const sql_context_t sql = table.CreateQueryByIdSql();
        if (sql.m_bind_names.size() != 1)
            throw CDatabaseError("Table Key not =1");
        const auto statement =
            DatabaseFactory::CreateStatementBindAndAssign(connection, sql.m_sql, sql.m_bind_names);
        statement->Bind(sql.m_bind_names.front(), key);
        if (!connection->Query(statement))
            return false;
        TableMetaAssignInfoVisitor visitor(dynamic_cast<IStatementAssignRow&>(*statement));
        VisitColumns(*bean, visitor);
        CallBeanOnBeanLoaded<T>::Do(connection, *bean);
        session.GotBean(bean);
        return true;
    }
};

} // namespace ZQ::ORM
