/*
 * Compares the ORM with direct SQLite calls at three tasks: inserting rows, loading each by its
 * key, and reading all by one query. File makes a fresh database through the ORM for both sides,
 * and Plain opens a second connection to that same file. MakeMail yields the same rows for both,
 * and ReadRow and the bindings rely on the order of the bean's columns. All files have the same
 * path, so only one File may exist at a time.
 */
#include "OrmLib/orm/Database.h"

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <sqlite3.h>

#include <filesystem>
#include <stdexcept>

// Beans beside the plain C interface, which runs the same SQL texts, each prepared once, and keeps the same
// fields.
namespace {

using namespace ZQ::ORM;

// Must be a multiple of kTransaction, or the last transaction would stay open. Here there are 200,
// and row 99,999 commits the last, as 99,999 % 500 is 499.
constexpr int kRows = 100000;
constexpr int kTransaction = 500;

// MakeMail and ReadRow fill this by position, so a new or moved field must be followed there, in
// TableMetaInfo and in the bindings of InsertPlain.
struct MailBean {
    int mailId = 0;
    int groupId = 0;
    unsigned int uid = 0;
    unsigned long long displayPriority = 0;
    int flags = 0;
    int createDate = 0;
    std::string uniqueId;
    std::string subject;
    std::string from;
    std::string summary;

    static const char* GetClassName() { return "mailBean_t"; }
    void TableMetaInfo(IColumnVisitor& visitor) {
        visitor& OrmFieldT("mailid", mailId, kPrimaryKey | kAutoIncrement) & OrmFieldT("groupid", groupId) &
            OrmFieldT("uid", uid) & OrmFieldT("display_priority", displayPriority) &
            OrmFieldT("m_flags", flags) & OrmFieldT("m_createDate", createDate) &
            OrmFieldT("m_uniqueId", uniqueId) & OrmFieldT("m_subject", subject) & OrmFieldT("m_from", from) &
            OrmFieldT("m_summary", summary);
    }
};

MailBean MakeMail(int i) {
    return {0,
            i / 3,
            static_cast<unsigned int>(i),
            1700000000000ull + i,
            i % 8,
            1700000000 + i,
            "<" + std::to_string(i * 7919ll) + ".message@mail.example.com>",
            "Re: The minutes of meeting " + std::to_string(i),
            R"([{"address": "ann.miller@example.com", "title": "Ann Miller"}])",
            "Thank you for the minutes. I have added two points to the list and moved the date of the next "
            "meeting."};
}

// A file with the table of the bean and, if wanted, its rows.
struct File {
    explicit File(bool filled) {
        // A run that was broken off may have left its file, whose rows would add to the new ones
        // and shift the keys.
        Remove();
        database.Open(path, false);
        database.RegisterBeanClass<MailBean>();
        database.CreateModel();
        if (filled)
            Fill();
    }
    ~File() {
        // Closed first, so that SQLite is done with the file and its companions before they are
        // deleted.
        database.Close();
        Remove();
    }

    void Fill() {
        for (int i = 0; i < kRows; ++i) {
            if (i % kTransaction == 0)
                database.BeginTransaction();
            database.CopyBean(MakeMail(i));
            if (i % kTransaction == kTransaction - 1)
                database.CommitTransaction();
        }
    }

    void Remove() {
        // In write-ahead mode SQLite keeps two more files beside the database. Removing one that
        // doesn't exist is no error.
        for (const char* suffix : {"", "-wal", "-shm"})
            std::filesystem::remove(path + suffix);
    }

