#include "OrmLib/sqlite3/Sqlite3Statement.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "OrmLib/orm/DatabaseError.h"

#include <sqlite3.h>

#include <algorithm>

CSqlite3Statement::CSqlite3Statement(sqlite3* connection, const std::string& sql) : m_sql(sql) {
    sqlite3_prepare_v2(connection, sql.c_str(), static_cast<int>(sql.size()) + 1, &m_handle, nullptr);
    if (!m_handle)
        throw ZQ::ORM::CDatabaseError(std::string("database error: ") + sqlite3_errmsg(connection));
}

CSqlite3Statement::~CSqlite3Statement() {
    sqlite3_finalize(m_handle);
}

sqlite3* CSqlite3Statement::GetConnection() const {
    return sqlite3_db_handle(m_handle);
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
    const int result = sqlite3_step(m_handle);
    m_reads = 0;
    if (result == SQLITE_DONE)
        sqlite3_reset(m_handle);
    return result;
}

void CSqlite3Statement::Reset() {
    sqlite3_reset(m_handle);
    sqlite3_clear_bindings(m_handle);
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
    const int prepared = sqlite3_stmt_status(m_handle, SQLITE_STMTSTATUS_REPREPARE, 0);
    if (prepared == m_prepared)
        return;
    m_prepared = prepared;
    m_order.clear();
    m_columns.resize(sqlite3_column_count(m_handle));
    for (std::size_t i = 0; i < m_columns.size(); ++i)
        m_columns[i] = sqlite3_column_name(m_handle, static_cast<int>(i));
}

int CSqlite3Statement::__IndexOfResultColumn(std::string_view name) {
    if (m_reads == 0)
        __PrepareColumns();
    const std::size_t read = m_reads++;
    if (read < m_order.size() && m_order[read] >= 0 && m_columns[m_order[read]] == name)
        return m_order[read];
    const auto found = std::find(m_columns.rbegin(), m_columns.rend(), name);
    const int column = static_cast<int>(m_columns.rend() - found) - 1;
    if (read == m_order.size())
        m_order.push_back(column);
    return column;
}
