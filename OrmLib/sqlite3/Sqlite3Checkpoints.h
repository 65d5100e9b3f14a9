#pragma once

#include <future>

struct sqlite3;

// Brings a connection's write-ahead log into its file whenever it has grown long. Another thread copies it
// while the connection writes on, and a commit only the short rest, after which SQLite begins the log anew.
class CSqlite3Checkpoints {
public:
    explicit CSqlite3Checkpoints(sqlite3* connection);
    ~CSqlite3Checkpoints(); // before the connection closes

private:
    void __AfterCommit(int pagesInLog);

    sqlite3* const m_connection;
    std::future<int> m_copy; // valid until a commit has met its end
};
