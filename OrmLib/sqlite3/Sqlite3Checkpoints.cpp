#include "OrmLib/sqlite3/Sqlite3Checkpoints.h"

#include <sqlite3.h>

#include <string>

namespace {

// In pages. With a shorter log the same pages are copied again and again. The writer copies a short rest
// itself, and any rest once the log is as long as it may get.
constexpr int kLongLog = 10'000, kLongestLog = 20'000, kShortRest = 2'000;

// Gives the number of pages that the file then has of the log.
int CopyLog(const std::string& path) {
    sqlite3* connection = nullptr;
    int copied = 0;
    if (sqlite3_open_v2(path.c_str(), &connection, SQLITE_OPEN_READWRITE, nullptr) == SQLITE_OK) {
        sqlite3_exec(connection, "select 1 from sqlite_master", nullptr, nullptr, nullptr); // opens the log
        sqlite3_wal_checkpoint_v2(connection, nullptr, SQLITE_CHECKPOINT_PASSIVE, nullptr, &copied);
    }
    sqlite3_close(connection);
    return copied;
}

} // namespace

CSqlite3Checkpoints::CSqlite3Checkpoints(sqlite3* connection) : m_connection(connection) {
    const auto afterCommit = [](void* self, sqlite3*, const char*, int pagesInLog) {
        static_cast<CSqlite3Checkpoints*>(self)->__AfterCommit(pagesInLog);
        return SQLITE_OK;
    };
    sqlite3_wal_hook(connection, afterCommit, this);
}

CSqlite3Checkpoints::~CSqlite3Checkpoints() {
    sqlite3_wal_hook(m_connection, nullptr, nullptr);
}

void CSqlite3Checkpoints::__AfterCommit(int pagesInLog) {
    const bool isLongest = pagesInLog >= kLongestLog;
    int copied = 0;
    if (m_copy.valid()) {
        if (!isLongest && m_copy.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
            return;
        copied = m_copy.get();
    }
    if (pagesInLog < kLongLog)
        return;
    if (isLongest || pagesInLog - copied <= kShortRest)
        sqlite3_wal_checkpoint(m_connection, nullptr);
    else
        m_copy = std::async(CopyLog, std::string(sqlite3_db_filename(m_connection, "main")));
}
