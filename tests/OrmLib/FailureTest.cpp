/*
 * Brings about failures and checks that callers hear of them, that nothing half done stays in the
 * file and that the connection can be used again where that is possible. The causes come from
 * outside the database code: a limit on file sizes, a file of junk, a folder without write
 * permission, a lock, a second thread. ErrorOf turns exceptions into texts to compare, while the
 * transaction and version calls report through their return values. A mere refusal isn't enough
 * for most cases, so tests also read the data afterwards.
 */
#include "Beans.h"

#include <sys/fsuid.h>
#include <sys/resource.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <fstream>
#include <thread>

using namespace OrmTest;

namespace {

// No file of this process grows beyond this length while one lives.
class FullDisk {
public:
    explicit FullDisk(rlim_t length) {
        // The signal would end the process by default. Once it is ignored, the write itself fails
        // and SQLite can report an I/O error. It stays ignored after the object is gone.
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &m_before);
        // Only the soft limit goes down. The hard one keeps its value, because an ordinary user
        // could not raise it again in the destructor.
        const rlimit limit{length, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &m_before); }

private:
    rlimit m_before{};
};

TEST_F(DatabaseTest, AFullDiskTakesTheWholeTransactionBack) {
    AddFolder("Inbox");
    // Each name is stored in the table and again in the index on m_name, so 1000 rows would need
    // some 200 MB against a limit of 1 MB. That is plenty even though SQLite holds pages in its
    // cache before it writes.
    const FolderBean large{0, std::string(100000, 'x')};
    {
        FullDisk disk(1000000);
        database.BeginTransaction();
        EXPECT_EQ(ErrorOf([&] {
                      for (int i = 0; i < 1000; ++i)
                          database.CopyBean(large);
                  }),
                  "database error: disk I/O error");
        // SQLite has ended the transaction by now. Without this refusal a later statement would be
        // committed by itself, although the caller believes it to be part of the whole.
        EXPECT_EQ(ErrorOf([this] { AddFolder("after the error"); }),
                  "database error: the transaction was rolled back");
        EXPECT_EQ(ErrorOf([this] { database.ExecuteSql("delete from folderBean_t"); }),
                  "database error: the transaction was rolled back");
        EXPECT_FALSE(database.SetDatabaseVersion(7));
        EXPECT_NE(database.CommitTransaction(), 0);
        EXPECT_NE(database.GetTransactionError(), "");
    }
    // The limit is lifted here. The version 7 must not have reached the file, and the rows from
    // before and after the failure must both be there.
    EXPECT_EQ(database.Get<int>("select user_version value from pragma_user_version"), 0);
    AddFolder("Sent");
    EXPECT_EQ(database.Get<std::string>("select group_concat(m_name) value from folderBean_t"), "Inbox,Sent");
    EXPECT_EQ(database.Get<std::string>("select integrity_check value from pragma_integrity_check"), "ok");
}

TEST_F(DatabaseTest, AFailedCommitRollsBack) {
    database.BeginTransaction();
    // Moves the check of foreign keys from the insert to the commit. Folder 99 doesn't exist, so
    // it is the commit that fails.
    database.ExecuteSql("pragma defer_foreign_keys=on");
    AddFolder("Inbox");
    database.CopyBean(MailBean{"a", 99, 1});
    EXPECT_NE(database.CommitTransaction(), 0);
    EXPECT_EQ(database.GetTransactionError(), "FOREIGN KEY constraint failed");

    // SQLite keeps a transaction open when its commit fails on a foreign key. That a new one can
    // begin shows that it was rolled back; the second begin fails because one is already open.
    EXPECT_EQ(database.BeginTransaction(), 0);
    EXPECT_NE(database.BeginTransaction(), 0);
    // Number 1 is free again, as the rollback also undid the count of the auto-increment key.
    EXPECT_EQ(AddFolder("Sent")->recordId, 1);
    EXPECT_EQ(database.RollbackTransaction(), 0);
    EXPECT_EQ(database.Get<int>("select count(*) value from folderBean_t"), 0);
}

TEST_F(DatabaseTest, AMissingTableIsAnError) {
    database.ExecuteSql("drop table mailBean_t");
    EXPECT_EQ(ErrorOf([this] {
                  database.CopyBean(MailBean{"a", 1, 1});
              }),
              "database error: no such table: mailBean_t");
    // For an SQL error ExecuteSql passes on SQLite's bare text, without the words that CopyBean
    // puts before it.
    EXPECT_EQ(ErrorOf([this] { database.ExecuteSql("delete from mailBean_t"); }),
              "no such table: mailBean_t");
    database.CreateModel();
    database.CopyBean(MailBean{"a", AddFolder("Inbox")->recordId, 1});
}

TEST_F(DatabaseTest, ADamagedFileIsAnError) {
    database.Close();
    RemoveFile();
    // The temporary stream closes at the end of the statement, so the junk is in the file before
    // it is opened.
    std::ofstream(path) << std::string(10000, 'x');
    Open(database);
    // Begins at 5 to show that a failed query sets the version to 0 instead of leaving it alone.
    int version = 5;
    EXPECT_FALSE(database.QueryDatabaseVersion(&version));
    EXPECT_EQ(version, 0);
    EXPECT_FALSE(database.SetDatabaseVersion(1));
    EXPECT_EQ(ErrorOf([this] { database.CreateModel(); }), "file is not a database");
    EXPECT_EQ(std::filesystem::file_size(path), 10000u);
}

