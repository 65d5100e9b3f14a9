#pragma once

#include "OrmLib/orm/Statement.h"

#include <boost/shared_ptr.hpp>

class CSqlite3Connection;
struct sqlite3_stmt;

namespace ZQ::ORM {
class CDatabaseConnection;
}

// A prepared statement; parameters and columns count from 0.
class CSqlite3Statement {
public:
    CSqlite3Statement(const boost::shared_ptr<CSqlite3Connection>& connection, const std::string& sql);
    ~CSqlite3Statement();
    CSqlite3Statement(const CSqlite3Statement&) = delete;
    CSqlite3Statement& operator=(const CSqlite3Statement&) = delete;

    int Bind(int index, int value);
    int Bind(int index, unsigned int value) { return Bind(index, static_cast<int>(value)); }
    int Bind(int index, unsigned long long value);
    int Bind(int index, double value);
    int Bind(int index, const std::string& value);
    int Bind(int index, const std::vector<unsigned char>& value);
    int Bind(int index, const std::wstring& value);

    int Execute();

    template <class X>
    bool GetValueByName(std::string_view name, X& out) {
        const int column = __IndexOfResultColumn(name);
        if (column >= 0)
            GetValue(column, out);
        return column >= 0;
    }
    void GetValue(int column, int& out);
    void GetValue(int column, unsigned int& out);
    void GetValue(int column, unsigned long long& out);
    void GetValue(int column, double& out);
    void GetValue(int column, std::string& out);
    void GetValue(int column, std::vector<unsigned char>& out);
    void GetValue(int column, std::wstring& out);

private:
    void __PrepareColumns();
    int __IndexOfResultColumn(std::string_view name);

    boost::shared_ptr<CSqlite3Connection> m_connection;
    sqlite3_stmt* m_handle;
    std::vector<std::string_view> m_columns; // SQLite's own texts; empty until the first row is read
    // Rows are read alike: these are the columns that the first one was asked for, in that order.
    std::vector<int> m_order;
    std::size_t m_reads = 0; // of the current row
};

class CSqlite3StatementBindRaw : public ZQ::ORM::IStatementBindRaw {
public:
    CSqlite3StatementBindRaw(const boost::shared_ptr<ZQ::ORM::CDatabaseConnection>& connection,
                             const std::string& sql, const std::vector<std::string>& names);

    int Bind(std::string_view name, int value) override { return __Bind(name, value); }
    int Bind(std::string_view name, double value) override { return __Bind(name, value); }
    int Bind(std::string_view name, const std::string& value) override { return __Bind(name, value); }
    int Bind(std::string_view name, const std::vector<unsigned char>& value) override {
        return __Bind(name, value);
    }
    int Bind(std::string_view name, unsigned long long value) override { return __Bind(name, value); }
    int Bind(std::string_view name, unsigned int value) override { return __Bind(name, value); }
    int Bind(std::string_view name, const std::wstring& value) override { return __Bind(name, value); }

    int Execute() override { return m_statement.Execute(); }

protected:
    CSqlite3Statement m_statement;

private:
    int __IndexOfColumn(std::string_view name) const;

    template <class X>
    int __Bind(std::string_view name, const X& value) {
        const int index = __IndexOfColumn(name);
        return index < 0 ? -1 : m_statement.Bind(index, value);
    }

    const std::vector<std::string>& m_names;
};

class CSqlite3StatementResultRow : public CSqlite3StatementBindRaw, public ZQ::ORM::IStatementAssignRow {
public:
    using CSqlite3StatementBindRaw::CSqlite3StatementBindRaw;

    bool LoadValue(std::string_view name, int& out) override { return m_statement.GetValueByName(name, out); }
    bool LoadValue(std::string_view name, double& out) override {
        return m_statement.GetValueByName(name, out);
    }
    bool LoadValue(std::string_view name, std::string& out) override {
        return m_statement.GetValueByName(name, out);
    }
    bool LoadValue(std::string_view name, std::vector<unsigned char>& out) override {
        return m_statement.GetValueByName(name, out);
    }
    bool LoadValue(std::string_view name, unsigned long long& out) override {
        return m_statement.GetValueByName(name, out);
    }
    bool LoadValue(std::string_view name, unsigned int& out) override {
        return m_statement.GetValueByName(name, out);
    }
    bool LoadValue(std::string_view name, std::wstring& out) override {
        return m_statement.GetValueByName(name, out);
    }
};
