#include "OrmLib/sqlite3/Sqlite3Connection.h"

#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "OrmLib/orm/BeanRegistry.h"
#include "OrmLib/orm/DatabaseError.h"
#include "OrmLib/orm/Statement.h"
#include "OrmLib/sqlite3/Sqlite3Checkpoints.h"
#include "OrmLib/sqlite3/Sqlite3Statement.h"
#include "platform/sqlite-icu/IcuTokenizer.h"

#include <sqlite3.h>

#include <algorithm>
#include <map>

using ZQ::ORM::CDatabaseError;

namespace {

constexpr int kLockPatienceMs = 5000;
constexpr std::size_t kIdleStatements = 64;
constexpr char kClosed[] = "the database is closed";

[[noreturn]] void Throw(const std::string& text) {
    throw CDatabaseError("database error: " + text);
}

bool IsWithoutRoomForLog(sqlite3* handle) {
    const int result = sqlite3_exec(handle, "select 1 from sqlite_master", nullptr, nullptr, nullptr);
    return result == SQLITE_CANTOPEN || result == SQLITE_IOERR ||
           sqlite3_extended_errcode(handle) == SQLITE_READONLY_DIRECTORY;
}

} // namespace

CSqlite3Connection::CSqlite3Connection(ZQ::ORM::CBeanRegistry* database) : CDatabaseConnection(database) {}

CSqlite3Connection::~CSqlite3Connection() {
    __CloseHandle();
}

void CSqlite3Connection::Open(const std::string& path, bool readOnly) {
    // Counting its memory makes all of SQLite's threads take one lock for each allocation.
    [[maybe_unused]] static const int configured = sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0);
    __OpenHandle(path, readOnly ? SQLITE_OPEN_READONLY : SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
    if (readOnly && IsWithoutRoomForLog(m_handle))
        __OpenWithoutRoom(path);
    sqlite3_busy_timeout(m_handle, kLockPatienceMs);
    RegisterIcuTokenizer(m_handle);
    RegisterFolded(m_handle);
    // With the write-ahead log this keeps the file whole through a power cut.
    sqlite3_exec(m_handle, "PRAGMA synchronous = NORMAL", nullptr, nullptr, nullptr);
    if (readOnly)
        return;
    sqlite3_exec(m_handle, "PRAGMA foreign_keys = ON;", nullptr, nullptr, nullptr);
    sqlite3_exec(m_handle, "PRAGMA journal_mode = WAL", nullptr, nullptr, nullptr);
    // After one large change the log would keep its size.
    sqlite3_exec(m_handle, "PRAGMA journal_size_limit = 40000000", nullptr, nullptr, nullptr);
    m_checkpoints = std::make_unique<CSqlite3Checkpoints>(m_handle);
}

