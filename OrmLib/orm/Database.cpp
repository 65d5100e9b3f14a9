#include "OrmLib/orm/Database.h"

#include "OrmLib/orm/DatabaseFactory.h"

namespace ZQ::ORM {

CDatabase::~CDatabase() {
    if (m_connection)
        m_connection->ForgetDatabase();
}

void CDatabase::Open(const std::string& path, bool readOnly) {
    __Connection()->Open(path, readOnly);
}

void CDatabase::Close() {
    if (!m_connection)
        return;
    m_connection->Close();
    m_connection->ForgetDatabase();
    m_connection.reset();
}

void CDatabase::Interrupt() {
    __Connection()->Interrupt();
}

void CDatabase::CreateModel() {
    for (const auto& [name, table] : m_tables) {
        ExecuteSql(table.CreateCreateTableSql());
        for (const std::string& sql : table.CreateTableIndexSql())
            ExecuteSql(sql);
    }
}

int CDatabase::BeginTransaction() {
    return __Connection()->BeginTransaction();
}

int CDatabase::CommitTransaction() {
    return __Connection()->CommitTransaction();
}

int CDatabase::RollbackTransaction() {
    return __Connection()->RollbackTransaction();
}

std::string CDatabase::GetTransactionError() {
    return __Connection()->GetTransactionError();
}

bool CDatabase::QueryDatabaseVersion(int* version) {
    return __Connection()->QueryDatabaseVersion(version);
}

bool CDatabase::SetDatabaseVersion(int version) {
    return __Connection()->SetDatabaseVersion(version);
}

void CDatabase::ExecuteSql(const std::string& sql) {
    __Connection()->ExecuteSql(sql);
}

// A database that isn't open has a closed connection, which answers for it.
const boost::shared_ptr<CDatabaseConnection>& CDatabase::__Connection() {
    if (!m_connection)
        m_connection = DatabaseFactory::CreateConnection(this);
    return m_connection;
}

} // namespace ZQ::ORM
