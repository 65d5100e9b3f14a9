#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace ZQ::ORM {

// A prepared statement whose parameters have names. It belongs to the thread of its connection.
class IStatementBindRaw {
public:
    virtual ~IStatementBindRaw() = default;

    // Give SQLite's result code, or -1 when no parameter has the name. A name that stands twice binds its
    // first place only. Texts and bytes are not copied: they stay alive and unchanged as long as the
    // statement.
    virtual int Bind(std::string_view name, int value) = 0;
    virtual int Bind(std::string_view name, double value) = 0;
    virtual int Bind(std::string_view name, const std::string& value) = 0;
    virtual int Bind(std::string_view name, const std::vector<unsigned char>& value) = 0;

    // Runs up to the next result row, or to the end.
    virtual int Execute() = 0;

    virtual int Bind(std::string_view name, unsigned long long value) = 0;
    virtual int Bind(std::string_view name, unsigned int value) = 0;
    virtual int Bind(std::string_view name, const std::wstring& value) = 0; // copied
};

// The current result row of a statement. False, and `out` as it was, when the result has no such column;
// where two columns share a name, the later one counts.
class IStatementAssignRow {
public:
    virtual ~IStatementAssignRow() = default;

    virtual bool LoadValue(std::string_view name, int& out) = 0;
    virtual bool LoadValue(std::string_view name, double& out) = 0;
    virtual bool LoadValue(std::string_view name, std::string& out) = 0;
    virtual bool LoadValue(std::string_view name, std::vector<unsigned char>& out) = 0; // empty: `out` stays
    virtual bool LoadValue(std::string_view name, unsigned long long& out) = 0;
    virtual bool LoadValue(std::string_view name, unsigned int& out) = 0;
    virtual bool LoadValue(std::string_view name, std::wstring& out) = 0;
};

} // namespace ZQ::ORM
