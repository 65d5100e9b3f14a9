#include "OrmLib/sqlite3/Sqlite3Statement.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "OrmLib/sqlite3/Sqlite3Connection.h"

#include <sqlite3.h>

#include <algorithm>

CSqlite3Statement::CSqlite3Statement(const boost::shared_ptr<CSqlite3Connection>& connection,
                                     const std::string& sql)
    : m_connection(connection)
    , m_handle(connection->CreateSqlite3Statement(sql)) {}

CSqlite3Statement::~CSqlite3Statement() {
    m_connection->ReleaseStatement(m_handle);
}

int CSqlite3Statement::Bind(int index, int value) {
    return sqlite3_bind_int(m_handle, index + 1, value);
}

int CSqlite3Statement::Bind(int index, unsigned long long value) {
    return sqlite3_bind_int64(m_handle, index + 1, static_cast<sqlite3_int64>(value));
}

int CSqlite3Statement::Bind(int index, double value) {
    return sqlite3_bind_double(m_handle, index + 1, value);
}

int CSqlite3Statement::Bind(int index, const std::string& value) {
    return sqlite3_bind_text64(m_handle, index + 1, value.data(), value.size(), SQLITE_STATIC, SQLITE_UTF8);
}

int CSqlite3Statement::Bind(int index, const std::vector<unsigned char>& value) {
    return sqlite3_bind_blob64(m_handle, index + 1, value.data(), value.size(), SQLITE_STATIC);
}

int CSqlite3Statement::Bind(int index, const std::wstring& value) {
    const std::string text = Varnu::CCodecConvertHelper::UnicodeToUtf8(value);
    return sqlite3_bind_text64(m_handle, index + 1, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
}

int CSqlite3Statement::Execute() {
    const int result = m_connection->ExecuteStatement(m_handle);
    m_reads = 0;
    if (result == SQLITE_DONE) { // ready to be bound and run again; the columns may be others then
        sqlite3_reset(m_handle);
        m_columns.clear();
        m_order.clear();
    }
    return result;
}

void CSqlite3Statement::GetValue(int column, int& out) {
    out = sqlite3_column_int(m_handle, column);
}

void CSqlite3Statement::GetValue(int column, unsigned int& out) {
    out = static_cast<unsigned int>(sqlite3_column_int(m_handle, column));
}

void CSqlite3Statement::GetValue(int column, unsigned long long& out) {
    out = static_cast<unsigned long long>(sqlite3_column_int64(m_handle, column));
}

void CSqlite3Statement::GetValue(int column, double& out) {
    out = sqlite3_column_double(m_handle, column);
}

void CSqlite3Statement::GetValue(int column, std::string& out) {
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(m_handle, column));
    out.assign(text ? text : "", text ? sqlite3_column_bytes(m_handle, column) : 0);
}

void CSqlite3Statement::GetValue(int column, std::vector<unsigned char>& out) {
    const auto* bytes = static_cast<const unsigned char*>(sqlite3_column_blob(m_handle, column));
    if (bytes)
        out.assign(bytes, bytes + sqlite3_column_bytes(m_handle, column));
}

void CSqlite3Statement::GetValue(int column, std::wstring& out) {
    std::string text;
    GetValue(column, text);
    out = Varnu::CCodecConvertHelper::Utf8ToUnicode(text);
}

void CSqlite3Statement::__PrepareColumns() {
    const int count = sqlite3_column_count(m_handle);
    m_columns.reserve(count);
    m_order.reserve(count);
    for (int i = 0; i < count; ++i)
        m_columns.emplace_back(sqlite3_column_name(m_handle, i));
}

int CSqlite3Statement::__IndexOfResultColumn(std::string_view name) {
    const std::size_t read = m_reads++;
    if (read < m_order.size() && m_order[read] >= 0 && m_columns[m_order[read]] == name)
        return m_order[read];
    if (m_columns.empty())
        __PrepareColumns();
    const auto found = std::find(m_columns.rbegin(), m_columns.rend(), name);
    const int column = static_cast<int>(m_columns.rend() - found) - 1;
    if (read == m_order.size())
        m_order.push_back(column);
    return column;
}

CSqlite3StatementBindRaw::CSqlite3StatementBindRaw(
    const boost::shared_ptr<ZQ::ORM::CDatabaseConnection>& connection, const std::string& sql,
    const std::vector<std::string>& names)
    : m_statement(boost::static_pointer_cast<CSqlite3Connection>(connection), sql)
    , m_names(names) {}

int CSqlite3StatementBindRaw::__IndexOfColumn(std::string_view name) const {
    const auto found = std::find(m_names.begin(), m_names.end(), name);
    return found == m_names.end() ? -1 : static_cast<int>(found - m_names.begin());
}
