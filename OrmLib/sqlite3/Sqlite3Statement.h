#pragma once

#include <string>
#include <string_view>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

// A statement as SQLite has prepared it; parameters and columns count from 0. It can run many times.
class CSqlite3Statement {
public:
    // Prepares the first statement of the text, or throws.
    CSqlite3Statement(sqlite3* connection, const std::string& sql);
    ~CSqlite3Statement();
    CSqlite3Statement(const CSqlite3Statement&) = delete;
    CSqlite3Statement& operator=(const CSqlite3Statement&) = delete;

    const std::string& GetSql() const { return m_sql; }
    sqlite3* GetConnection() const;

    // Texts and bytes are not copied, wide texts are.
    int Bind(int index, int value);
    int Bind(int index, unsigned int value) { return Bind(index, static_cast<int>(value)); }
    int Bind(int index, unsigned long long value);
    int Bind(int index, double value);
    int Bind(int index, const std::string& value);
    int Bind(int index, const std::vector<unsigned char>& value);
    int Bind(int index, const std::wstring& value);

    // Each use binds the same names in the same order: these are the places that the first one found for
    // them.
    std::vector<int>& PlacesOfBinds() { return m_placesOfBinds; }

    // Runs up to the next row or to the end, after which it can be bound anew.
    int Execute();
    // Ends the run and lets go of all that was bound.
    void Reset();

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

    const std::string m_sql;
    sqlite3_stmt* m_handle = nullptr;
    std::vector<int> m_placesOfBinds;
    std::vector<std::string_view> m_columns; // SQLite's own texts, until it prepares the statement again
    int m_prepared = -1;                     // how often it had done so when they were read
    // Rows are read alike: these are the columns that the first one was asked for, in that order.
    std::vector<int> m_order;
    std::size_t m_reads = 0; // of the current row
};
