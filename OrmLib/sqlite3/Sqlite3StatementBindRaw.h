#pragma once

#include "OrmLib/orm/Statement.h"
#include "OrmLib/sqlite3/Sqlite3Connection.h"
#include "OrmLib/sqlite3/Sqlite3Statement.h"

// A statement of a connection for one use; afterwards the connection keeps it for the next.
class CSqlite3StatementBindRaw : public ZQ::ORM::IStatementBindRaw {
public:
    CSqlite3StatementBindRaw(const boost::shared_ptr<ZQ::ORM::CDatabaseConnection>& connection,
                             const std::string& sql, const std::vector<std::string>& names);
    ~CSqlite3StatementBindRaw() override;

    int Bind(std::string_view name, int value) override { return __Bind(name, value); }
    int Bind(std::string_view name, double value) override { return __Bind(name, value); }
    int Bind(std::string_view name, const std::string& value) override { return __Bind(name, value); }
    int Bind(std::string_view name, const std::vector<unsigned char>& value) override {
        return __Bind(name, value);
    }
    int Bind(std::string_view name, unsigned long long value) override { return __Bind(name, value); }
    int Bind(std::string_view name, unsigned int value) override { return __Bind(name, value); }
    int Bind(std::string_view name, const std::wstring& value) override { return __Bind(name, value); }

    int Execute() override { return m_connection->ExecuteStatement(*m_statement); }

private:
    int __IndexOfColumn(std::string_view name);

    template <class X>
    int __Bind(std::string_view name, const X& value) {
        const int index = __IndexOfColumn(name);
        return index < 0 ? -1 : m_statement->Bind(index, value);
    }

    const boost::shared_ptr<CSqlite3Connection> m_connection;
    const std::vector<std::string>& m_names;
    std::size_t m_binds = 0;

protected:
    std::unique_ptr<CSqlite3Statement> m_statement;
};

class CSqlite3StatementResultRow : public CSqlite3StatementBindRaw, public ZQ::ORM::IStatementAssignRow {
public:
    using CSqlite3StatementBindRaw::CSqlite3StatementBindRaw;

    bool LoadValue(std::string_view name, int& out) override { return __Load(name, out); }
    bool LoadValue(std::string_view name, double& out) override { return __Load(name, out); }
    bool LoadValue(std::string_view name, std::string& out) override { return __Load(name, out); }
    bool LoadValue(std::string_view name, std::vector<unsigned char>& out) override {
        return __Load(name, out);
    }
    bool LoadValue(std::string_view name, unsigned long long& out) override { return __Load(name, out); }
    bool LoadValue(std::string_view name, unsigned int& out) override { return __Load(name, out); }
    bool LoadValue(std::string_view name, std::wstring& out) override { return __Load(name, out); }

private:
    template <class X>
    bool __Load(std::string_view name, X& out) {
        return m_statement->GetValueByName(name, out);
    }
};
