#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace ZQ::ORM {

class CBeanRegistry;
class IStatementBindRaw;

// An open database file, shared by the database object, its queries and its bean handles. One thread at a
// time.
class CDatabaseConnection {
public:
    explicit CDatabaseConnection(CBeanRegistry* database) : m_database(database) {}
    virtual ~CDatabaseConnection() = default;

    // The database object that owns the connection. Throws when it was closed or is gone.
    CBeanRegistry* Database() const;
    void ForgetDatabase() { m_database = nullptr; }

    virtual void Open(const std::string& path, bool readOnly) = 0;
    virtual void Close() = 0;
    // Any thread.
    virtual void Interrupt() = 0;

    // Runs all statements of the text.
    virtual void ExecuteSql(const std::string& sql) = 0;
    virtual void ExecuteSql(const boost::shared_ptr<IStatementBindRaw>& statement) = 0;
    // The key that the last insert was given.
    virtual long long GetLatestUpdateId() = 0;
    // Moves to the next result row; false at the end.
    virtual bool Query(const boost::shared_ptr<IStatementBindRaw>& statement) = 0;

    // Give SQLite's result code and throw nothing. A commit that fails has rolled back.
    virtual int BeginTransaction() = 0;
    virtual int CommitTransaction() = 0;
    virtual int RollbackTransaction() = 0;
    // What SQLite said when one of them failed last.
    virtual const std::string& GetTransactionError() const = 0;

    virtual bool QueryDatabaseVersion(int* version) = 0;
    virtual bool SetDatabaseVersion(int version) = 0;

protected:
    bool HasDatabase() const { return m_database != nullptr; }

private:
    CBeanRegistry* m_database;
};

} // namespace ZQ::ORM