    const std::string path = (std::filesystem::temp_directory_path() / "orm_bench.db").string();
    CDatabase database;
};

// Needs a file that a File has made, since it opens without the flag to create one. Must be gone
// before that File removes it.
class Plain {
public:
    explicit Plain(const std::string& path) {
        // Without SQLite's own locking, the connection may be used by only one thread at a time.
        sqlite3_open_v2(path.c_str(), &m_handle, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
        // Both settings belong to a connection, not to the file, so those of the ORM's connection
        // don't reach this one.
        Run("PRAGMA synchronous = NORMAL");
        Run("PRAGMA foreign_keys = ON;");
    }
    ~Plain() { sqlite3_close_v2(m_handle); }

    void Run(const char* sql) {
        if (sqlite3_exec(m_handle, sql, nullptr, nullptr, nullptr) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(m_handle));
    }
    // The caller owns the statement and must finalize it; until then, sqlite3_close_v2 would keep
    // the connection alive behind the scenes.
    sqlite3_stmt* Prepare(const std::string& sql) {
        sqlite3_stmt* statement = nullptr;
        if (sqlite3_prepare_v2(m_handle, sql.c_str(), -1, &statement, nullptr) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(m_handle));
        return statement;
    }

private:
    sqlite3* m_handle = nullptr;
};

// Copies the text, because SQLite's pointer is good only until the statement steps or is reset.
// The length is asked for after the text, as SQLite advises.
std::string Text(sqlite3_stmt* statement, int column) {
    return {reinterpret_cast<const char*>(sqlite3_column_text(statement, column)),
            static_cast<std::size_t>(sqlite3_column_bytes(statement, column))};
}

// Expects all ten columns in the order of the table, the key first.
MailBean ReadRow(sqlite3_stmt* statement) {
    return {sqlite3_column_int(statement, 0),
            sqlite3_column_int(statement, 1),
            static_cast<unsigned int>(sqlite3_column_int(statement, 2)),
            static_cast<unsigned long long>(sqlite3_column_int64(statement, 3)),
            sqlite3_column_int(statement, 4),
            sqlite3_column_int(statement, 5),
            Text(statement, 6),
            Text(statement, 7),
            Text(statement, 8),
            Text(statement, 9)};
}

// Making the empty file and removing it are kept out of the time, so it covers building the beans,
// inserting and committing.
void InsertBeans(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        auto file = std::make_unique<File>(false);
        state.ResumeTiming();
        file->Fill();
        state.PauseTiming();
        file.reset();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * kRows);
}

void InsertPlain(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        auto file = std::make_unique<File>(false);
        // The ORM's own text, so that both sides run the same insert. The File serves here only
        // for this and for the table.
        const std::string sql = file->database.GetTableInfo<MailBean>().CreateInsertSql().m_sql;
        auto plain = std::make_unique<Plain>(file->path);
        state.ResumeTiming();
        sqlite3_stmt* statement = plain->Prepare(sql);
        for (int i = 0; i < kRows; ++i) {
            if (i % kTransaction == 0)
                plain->Run("begin transaction");
            const MailBean mail = MakeMail(i);
            // The places start with the group, as the key has none in this statement.
            sqlite3_bind_int(statement, 1, mail.groupId);
            sqlite3_bind_int(statement, 2, static_cast<int>(mail.uid));
            // SQLite knows only signed integers of 64 bits; ReadRow casts back.
            sqlite3_bind_int64(statement, 3, static_cast<sqlite3_int64>(mail.displayPriority));
            sqlite3_bind_int(statement, 4, mail.flags);
            sqlite3_bind_int(statement, 5, mail.createDate);
            int place = 6;
            // SQLITE_STATIC makes SQLite use the strings where they lie, without a copy. That
            // works because mail outlives the step, and all places are bound anew before the next
            // one.
            for (const std::string* text : {&mail.uniqueId, &mail.subject, &mail.from, &mail.summary})
                sqlite3_bind_text(statement, place++, text->data(), static_cast<int>(text->size()),
                                  SQLITE_STATIC);
            if (sqlite3_step(statement) != SQLITE_DONE)
                throw std::runtime_error("can't insert");
            // A statement that has been stepped takes no new bindings until it is reset.
            sqlite3_reset(statement);
            if (i % kTransaction == kTransaction - 1)
                plain->Run("commit transaction");
        }
        sqlite3_finalize(statement);
        state.PauseTiming();
        // The second connection closes before the File deletes what it has open.
        plain.reset();
        file.reset();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * kRows);
}

void LoadBeansByKey(benchmark::State& state) {
    File file(true);
    for (auto _ : state)
        for (int i = 1; i <= kRows; ++i)
            benchmark::DoNotOptimize(file.database.QueryForId<MailBean>(i));
    state.SetItemsProcessed(state.iterations() * kRows);
}

void LoadPlainByKey(benchmark::State& state) {
    File file(true);
    Plain plain(file.path);
    for (auto _ : state) {
        // Prepared once for each pass over 100,000 rows, so its cost hardly shows in the result.
        sqlite3_stmt* statement =
            plain.Prepare(file.database.GetTableInfo<MailBean>().CreateQueryByIdSql().m_sql);
        for (int i = 1; i <= kRows; ++i) {
            sqlite3_bind_int(statement, 1, i);
            if (sqlite3_step(statement) != SQLITE_ROW)
                throw std::runtime_error("can't load");
            benchmark::DoNotOptimize(ReadRow(statement));
            sqlite3_reset(statement);
        }
        sqlite3_finalize(statement);
    }
    state.SetItemsProcessed(state.iterations() * kRows);
}

// `read` fills a vector with all rows. Tells what one of them takes in memory.
template <class Rows, class Read>
void ReadAll(benchmark::State& state, Read read) {
    for (auto _ : state) {
        // Large blocks, such as the buffer of a long vector, are mapped apart from the heap and
        // counted in hblkhd, so both are needed.
        const auto before = mallinfo2().uordblks + mallinfo2().hblkhd;
        Rows rows;
        read(rows);
        // Must be taken while rows is alive. The vector's spare capacity counts too: 40,000,000
        // more bytes in use would give 400 a row.
        state.counters["bytes_per_row"] =
            static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd - before) / kRows;
    }
    state.SetItemsProcessed(state.iterations() * kRows);
}

void ReadBeansByQuery(benchmark::State& state) {
    File file(true);
    ReadAll<std::vector<BeanPointerT<MailBean>>>(state, [&file](auto& rows) {
        // Each key is above 0, so the condition lets every row through.
        file.database.PrepareQuery<MailBean>()->Set("where me.mailid>{first}").Bind("first", 0).Query(rows);
    });
}

void ReadPlainByQuery(benchmark::State& state) {
    File file(true);
    Plain plain(file.path);
    ReadAll<std::vector<MailBean>>(state, [&plain](auto& rows) {
        // The star gives the columns in the table's order, which ReadRow needs.
        sqlite3_stmt* statement = plain.Prepare("select me.* from mailBean_t me where me.mailid>?");
        sqlite3_bind_int(statement, 1, 0);
        while (sqlite3_step(statement) == SQLITE_ROW)
            rows.push_back(ReadRow(statement));
        sqlite3_finalize(statement);
    });
}

// They run in this order, so each plain result stands above that of the beans.
BENCHMARK(InsertPlain)->Unit(benchmark::kMillisecond);
BENCHMARK(InsertBeans)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadPlainByKey)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadBeansByKey)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadPlainByQuery)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadBeansByQuery)->Unit(benchmark::kMillisecond);

} // namespace
