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
        if (const auto cached = BeanEventManagerImpl<T>::FromCache(connection, key)) {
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
        BeanEventManagerImpl<T>::GotBean(connection, bean);
        return true;
    }
};

// Appends a new bean for each row of a bound statement. In a session they replace the beans of the same keys.
template <class T>
struct BeanQueryForConditionT {
    static void Run(const boost::shared_ptr<CDatabaseConnection>& connection,
                    const boost::shared_ptr<IStatementBindRaw>& statement,
                    std::vector<boost::shared_ptr<T>>& out) {
        TableMetaAssignInfoVisitor visitor(dynamic_cast<IStatementAssignRow&>(*statement));
        while (connection->Query(statement)) {
            const auto& bean = out.emplace_back(boost::make_shared<T>());
            VisitColumns(*bean, visitor);
            CallBeanOnBeanLoaded<T>::Do(connection, *bean);
            BeanEventManagerImpl<T>::GotBean(connection, bean);
        }
    }
};

// Appends a bean for each row of the table: the one that the session holds, or a new one.
template <class T>
struct BeanQueryAllT {
    static void Run(const boost::shared_ptr<CDatabaseConnection>& connection,
                    std::vector<boost::shared_ptr<T>>& out) {
        const CTableMetaInfo& table = connection->Database()->template GetTableInfo<T>();
        static const sql_context_t sql{table.CreateQueryAllSql(false), {}};
        const auto statement =
            DatabaseFactory::CreateStatementBindAndAssign(connection, sql.m_sql, sql.m_bind_names);
        TableMetaAssignInfoVisitor visitor(dynamic_cast<IStatementAssignRow&>(*statement));
        while (connection->Query(statement)) {
            auto bean = boost::make_shared<T>();
            VisitColumns(*bean, visitor);
            if constexpr (SessionBean<T>)
                if (const auto cached = BeanEventManagerImpl<T>::FromCache(connection, bean->SessionKey())) {
                    out.push_back(cached);
                    continue;
                }
            out.push_back(bean);
            CallBeanOnBeanLoaded<T>::Do(connection, *bean);
            BeanEventManagerImpl<T>::GotBean(connection, bean);
        }
    }
};

} // namespace ZQ::ORM
