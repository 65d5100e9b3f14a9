#pragma once

#include "OrmLib/orm/DatabaseConnection.h"

#include <vector>

struct sqlite3;
struct sqlite3_stmt;

class CSqlite3Connection : public ZQ::ORM::CDatabaseConnection {
public:
    using CDatabaseConnection::CDatabaseConnection;
    ~CSqlite3Connection() override;

    void Open(const std::string& path, bool readOnly) override;
    void Close() override;

    void ExecuteSql(const std::string& sql) override;
    void ExecuteSql(const boost::shared_ptr<ZQ::ORM::IStatementBindRaw>& statement) override;
    long long GetLatestUpdateId() override;
    bool Query(const boost::shared_ptr<ZQ::ORM::IStatementBindRaw>& statement) override;

    int BeginTransaction() override;
    int CommitTransaction() override;
    int RollbackTransaction() override;
    const std::string& GetTransactionError() const override { return m_transactionError; }

    bool QueryDatabaseVersion(int* version) override;
    bool SetDatabaseVersion(int version) override;

    // Prepares the first statement of the text, or takes one that has been prepared before. It is given back
    // with ReleaseStatement.
    sqlite3_stmt* CreateSqlite3Statement(const std::string& sql);
    void ReleaseStatement(sqlite3_stmt* statement);
    int ExecuteStatement(sqlite3_stmt* statement);

private:
    void __CloseHandle();
    int __Transaction(const char* sql);
    void __RequireTransaction() const;

    sqlite3* m_handle = nullptr;
    std::vector<sqlite3_stmt*> m_idle; // prepared and not in use, the latest last
    bool m_inTransaction = false;
    std::string m_transactionError;
};
