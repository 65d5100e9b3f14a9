/*
 * Finds an account's database by its file name below the account's folder and runs SQL on it, with
 * a connection of its own for each call and each row given as one string. The consistency check
 * puts its queries through the same call operator and expects no rows from them. A missing file or
 * a failed statement is reported as a test expectation and doesn't stop the caller.
 */
#include "tests/Postwerk/sync/Tables.h"

#include <gmock/gmock.h>
#include <sqlite3.h>

Tables::Tables(const std::filesystem::path& accountFolder, const std::string& name) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(accountFolder)) {
        // The walk goes on after a match, so with several the last one visited wins.
        if (entry.path().filename() == name)
            m_file = entry.path();
    }
    EXPECT_FALSE(m_file.empty()) << name;
}

Tables::Rows Tables::operator()(const std::string& sql) const {
    sqlite3* database = nullptr;
    sqlite3_open_v2(m_file.c_str(), &database, SQLITE_OPEN_READWRITE, nullptr);
    // Another connection may hold a lock on the file, so a statement waits up to a minute before
    // it fails as busy.
    sqlite3_busy_timeout(database, 60'000);
    Rows rows;
    const auto add = [](void* list, int count, char** values, char**) {
        std::string& row = static_cast<Rows*>(list)->emplace_back();
        // NULL reads as an empty column: 1, NULL, 2 becomes "1||2".
        for (int i = 0; i < count; ++i)
            row.append(i ? "|" : "").append(values[i] ? values[i] : "");
        return 0;
    };
    EXPECT_EQ(sqlite3_exec(database, sql.c_str(), add, &rows, nullptr), SQLITE_OK)
        << sqlite3_errmsg(database);
    sqlite3_close(database);
    return rows;
}

void Tables::ExpectConsistent() const {
    // Each query selects the rows that are wrong. A group of three mails with m_readed 1, 0 and 1
    // must hold m_num 3 and m_readed 0; "is not" also reports a NULL, which != would pass over.
    for (
        const char* faults : {
            "pragma foreign_key_check",
            R"(select m_folderName from emailFolderBean_t f where m_nUnSeenCount !=
                (select count(*) from emailFolderLinkBean_t join emailContentBean_t on contentid = emailRecordId
                 where folderId = f.recordid and m_readed = 0))",
            R"(select groupid from emailGroupBean_t g where (m_num, m_readed, m_starred, display_priority) is not
                (select count(*), min(m_readed), max(m_starred), max(display_priority) from emailContentBean_t
                 where groupid = g.groupid)
                or not exists (select 1 from emailContentBean_t where contentid = g.m_latestEMailId
                               and groupid = g.groupid and serverdate = g.m_date))",
            R"(select m_address from emailPureAddressBean_t a where m_unseencount !=
                (select count(*) from emailContentBean_t m cross join emailFolderLinkBean_t on contentid = emailRecordId
                 cross join emailFolderBean_t f on f.recordid = folderId
                 where fromaddressId = a.addressid and m_readed = 0 and m_folderType not in (4, 5) and (f.m_flags & 6) = 0))",
            R"(select m_subject from emailContentBean_t where groupid is null
                or contentid not in (select emailRecordId from emailFolderLinkBean_t))",
            "select emailUID from emailFolderLinkBean_t where emailUID group by folderId, emailUID having "
            "count(*) > 1",
        })
        EXPECT_THAT((*this)(faults), testing::IsEmpty()) << faults;
}
