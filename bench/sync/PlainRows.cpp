/*
 * Gives the time that bare SQLite needs to insert the rows of an existing database into an empty
 * one with the same schema. All rows are first read into memory and sorted into batches of a
 * thousand mails, and only then does the clock start. Each batch is one transaction.
 */
#include "bench/sync/PlainRows.h"

#include "bench/support/Stopwatch.h"

#include <sqlite3.h>

#include <chrono>
#include <functional>
#include <memory>
#include <stdexcept>
#include <vector>

namespace {

using Database = std::unique_ptr<sqlite3, decltype(&sqlite3_close)>;
using Statement = std::unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)>;
using Value = std::unique_ptr<sqlite3_value, decltype(&sqlite3_value_free)>;

// Each table, and the first mail that needs one of its rows.
constexpr std::pair<const char*, const char*> kTables[] = {
    {"emailFolderBean_t", "0"},
    {"emailPureAddressBean_t",
     "(select min(contentid) from emailAddressLinkBean_t where addressid = t.addressid)"},
    {"emailGroupBean_t", "(select min(contentid) from emailContentBean_t where groupid = t.groupid)"},
    {"emailRefIdBean_t", "(select min(contentid) from emailContentBean_t where groupid = t.groupid)"},
    {"emailContentBean_t", "contentid"},
    {"emailAddressLinkBean_t", "contentid"},
    {"emailTextPartBean_t", "contentid"},
    {"emailAttachmentPartBean_t", "contentid"},
    {"emailFolderLinkBean_t", "emailRecordId"},
};

// Without SQLite's own mutex, a connection must not be used by two threads at once.
Database Open(const std::filesystem::path& file) {
    sqlite3* database = nullptr;
    sqlite3_open_v2(file.c_str(), &database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX,
                    nullptr);
    return {database, sqlite3_close};
}

Statement Prepare(const Database& database, const std::string& sql) {
    sqlite3_stmt* statement = nullptr;
    if (sqlite3_prepare_v2(database.get(), sql.c_str(), -1, &statement, nullptr) != SQLITE_OK)
        throw std::runtime_error(sqlite3_errmsg(database.get()));
    return {statement, sqlite3_finalize};
}

void ForEachRow(
    const Database& database, const std::string& sql,
    const std::function<void(sqlite3_stmt*)>& visit = [](sqlite3_stmt*) {}) {
    const Statement statement = Prepare(database, sql);
    while (sqlite3_step(statement.get()) == SQLITE_ROW)
        visit(statement.get());
}

// The statement is only borrowed from the list of inserts. It stays valid when that list grows, as
// moving a unique_ptr leaves its object in place.
struct Row {
    sqlite3_stmt* insert;
    std::vector<Value> values;
};

} // namespace

double InsertSameRows(const std::filesystem::path& database) {
    const Database source = Open(database), target = Open(database.parent_path() / "plain.db");
    for (const char* setting : {"journal_mode = wal", "synchronous = normal", "foreign_keys = on",
                                "cache_size = -16000", "wal_autocheckpoint = 10000"})
        ForEachRow(target, std::string("pragma ") + setting);
    // Copies tables and indexes from their stored SQL. Names with sqlite_ are skipped, as SQLite
    // makes those itself.
    ForEachRow(source, "select sql from sqlite_schema where name not like 'sqlite_%'",
               [&](sqlite3_stmt* row) {
                   ForEachRow(target, reinterpret_cast<const char*>(sqlite3_column_text(row, 0)));
               });

    std::vector<Statement> inserts;
    std::vector<std::vector<Row>> batches;
    // Foreign keys are on, so kTables must name a table before those that refer to it. Each batch
    // keeps that order, because the tables are read one after another.
    for (const auto& [table, firstMail] : kTables) {
        // The first column is the batch: a row first needed by mail 2500 goes into batch 2, and
        // one that no mail needs into batch 0.
        const std::string select =
            std::string("select ifnull(") + firstMail + ", 0) / 1000, t.* from " + table + " t";
        // One less, as the batch number isn't a column of the table.
        const int columns = sqlite3_column_count(Prepare(source, select).get()) - 1;
        std::string places = "?";
        for (int i = 1; i < columns; ++i)
            places += ",?";
        inserts.push_back(Prepare(target, std::string("insert into ") + table + " values(" + places + ")"));
        ForEachRow(source, select, [&](sqlite3_stmt* stored) {
            const std::size_t batch = sqlite3_column_int(stored, 0);
            // Batch 2 needs a length of 3. The maximum keeps a lower number from cutting off
            // batches that are already there.
            batches.resize(std::max(batches.size(), batch + 1));
            Row& row = batches[batch].emplace_back(Row{inserts.back().get(), {}});
            // A column's value lasts only until the next step of the query, so a copy is kept.
            for (int i = 1; i <= columns; ++i)
                row.values.emplace_back(sqlite3_value_dup(sqlite3_column_value(stored, i)),
                                        sqlite3_value_free);
        });
    }

    const auto start = Clock::now();
    for (const auto& batch : batches) {
        ForEachRow(target, "begin");
        for (const Row& row : batch) {
            // Parameters count from 1, the stored values from 0.
            for (int i = 0; i < std::ssize(row.values); ++i)
                sqlite3_bind_value(row.insert, i + 1, row.values[i].get());
            if (sqlite3_step(row.insert) != SQLITE_DONE)
                throw std::runtime_error(sqlite3_errmsg(target.get()));
            sqlite3_reset(row.insert);
        }
        ForEachRow(target, "commit");
    }
    return SecondsSince(start);
}
