// The file as the sqlite3 program makes and reads it, and files that are out of order.
#include "StoreAlone.h"
#include "tests/support/Files.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/email/store/EMailDatabaseLifeCycle.h"
#include "Postwerk/notify/AppActions.h"

#include <fstream>

using std::filesystem::path;
using testing::ElementsAre;
using ZQ::ORM::CDatabaseError;

namespace {

// Builds the message that the user is expected to see, from the same translated text as the
// program, with the account's address filled in.
std::wstring Text(const char* id, const std::wstring& address = L"me@example.org") {
    return AnyFormatString(LangUtils::GetMText(id), address);
}

// A sound file answers with its version and "ok"; the foreign key check prints nothing unless a
// row breaks a reference.
const std::string kChecks = "pragma user_version; pragma integrity_check; pragma foreign_key_check;";

class StoreFile : public StoreAlone {
protected:
    // TEST_DATA must be set, since a path can't be made from the null that getenv would give.
    static std::string Schema() { return ReadFile(path(std::getenv("TEST_DATA")) / "store/emails.sql"); }

    // Takes out of the current schema what came after that version.
    static std::string SchemaOf(int version) {
        std::string sql = Schema();
        // The number is the first version that has the columns, and they are dropped for lower
        // ones. For 21000 the entries from 21248 upwards go, while those of 20992 and 20480 stay.
        const std::tuple<int, const char*, std::vector<const char*>> later[] = {
            {24577,
             "emailMeetingBean_t",
             {"alertlead", "snoozed", "occurrences", "sequence", "inviter", "fromothers", "invitersince"}},
            {24577, "emailMeetingResponseBean_t", {"answeredsequence", "answeredstart", "uninvited"}},
            {24577, "emailMeetingRuleBean_t", {"clockchanges"}},
            {21760, "emailMeetingBean_t", {"alerttime", "flag", "bAllDay"}},
            {21760, "emailMeetingResponseBean_t", {"required", "syncflag", "emailrecordid"}},
            {21504, "emailPureAddressBean_t", {"m_createdate"}},
            {21248, "draftAttachmentBean_t", {"content"}},
            {20992, "emailDraftBean_t", {"m_draftType", "m_sent", "answeredId", "answeredSender"}},
            {20480, "emailPureAddressBean_t", {"m_type"}},
            {20480, "emailContentBean_t", {"fromaddressId"}}};
        // Goes for every version, and ahead of the columns, because SQLite refuses to drop a
        // column that an index uses. The draft added at the end lets the tests see whether old
        // data survives.
        sql += "drop index emailPureAddressBean_t_m_type_index; drop table pendingActionBean_t;";
        for (const auto& [since, table, columns] : later)
            for (const char* column : version < since ? columns : std::vector<const char*>())
                sql += std::string("alter table ") + table + " drop column " + column + ";";
        return sql + "insert into emailDraftBean_t(m_guid, m_body) values('old', 'kept');" +
               "pragma user_version=" + std::to_string(version) + ";";
    }

    // Gives StoreAccount a step that fills the folder before the store opens it. The SQL is
    // captured by copy, as the caller's string may be a temporary.
    static auto Made(const std::string& sql) {
        return [sql](const path& folder) { Sqlite3(folder / "emails.db", sql); };
    }

