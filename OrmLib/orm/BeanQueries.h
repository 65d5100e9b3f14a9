#pragma once

#include "OrmLib/orm/BeanPointer.h"

namespace ZQ::ORM {

// Appends a handle for each row of a bound statement, or leaves `out` as it was when one fails.
template <class T>
struct BeanQueryForConditionT {
    // The session may hold a bean for the key of a row already. That one is given, if it is to be kept;
    // otherwise the row's new bean takes its place.
    static void Run(const boost::shared_ptr<CDatabaseConnection>& connection,
                    const boost::shared_ptr<IStatementBindRaw>& statement, std::vector<BeanPointerT<T>>& out,
                    bool keepHeld = false) {
        if (!connection->Query(statement))
            return;
        TableMetaAssignInfoVisitor visitor(dynamic_cast<IStatementAssignRow&>(*statement));
        BeanEventManagerImpl<T> session(connection);
        const std::size_t before = out.size();
        try {
            do {
                const auto bean = boost::make_shared<T>();
                VisitColumns(*bean, visitor);
                const auto held = keepHeld ? session.FromCache(*bean) : nullptr;
                out.emplace_back(held ? held : bean, connection, true);
                if (held)
                    continue;
                CallBeanOnBeanLoaded<T>::Do(connection, *bean);
                session.GotBean(bean);
            } while (connection->Query(statement));
        } catch (...) {
            while (out.size() > before)
                out.pop_back();
            throw;
        }
    }
};

// Appends a handle for each row of the table. Beans that the session holds are given as they are.
template <class T>
struct BeanQueryAllT {
    static void Run(const boost::shared_ptr<CDatabaseConnection>& connection,
                    std::vector<BeanPointerT<T>>& out) {
        const CTableMetaInfo& table = connection->Database()->template GetTableInfo<T>();
        static const sql_context_t sql{table.CreateQueryAllSql(false), {}};
        const auto statement =
            DatabaseFactory::CreateStatementBindAndAssign(connection, sql.m_sql, sql.m_bind_names);
        BeanQueryForConditionT<T>::Run(connection, statement, out, true);
    }
};

} // namespace ZQ::ORM