TEST_F(DatabaseTest, OnlyWritersMakeFiles) {
    CDatabase reader;
    EXPECT_EQ(ErrorOf([&] { reader.Open(path + "-missing", true); }),
              "database error: unable to open database file");
    EXPECT_EQ(ErrorOf([&] { reader.ExecuteSql("select 1"); }), "database error: the database is closed");
    reader.Open(path, true);
    EXPECT_EQ(ErrorOf([&] { reader.ExecuteSql("delete from folderBean_t"); }),
              "attempt to write a readonly database");
}

TEST_F(DatabaseTest, CanBeReadInAFolderThatMayNotBeWritten) {
    // Question mark, percent sign and space are legal in a path but special in a URI, so a name
    // passed on unescaped would lead to another file.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("OrmLib test? " + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    const std::string file = folder / "100%.db";
    AddFolder("Inbox");
    database.ExecuteSql("vacuum into '" + file + "'");
    CDatabase writer;
    writer.Open(file, false); // which turns the write-ahead log on
    // Closing the last connection removes the log and its index. The reader finds neither and
    // can't create them in this folder.
    writer.Close();
    std::filesystem::permissions(file, std::filesystem::perms(0444));
    std::filesystem::permissions(folder, std::filesystem::perms(0555));
    // Changes the user for file access of this thread only and returns the former one. Without the
    // privilege to do so it changes nothing.
    const int user = setfsuid(65534); // to whom rights matter, where root runs the test
    {
        // The inner block closes the reader before the user is changed back and the folder
        // removed.
        CRecordingDatabase reader;
        EXPECT_EQ(ErrorOf([&] { reader.Open(file, true); }), "no error");
        EXPECT_EQ(ErrorOf([&] { reader.ExecuteSql("select * from folderBean_t"); }), "no error");
    }
    setfsuid(user);
    std::filesystem::permissions(folder, std::filesystem::perms(0755));
    std::filesystem::remove_all(folder);
}

// As on a full disk: SQLite finds no place for the log's index.
TEST_F(DatabaseTest, ReadersWithoutRoomBesideTheFileSeeWhatACrashLeftInTheLog) {
    AddFolder("Inbox");
    const std::string left = path + "-left";
    // The main connection is still open, so the new row is in the log and not yet moved into the
    // main file. That is the state a crash would leave.
    for (const char* suffix : {"", "-wal"})
        std::filesystem::copy_file(path + suffix, left + suffix);
    std::filesystem::create_symlink("nowhere", left + "-shm");
    // Both stay open side by side, so the first must not shut out the second.
    CRecordingDatabase readers[2];
    for (auto& reader : readers) {
        reader.Open(left, true);
        EXPECT_EQ(reader.Get<std::string>("select m_name value from folderBean_t"), "Inbox");
        EXPECT_EQ(ErrorOf([&] { reader.ExecuteSql("delete from folderBean_t"); }),
                  "attempt to write a readonly database");
    }
    for (const char* suffix : {"", "-wal", "-shm"})
        std::filesystem::remove(left + suffix);
}

TEST_F(DatabaseTest, WhatIsLeftOfAClosedDatabaseThrows) {
    const std::string closed = "database error: the database is closed";
    auto folder = AddFolder("Inbox");
    const auto query = database.PrepareQuery<FolderBean>();
    // The query has its text before the close, so running it and setting it anew are both tried on
    // a closed database.
    query->Set("");
    database.Close();
    database.Close();
    EXPECT_EQ(ErrorOf([&] { folder.Update(); }), closed);
    EXPECT_EQ(ErrorOf([&] { query->QueryOne(); }), closed);
    EXPECT_EQ(ErrorOf([&] { query->Set(""); }), closed);
    EXPECT_EQ(ErrorOf([this] { database.QueryForId<MailBean>("a"); }), closed);
    EXPECT_NE(database.BeginTransaction(), 0);
    EXPECT_NE(database.CommitTransaction(), 0);
    int version;
    EXPECT_FALSE(database.QueryDatabaseVersion(&version));

    auto gone = std::make_unique<CRecordingDatabase>();
    Open(*gone);
    folder = gone->QueryForId<FolderBean>(1);
    EXPECT_TRUE(folder.IsValid());
    // Here the database object itself is destroyed, not just closed, and the bean's handle has to
    // notice.
    gone.reset();
    EXPECT_EQ(ErrorOf([&] { folder.Delete(); }), closed);
}

TEST_F(DatabaseTest, AnotherThreadEndsALongQuery) {
    std::atomic<bool> ended = false;
    std::thread worker([&] {
        EXPECT_EQ(ErrorOf([this] {
                      database.Get<int>("with recursive n(i) as (select 1 union all select i+1 from n) "
                                        "select count(*) value from n");
                  }),
                  "database error: interrupted");
        ended = true;
    });
    // An interrupt reaches only statements that are running. One sent before the query starts is
    // lost, so it is repeated until the worker is done.
    while (!ended)
        database.Interrupt();
    worker.join();
    // An interrupt must not linger and hit the next statement.
    AddFolder("Inbox");
}

TEST_F(DatabaseTest, WaitsForALock) {
    // Takes the write lock at once, before anything is written.
    database.ExecuteSql("begin immediate");
    std::thread other([this] {
        CRecordingDatabase writer;
        Open(writer);
        EXPECT_EQ(ErrorOf([&] { writer.CopyBean(FolderBean{0, "Sent"}); }), "no error");
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(200)); // how long the other is kept out
    database.ExecuteSql("commit");
    other.join();
    EXPECT_EQ(database.Get<int>("select count(*) value from folderBean_t"), 1);
}

} // namespace
