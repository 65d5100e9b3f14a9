#pragma once

#include "OrmLib/orm/BeanRegistry.h"
#include "OrmLib/orm/DatabaseFactory.h"
#include "OrmLib/session/BeanEventManager.h"

namespace ZQ::ORM {

// Runs the statement with the columns of the bean.
template <class T>
void RunBeanStatement(const boost::shared_ptr<CDatabaseConnection>& connection, const sql_context_t& sql,
                      T& bean) {
    const auto statement = DatabaseFactory::CreateStatementBind(connection, sql.m_sql, sql.m_bind_names);
    TableMetaBindInfoVisitor visitor(*statement);
    VisitColumns(bean, visitor);
    connection->ExecuteSql(statement);
}

// Each writes one bean to its table, without hooks. The SQL text is made once for a bean class, on whichever
// thread comes first.

template <class T>
struct BeanInserterT {
    static void Run(const boost::shared_ptr<CDatabaseConnection>& connection, T& bean) {
        const CTableMetaInfo& table = connection->Database()->template GetTableInfo<T>();
        static const sql_context_t sql = table.CreateInsertSql();
        RunBeanStatement(connection, sql, bean);
        if (table.HasAutoIncKey()) {
            TableColumnAssignHelper visitor(table.GetAutoIncKeyColumn(), connection->GetLatestUpdateId());
            VisitColumns(bean, visitor);
        }
        BeanEventManagerImpl<T>(connection).DeleteBean(bean);
    }
};

template <class T>
struct BeanUpdaterT {
    static void Run(const boost::shared_ptr<CDatabaseConnection>& connection, T& bean) {
        const CTableMetaInfo& table = connection->Database()->template GetTableInfo<T>();
        static const sql_context_t sql = table.CreateUpdateSql();
        RunBeanStatement(connection, sql, bean);
        BeanEventManagerImpl<T>(connection).DeleteBean(bean);
    }
};

template <class T>
struct BeanDeleterT {
    static void Run(const boost::shared_ptr<CDatabaseConnection>& connection, T& bean) {
        const CTableMetaInfo& table = connection->Database()->template GetTableInfo<T>();
        static const sql_context_t sql = table.CreateDeleteSql();
        RunBeanStatement(connection, sql, bean);
        BeanEventManagerImpl<T>(connection).DeleteBean(bean);
    }
};

} // namespace ZQ::ORM
