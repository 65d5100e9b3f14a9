/*
 * Opens the record file of an account, brings an older table up to date and gives access to its
 * rows. InitForUser has to succeed before the rest is used. Begin, commit and rollback share one
 * flag, so that code with a transaction of its own can run within another's. Results that report a
 * failure are turned into exceptions by __Expect.
 */
#include "CloudFile/manager/DatabaseManager.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "OrmLib/orm/DatabaseError.h"

#include <algorithm>

namespace Varnu {
namespace {

using Bean::CCloudFileInfoBean;

// A file with this number or a higher one skips the check of its columns. A column added to the
// list below therefore reaches such files only when this is raised.
constexpr int kVersion = 21254;

struct tableColumnBean_t {
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) { visitor& ZQ::ORM::OrmFieldT("name", name); }
    std::string name;
};

} // namespace

void CDatabaseManager::InitForUser(const std::string& account) {
    // Cleared first and set last: if a step between them throws, IsOpen stays false and the next
    // operation opens the file afresh.
    m_path.clear();
    m_database.Close();
    const std::wstring path = PathUtils::Combine(CGlobalPathManager::GetAppDataFolder(), account, "rorir.db");
    m_database.Open(CCodecConvertHelper::UnicodeToUtf8(path), false);
    m_database.RegisterBeanClass<CCloudFileInfoBean>();
    // Comes before CreateModel. In a new file there is no table yet, so no column is added, and
    // CreateModel then makes it.
    __Checkersion();
    BeginTransaction();
    m_database.CreateModel();
    CommintTransaction();
    m_path = path;
}

bool CDatabaseManager::IsOpen() const {
    return !m_path.empty() && FileActionUtils::IsExists(m_path);
}

void CDatabaseManager::__Checkersion() {
    int version = 0;
    __Expect(m_database.QueryDatabaseVersion(&version));
    if (version >= kVersion)
        return;
    __OnModuleVersionChanged();
    // Written only after the columns are there. If adding one fails, the next opening tries again
    // and skips those that were added already.
    __Expect(m_database.SetDatabaseVersion(kVersion));
}

// Older files know nothing of uploads in parts.
void CDatabaseManager::__OnModuleVersionChanged() {
    std::vector<ZQ::ORM::BeanPointerT<tableColumnBean_t>> columns;
    m_database.PrepareQuery<tableColumnBean_t>()
        ->SimpleSet("PRAGMA table_info(cloudFileInfoBean_t)")
        .Query(columns);
    if (columns.empty())
        return;
    const std::pair<std::string, const char*> added[] = {{"m_alreadyUploadParts", " INTEGER DEFAULT 0"},
                                                         {"m_uploadId", " TEXT DEFAULT ''"}};
    // Looks at the table itself, as adding a column that exists would be an error in SQLite.
    for (const auto& column : added)
        if (std::ranges::none_of(columns, [&](const auto& known) { return known->name == column.first; }))
            m_database.ExecuteSql("ALTER TABLE  cloudFileInfoBean_t ADD COLUMN " + column.first +
                                  column.second);
}

void CDatabaseManager::__Expect(bool succeeded) {
    if (!succeeded)
        throw ZQ::ORM::CDatabaseError("database error: " + m_database.GetTransactionError());
}

void CDatabaseManager::BeginTransaction() {
    // A begin within a transaction just joins it. The flag is set only once the database has
    // agreed.
    if (!m_inTransaction)
        __Expect(m_database.BeginTransaction() == 0);
    m_inTransaction = true;
}

void CDatabaseManager::CommintTransaction() {
    if (std::exchange(m_inTransaction, false))
        __Expect(m_database.CommitTransaction() == 0);
}

void CDatabaseManager::RollbackTransaction() {
    // The result isn't checked, as this is called while an error is being handled, and another
    // exception would escape from there.
    if (std::exchange(m_inTransaction, false))
        m_database.RollbackTransaction();
}

CDatabaseManager::row_t CDatabaseManager::GetCloudFileInfo(const std::string& guid) {
    // For an unknown guid the row isn't valid; callers check that before they use it.
    return m_database.QueryForId<CCloudFileInfoBean>(guid);
}

std::vector<CDatabaseManager::row_t> CDatabaseManager::QueryAllCloudFileInfo() {
    std::vector<row_t> rows;
    m_database.PrepareQuery<CCloudFileInfoBean>()->Set("order by me.m_createDate desc").Query(rows);
    return rows;
}

CDatabaseManager::row_t CDatabaseManager::CopyCloudFileInfoBean(const CCloudFileInfoBean& record) {
    return m_database.CopyBean(record);
}

void CDatabaseManager::InitCloudFileState() {
    // 0 is cloudfile_uploading and 1 cloudfile_failed. The numbers are stored in the files, so the
    // order of the enum must stay.
    m_database.ExecuteSql("update cloudFileInfoBean_t set m_state = 1 where m_state = 0");
}

bool CDatabaseManager::DeleteItem(const std::string& guid) {
    row_t row = GetCloudFileInfo(guid);
    if (!row.IsValid())
        return false;
    row.Delete();
    return true;
}

bool CDatabaseManager::DeleteItemList(const std::vector<std::string>& guids) {
    bool allFound = true;
    // A guid that isn't there doesn't stop the others from being deleted, as &= calls DeleteItem
    // in each round.
    for (const std::string& guid : guids)
        allFound &= DeleteItem(guid);
    return allFound;
}

} // namespace Varnu
