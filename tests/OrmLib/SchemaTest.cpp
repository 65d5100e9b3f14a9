/*
 * Tests the SQL written for tables and the settings and schema that end up in a real file. Some
 * tests look at the file through the program sqlite3, which is a process and connection of its
 * own; others fill a CTableMetaInfo by hand and compare the statements letter by letter, spaces
 * included. The flags of a column decide its place: an auto-increment key is left out of the
 * insert, and keys move to the where clause. Bind names are listed in the order of the question
 * marks.
 */
#include "Beans.h"
#include "tests/support/OutputOf.h"

using namespace OrmTest;
using testing::ElementsAre;

namespace {

// What the program "sqlite3" prints.
std::string Sqlite3(const std::string& path, const std::string& sql) {
    // The shell sees the path in single quotes and the SQL in double quotes. So the path may hold
    // no single quote, and the SQL no double quote, dollar sign or backtick.
    return OutputOf("sqlite3 '" + path + "' \"" + sql + "\"");
}

TEST_F(DatabaseTest, AnotherProgramReadsTheFileWhileWeWrite) {
    database.SetDatabaseVersion(24576);
    // Added before the transaction begins, so the folder is already committed when the other
    // program looks.
    const int folder = AddFolder("Inbox")->recordId;
    database.BeginTransaction();
    database.CopyBean(MailBean{"a", folder, 1});

    // Sorting by root page shows folderBean_t before the table that refers to it, although the
    // fixture registers MailBean first.
    EXPECT_EQ(Sqlite3(path, "select sql from sqlite_master where name not like 'sqlite_%' order by rootpage"),
              "CREATE TABLE folderBean_t(recordid INTEGER PRIMARY KEY AUTOINCREMENT ,m_name TEXT)\n"
              "CREATE INDEX [folderBean_t_m_name_index] ON [folderBean_t] ([m_name])\n"
              "CREATE TABLE mailBean_t(m_key VARCHAR(30) PRIMARY KEY ,"
              "folderid INTEGER CONSTRAINT [fk_recordid_cc] REFERENCES [folderBean_t]([recordid]) "
              "ON DELETE CASCADE ON UPDATE CASCADE,"
              "uid UNSIGNED INTEGER,display_priority BIGINT,m_subject TEXT,m_content BLOB)\n"
              "CREATE UNIQUE INDEX [mailBean_t_uid_uindex] ON [mailBean_t] ([uid])\n");
    const std::string state = "pragma integrity_check; pragma foreign_key_check; pragma user_version;"
                              "pragma journal_mode; select count(*) from mailBean_t;";
    // The mail isn't committed yet, so the other program counts 0. With the write-ahead log it can
    // read without waiting for the writer, and after the commit it counts 1.
    EXPECT_EQ(Sqlite3(path, state), "ok\n24576\nwal\n0\n");
    EXPECT_EQ(database.CommitTransaction(), 0);
    EXPECT_EQ(Sqlite3(path, state), "ok\n24576\nwal\n1\n");
}

TEST_F(DatabaseTest, WritersKeepFilesWholeAndKeysTogether) {
    const std::string settings =
        "select synchronous||foreign_keys value from pragma_synchronous, pragma_foreign_keys";
    EXPECT_EQ(database.Get<std::string>(settings), "11"); // NORMAL, on
    CRecordingDatabase reader;
    reader.Open(path, true);
    // The second digit is foreign_keys, which is off for a reader; it changes no rows that a key
    // would have to guard.
    EXPECT_EQ(reader.Get<std::string>(settings), "10");
}

TEST_F(DatabaseTest, CreatesOnlyWhatIsMissing) {
    AddFolder("Inbox");
    // With one table gone and one left, CreateModel must add the first without touching the rows
    // of the second. The call after that finds nothing to do.
    database.ExecuteSql("drop table mailBean_t");
    database.CreateModel();
    database.CreateModel();
    EXPECT_EQ(database.Get<int>("select count(*) value from folderBean_t"), 1);
    EXPECT_EQ(database.Get<int>("select count(*) value from mailBean_t"), 0);
}

TEST(TableMetaInfo, WritesTheStatementsOfATable) {
    CTableMetaInfo table("t");
    table.AddColumn("id", "INTEGER", kPrimaryKey | kAutoIncrement);
    table.AddColumn("a", "TEXT", 0);
    table.AddColumn("b", "INTEGER", 0);
    EXPECT_EQ(table.GetAutoIncKeyColumn(), "id");

    const auto insert = table.CreateInsertSql();
    EXPECT_EQ(insert.m_sql, "insert into t(a,b) values(?,?);");
    EXPECT_THAT(insert.m_bind_names, ElementsAre("a", "b"));
    const auto update = table.CreateUpdateSql();
    // The key is bound last, because the where clause follows the assignments.
    EXPECT_EQ(update.m_sql, "update t  set a=?,b=? where id=?");
    EXPECT_THAT(update.m_bind_names, ElementsAre("a", "b", "id"));
    const auto remove = table.CreateDeleteSql();
    EXPECT_EQ(remove.m_sql, "delete from t where id=? ");
    EXPECT_THAT(remove.m_bind_names, ElementsAre("id"));
    EXPECT_EQ(table.CreateQueryByIdSql().m_sql, "select * from t where id=? ");
    EXPECT_EQ(table.CreateQueryAllSql(false), "select me.* from t me");
    EXPECT_EQ(table.CreateQueryAllSql(true), "select distinct me.* from t me");

    // A second key column joins the where clause and stays out of the assignments. The statements
    // are written from the columns as they are at the time of the call.
    table.AddColumn("c", "TEXT", kPrimaryKey);
    EXPECT_EQ(table.CreateQueryByIdSql().m_sql, "select * from t where id=? and c=? ");
    EXPECT_EQ(table.CreateUpdateSql().m_sql, "update t  set a=?,b=? where id=? and c=?");
}

// An update or delete without a where clause would hit the entire table, so a missing key is an
// error.
TEST(TableMetaInfo, ATableWithoutKeysHasNoStatementsForThem) {
    CTableMetaInfo table("t");
    table.AddColumn("a", "TEXT", 0);
    EXPECT_FALSE(table.HasAutoIncKey());
    EXPECT_THROW(table.GetAutoIncKeyColumn(), CDatabaseError);
    EXPECT_THROW(table.CreateUpdateSql(), CDatabaseError);
    EXPECT_THROW(table.CreateDeleteSql(), CDatabaseError);
    EXPECT_THROW(table.CreateQueryByIdSql(), CDatabaseError);
}

TEST(TableMetaInfo, WritesWhatHappensToReferringRows) {
    // The delete clause comes first. 777 and 778 are 0x309 and 0x30A: they differ only in the
    // lowest bits, which turn the delete clause from CASCADE to SET NULL. A clause that is absent
    // still leaves its space, hence the two spaces for 0x100.
    const struct {
        int flags;
        const char* clauses;
    } cases[] = {
        {0x100, "  "},
        {257, " ON DELETE CASCADE "},
        {777, " ON DELETE CASCADE ON UPDATE CASCADE"},
        {778, " ON DELETE SET NULL ON UPDATE CASCADE"},
        {kUpdateSetNull, "  ON UPDATE SET NULL"},
    };
    // The extra parentheses keep the macro from splitting its argument at the commas in the
    // braces.
    for (const auto& [flags, clauses] : cases)
        EXPECT_EQ((CTableRelationship{"t", "c", flags}.GenerateRelationshipSql()),
                  std::string("CONSTRAINT [fk_c_cc] REFERENCES [t]([c])") + clauses);
}

} // namespace
