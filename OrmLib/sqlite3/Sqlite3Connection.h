#pragma once

#include "OrmLib/orm/DatabaseConnection.h"

#include <memory>
#include <vector>

class CSqlite3Checkpoints;
class CSqlite3Statement;
struct sqlite3;

class CSqlite3Connection : public ZQ::ORM::CDatabaseConnection {
public:
    explicit CSqlite3Connection(ZQ::ORM::CBeanRegistry* database);
    ~CSqlite3Connection() override;

    void Open(const std::string& path, bool readOnly) override;
    void Close() override;
    void Interrupt() override;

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

    // Prepares the text, or takes the statement that was kept of an earlier use.
    std::unique_ptr<CSqlite3Statement> CreateSqlite3Statement(const std::string& sql);
    void KeepStatement(std::unique_ptr<CSqlite3Statement> statement);
    int ExecuteStatement(CSqlite3Statement& statement);

private:
    void __OpenWithoutRoom(const std::string& path);
    void __OpenHandle(const std::string& name, int mode, const char* fileSystem = nullptr);
    void __CloseHandle();
    int __Transaction(const char* sql);
    std::string __TakeError();
    void __RequireTransaction() const;

    sqlite3* m_handle = nullptr;
    std::unique_ptr<CSqlite3Checkpoints> m_checkpoints;     // of a writer
    std::vector<std::unique_ptr<CSqlite3Statement>> m_idle; // the latest last
    bool m_inTransaction = false;
    std::string m_transactionError;
};