// The write-ahead log wants an index in a file beside this one, even from a reader. Where none can be made,
// it is kept in memory, for this process alone. Where there is no place for the log either, nobody writes,
// and the file can be read as it is.
void CSqlite3Connection::__OpenWithoutRoom(const std::string& path) {
    __OpenHandle(path, SQLITE_OPEN_READWRITE, "unix-excl");
    sqlite3_db_config(m_handle, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    sqlite3_exec(m_handle, "PRAGMA query_only = ON", nullptr, nullptr, nullptr);
    if (IsWithoutRoomForLog(m_handle))
        __OpenHandle("file:" + Varnu::CWebURLEncoder::Encode(path) + "?immutable=1",
                     SQLITE_OPEN_READONLY | SQLITE_OPEN_URI);
}

void CSqlite3Connection::__OpenHandle(const std::string& name, int mode, const char* fileSystem) {
    __CloseHandle();
    if (sqlite3_open_v2(name.c_str(), &m_handle, mode | SQLITE_OPEN_NOMUTEX, fileSystem) == SQLITE_OK)
        return;
    const std::string text = __TakeError();
    __CloseHandle();
    Throw(text);
}

void CSqlite3Connection::Close() {
    __CloseHandle();
}

void CSqlite3Connection::Interrupt() {
    if (m_handle)
        sqlite3_interrupt(m_handle);
}

void CSqlite3Connection::__CloseHandle() {
    m_idle.clear();
    m_checkpoints.reset();
    sqlite3_close_v2(m_handle); // waits for the statements in use
    m_handle = nullptr;
    m_inTransaction = false;
}

void CSqlite3Connection::ExecuteSql(const std::string& sql) {
    if (!m_handle)
        Throw(kClosed);
    __RequireTransaction();
    if (sqlite3_exec(m_handle, sql.c_str(), nullptr, nullptr, nullptr) != SQLITE_OK)
        throw CDatabaseError(__TakeError());
}

void CSqlite3Connection::ExecuteSql(const boost::shared_ptr<ZQ::ORM::IStatementBindRaw>& statement) {
    statement->Execute();
}

bool CSqlite3Connection::Query(const boost::shared_ptr<ZQ::ORM::IStatementBindRaw>& statement) {
    return statement->Execute() == SQLITE_ROW;
}

long long CSqlite3Connection::GetLatestUpdateId() {
    return m_handle ? sqlite3_last_insert_rowid(m_handle) : 0;
}

int CSqlite3Connection::BeginTransaction() {
    const int result = __Transaction("begin transaction");
    m_inTransaction |= result == SQLITE_OK;
    return result;
}

int CSqlite3Connection::CommitTransaction() {
    const int result = __Transaction("commit transaction");
    if (result != SQLITE_OK)
        sqlite3_exec(m_handle, "rollback transaction", nullptr, nullptr, nullptr);
    m_inTransaction = false;
    return result;
}

int CSqlite3Connection::RollbackTransaction() {
    m_inTransaction = false;
    return __Transaction("rollback transaction");
}

int CSqlite3Connection::__Transaction(const char* sql) {
    const int result = m_handle ? sqlite3_exec(m_handle, sql, nullptr, nullptr, nullptr) : SQLITE_MISUSE;
    if (result != SQLITE_OK)
        m_transactionError = m_handle ? __TakeError() : kClosed;
    return result;
}

// SQLite's text for the failure just now. The owner hears of it when the file is the cause.
std::string CSqlite3Connection::__TakeError() {
    using enum ZQ::ORM::FileFailure;
    static const std::map<int, ZQ::ORM::FileFailure> kFileFailures{
        {SQLITE_CORRUPT, Damaged},     {SQLITE_NOTADB, Damaged},   {SQLITE_READONLY, Unwritable},
        {SQLITE_CANTOPEN, Unwritable}, {SQLITE_IOERR, Unwritable}, {SQLITE_FULL, Full}};
    const std::string text = sqlite3_errmsg(m_handle);
    const bool isFull = sqlite3_extended_errcode(m_handle) == SQLITE_IOERR_SHMSIZE;
    const auto failure = kFileFailures.find(isFull ? SQLITE_FULL : sqlite3_errcode(m_handle));
    if (failure != kFileFailures.end() && HasDatabase())
        Database()->OnFileFailure(failure->second);
    return text;
}

// A full disk or a damaged file makes SQLite roll back by itself. What the caller still writes before its
// commit must not go to the file without the rest.
void CSqlite3Connection::__RequireTransaction() const {
    if (m_inTransaction && sqlite3_get_autocommit(m_handle))
        Throw("the transaction was rolled back");
}

bool CSqlite3Connection::QueryDatabaseVersion(int* version) {
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(m_handle, "PRAGMA user_version;", -1, &statement, nullptr);
    const bool found = statement && sqlite3_step(statement) == SQLITE_ROW;
    *version = found ? sqlite3_column_int(statement, 0) : 0;
    if (!found && m_handle)
        __TakeError();
    sqlite3_finalize(statement);
    return found;
}

bool CSqlite3Connection::SetDatabaseVersion(int version) {
    try {
        ExecuteSql("PRAGMA user_version = " + std::to_string(version) + ";");
        return true;
    } catch (const CDatabaseError&) {
        return false;
    }
}

std::unique_ptr<CSqlite3Statement> CSqlite3Connection::CreateSqlite3Statement(const std::string& sql) {
    if (!m_handle)
        Throw(kClosed);
    const auto idle = std::find_if(m_idle.rbegin(), m_idle.rend(),
                                   [&sql](const auto& statement) { return statement->GetSql() == sql; });
    if (idle == m_idle.rend()) {
        try {
            return std::make_unique<CSqlite3Statement>(m_handle, sql);
        } catch (const CDatabaseError&) {
            Throw(__TakeError());
        }
    }
    auto statement = std::move(*idle);
    m_idle.erase(std::next(idle).base());
    return statement;
}

void CSqlite3Connection::KeepStatement(std::unique_ptr<CSqlite3Statement> statement) {
    if (statement->GetConnection() != m_handle)
        return; // its file was closed meanwhile
    statement->Reset();
    m_idle.push_back(std::move(statement));
    if (m_idle.size() > kIdleStatements)
        m_idle.erase(m_idle.begin());
}

int CSqlite3Connection::ExecuteStatement(CSqlite3Statement& statement) {
    if (statement.GetConnection() != m_handle)
        Throw(kClosed);
    __RequireTransaction();
    const int result = statement.Execute();
    if (result != SQLITE_ROW && result != SQLITE_DONE)
        Throw(__TakeError());
    return result;
}