    // Runs the query on an empty database with the current schema, so expected results needn't be
    // written out.
    static std::string Reference(const std::string& query) { return Sqlite3(":memory:", Schema() + query); }
};

TEST_F(StoreFile, ANewOneHasTheSchemaOfAllReleases) {
    StoreAccount account;
    AddFolders(account);
    account.AddMail({.folderId = kInbox});
    // Spaces and line breaks are taken out, so that the layout of the statements makes no
    // difference.
    const std::string statements = "select replace(replace(sql, ' ', ''), char(10), '') from sqlite_master "
                                   "where name like '%Bean%' order by name;";
    const path file = account.Folder() / "emails.db";
    EXPECT_EQ(Sqlite3(file, statements), Reference(statements));
    EXPECT_EQ(
        Sqlite3(file,
                "select type, count(*) from sqlite_master where name not like 'sqlite%' group by type;"),
        "index|33\ntable|18");
    EXPECT_EQ(Sqlite3(file, kChecks), "24576\nok");
    EXPECT_THAT(told, ElementsAre());
}

TEST_F(StoreFile, OldOnesMigrate) {
    // Meetings lie in "calendar.db", so the tables here need no new columns.
    const std::string columns =
        "select m.name, c.name, c.type from sqlite_master m, pragma_table_info(m.name) c "
        "where c.name not in ('alertlead', 'snoozed', 'occurrences', 'sequence', 'inviter', 'fromothers', "
        "'invitersince', 'answeredsequence', 'answeredstart', 'uninvited', 'clockchanges') order by 1, 2;"
        "select name from sqlite_master where name like '%index' order by 1;";
    // An old file may also lack these tables altogether, and the migration must not stumble over
    // that.
    const std::string noMeetings = "drop table emailMeetingBean_t; drop table emailMeetingResponseBean_t;";
    // This one already bears the current version 24576 but lacks three columns, so the number
    // alone can't decide what has to be added.
    const std::string noMailDates = Schema() +
                                    "alter table pendingActionBean_t drop column mailDate;"
                                    "alter table emailDraftBean_t drop column answeredId;"
                                    "alter table emailDraftBean_t drop column answeredSender;"
                                    "insert into emailDraftBean_t(m_guid, m_body) values('old', 'kept');"
                                    "pragma user_version=24576;";
    // The versions lie on and just below the steps at which columns came in, such as 20479 and
    // 20480. 0 is what SQLite reports for a file that was never given a version.
    for (const std::string& sql :
         {SchemaOf(-1), SchemaOf(0), SchemaOf(20479), SchemaOf(20480), SchemaOf(20991), SchemaOf(21000),
          SchemaOf(21000) + noMeetings, SchemaOf(21503), SchemaOf(21759), SchemaOf(24320), noMailDates}) {
        // Names the failing case by the end of its SQL, which holds the version.
        SCOPED_TRACE(sql.substr(sql.rfind("pragma")));
        StoreAccount account("me@example.org", Made(sql));
        const path file = account.Folder() / "emails.db";
        // Compared in order of name, since a column added by a migration stands at the end of its
        // table. The types must agree as well.
        EXPECT_EQ(Sqlite3(file, columns), Reference(columns));
        EXPECT_EQ(account.Read().GetEmailDraft("old")->m_body, "kept");
        AddFolders(account);
        // Writes to the migrated file, so that the checks below also cover new rows beside the
        // old.
        account.AddMail({.folderId = kInbox});
        EXPECT_EQ(Sqlite3(file, kChecks), "24576\nok");
    }
}

TEST_F(StoreFile, AMigrationThatFailsLeavesNothing) {
    // The name of an index that it wants to make is taken.
    StoreAccount account("me@example.org",
                         Made(SchemaOf(20479) + "create table emailPureAddressBean_t_m_type_index(a);"));
    // Neither the version nor the draft table has changed: its 13 columns are those without the
    // four that 20992 brought. Steps done before the failure are thus taken back with it.
    EXPECT_EQ(Sqlite3(account.Folder() / "emails.db",
                      "pragma user_version; select count(*) from pragma_table_info('emailDraftBean_t');"),
              "20479\n13");
    EXPECT_THAT(told, ElementsAre(Text("database_unwritable")));
}

TEST_F(StoreFile, ANewerOneIsUsedAsItIs) {
    // One above the current 24576. The user is told and the data can be read, but no index is made
    // and the version is not lowered.
    StoreAccount account("me@example.org", Made(SchemaOf(24577)));
    EXPECT_THAT(told, ElementsAre(Text("database_newer")));
    EXPECT_EQ(account.Read().GetEmailDraft("old")->m_body, "kept");
    EXPECT_EQ(
        Sqlite3(
            account.Folder() / "emails.db",
            "pragma user_version; select count(*) from sqlite_master where type='index' and sql not null;"),
        "24577\n12");
}

TEST_F(StoreFile, OneThatIsNoDatabaseIsKeptAndTheOtherAccountsGoOn) {
    const std::string rubbish(5000, 'x');
    StoreAccount broken("broken@example.org",
                        [&](const path& folder) { std::ofstream(folder / "emails.db") << rubbish; });
    StoreAccount sound;
    // Reading from the broken account gives an empty list, while writing throws. The user hears of
    // it once, and the file is kept byte for byte, so its contents aren't lost by starting afresh.
    EXPECT_TRUE(broken.Read().GetFolderList().empty());
    EXPECT_THROW(AddFolders(broken), CDatabaseError);
    AddFolders(sound);
    EXPECT_EQ(sound.Read().GetFolderList().size(), 4u);
    EXPECT_THAT(told, ElementsAre(Text("database_damaged", L"broken@example.org")));
    EXPECT_EQ(ReadFile(broken.Folder() / "emails.db"), rubbish);
}

TEST(DamagedCalendar, IsToldAndLeavesTheMailReadable) {
    std::vector<std::wstring> told;
    // This test has no fixture to collect the messages, so it swaps the handler itself. The lambda
    // refers to the local list and must be replaced again before that goes out of scope.
    const auto show = std::exchange(CAppActions::Table().showError,
                                    [&](const std::wstring& text) { told.push_back(text); });
    StoreAccount account("me@example.org", [](const path& folder) {
        std::ofstream(folder / "calendar.db") << std::string(5000, 'x');
    });
    CAppActions::Table().showError = show;
    EXPECT_THAT(told, ElementsAre(Text("database_damaged")));
    const int folder = account.AddFolder("INBOX");
    EXPECT_TRUE(account.Read().GetFolder(folder).IsValid());
    // The missing calendar shows as an invalid bean here, not as an exception.
    EXPECT_FALSE(account.Services().CalendarDatabaseManager()->QueryMeetingBean("m").IsValid());
}

TEST_F(StoreFile, DamageThatAQueryMeetsIsToldOnce) {
    StoreAccount account("me@example.org", [](const path& folder) {
        const path file = folder / "emails.db";
        // SQLite numbers its pages from 1, so page 5 of 4096 bytes starts at (5 - 1) * 4096 =
        // 16384. Only the beginning of the draft table's first page is overwritten; the file still
        // opens, and the damage is met when drafts are queried.
        const int place =
            std::stoi(Sqlite3(file, SchemaOf(24576) + "select (rootpage - 1) * page_size from sqlite_master,"
                                                      " pragma_page_size where name='emailDraftBean_t';"));
        std::fstream(file).seekp(place) << std::string(100, 'x');
    });
    EXPECT_THROW(account.Read().GetEmailDraft("old"), CDatabaseError);
    EXPECT_THROW(account.Read().GetDraftCount(), CDatabaseError);
    // The other tables are intact, so writing folders still works after both failures.
    AddFolders(account);
    EXPECT_THAT(told, ElementsAre(Text("database_damaged")));
}

TEST_F(StoreFile, AnUnwritableOneCanBeRead) {
    StoreAccount account("me@example.org", [](const path& folder) {
        // The file is complete before its header is changed: byte 18 holds the format version for
        // writing, and SQLite opens a file for reading only if that is above 2.
        Made(SchemaOf(24576))(folder);
        // Makes SQLite refuse to write, which access rights don't do for every user.
        std::fstream(folder / "emails.db").seekp(18).put(3);
    });
    const std::string before = ReadFile(account.Folder() / "emails.db");
    EXPECT_EQ(account.Read().GetEmailDraft("old")->m_body, "kept");
    EXPECT_THROW(AddFolders(account), CDatabaseError);
    EXPECT_THAT(told, ElementsAre(Text("database_unwritable")));
    // The refused write must not have touched the file at all.
    EXPECT_EQ(ReadFile(account.Folder() / "emails.db"), before);
}

// As on a full disk, or in a folder that can't be written: SQLite finds no place for the log.
TEST_F(StoreFile, OneWithoutRoomBesideItCanBeRead) {
    // The address contains %, ? and #, which have a meaning in a URI, and it must come out
    // unchanged in the message.
    StoreAccount account("50%25?#@example.org", [](const path& folder) {
        // The WAL mode is kept in the file itself, so the next connection wants emails.db-shm and
        // finds a link that leads nowhere.
        Made(SchemaOf(24576) + "pragma journal_mode=wal;")(folder);
        std::filesystem::create_symlink("nowhere", folder / "emails.db-shm");
    });
    EXPECT_EQ(account.Read().GetEmailDraft("old")->m_body, "kept");
    EXPECT_THROW(AddFolders(account), CDatabaseError);
    EXPECT_THAT(told, ElementsAre(Text("database_unwritable", L"50%25?#@example.org")));
}

// Plays the full disk: SQLite reports the same error when a database may not grow beyond its page
// limit.
struct CrampedStore : Store {
    using Store::Store;
    void LimitPages(int pages) { m_database.ExecuteSql("pragma max_page_count=" + std::to_string(pages)); }
};

TEST_F(StoreFile, AFullDiskTakesTheWholeWorkBack) {
    // Must come before the account is made, because the cast in storeMails relies on its store
    // being a CrampedStore.
    CAccountServices::Table()[AccountService::EMailDatabaseWriteManager].create =
        CAccountServices::Construct<CrampedStore>;
    StoreAccount account;
    AddFolders(account);
    const auto storeMails = [&](int pages) {
        account.Write([&](Store& store) {
            static_cast<CrampedStore&>(store).LimitPages(pages);
            store.Atomically([&] {
                // 20 texts of 50000 bytes need about 1 MB, but 150 pages of 4096 bytes hold
                // 614400, so the space runs out partway through.
                for (int i = 0; i < 20; ++i)
                    account.AddMail(store, {.folderId = kInbox, .text = std::string(50000, 'x')});
            });
        });
    };
    EXPECT_THROW(storeMails(150), CDatabaseError);
    // The second failure in a row throws again but is not told again.
    EXPECT_THROW(storeMails(150), CDatabaseError);
    EXPECT_THAT(told, ElementsAre(Text("database_full")));
    const path file = account.Folder() / "emails.db";
    // No conversation is left, so the mails that still fitted before the failure were taken back
    // too.
    EXPECT_EQ(Sqlite3(file, kChecks + "select count(*) from emailGroupBean_t;"), "24576\nok\n0");

    storeMails(100000);
    EXPECT_EQ(account.Read().GetEMailLinkCountByFolder(kInbox), 20);

    CEMailDatabaseLifeCycle::SetCalm(std::chrono::milliseconds(0));
    // The file is already larger than 150 pages. SQLite sets no limit below the present size, so
    // here it simply can't grow. With a calm of zero this failure is told anew; the value is
    // static, so it is raised again afterwards for later tests.
    EXPECT_THROW(storeMails(150), CDatabaseError);
    CEMailDatabaseLifeCycle::SetCalm(std::chrono::minutes(10));
    EXPECT_THAT(told, ElementsAre(Text("database_full"), Text("database_full"))) << "it is full once more";
}

} // namespace
