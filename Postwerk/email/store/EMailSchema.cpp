#include "Postwerk/email/store/EMailSchema.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "Postwerk/email/store/query/Queries.h"

#include <algorithm>

namespace Varnu::PluginNS::EMailNS {

namespace {

constexpr struct {
    int since;
    const char *table, *column, *type, *defaultValue;
} kAddedColumns[] = {
    {0x5500, "emailMeetingBean_t", "alerttime", "INTEGER", "0"},
    {0x5500, "emailMeetingBean_t", "flag", "INTEGER", "0"},
    {0x5500, "emailMeetingBean_t", "bAllDay", "INTEGER", "0"},
    {0x5500, "emailMeetingResponseBean_t", "required", "INTEGER", "0"},
    {0x5500, "emailMeetingResponseBean_t", "syncflag", "INTEGER", "0"},
    {0x5500, "emailMeetingResponseBean_t", "emailrecordid", "INTEGER", "0"},
    {0x5400, "emailPureAddressBean_t", "m_createdate", "INTEGER", "0"},
    {0x5300, "draftAttachmentBean_t", "content", "TEXT", "''"},
    {0x5200, "emailDraftBean_t", "m_draftType", "INTEGER", "0"},
    {0x5200, "emailDraftBean_t", "m_sent", "TEXT", "''"},
    {0x5000, "emailPureAddressBean_t", "m_type", "INTEGER", "0"},
    {0x5000, "emailContentBean_t", "fromaddressId", "INTEGER", "0"},
};

// What keeps queries and cascading deletes from reading whole tables. No statement depends on them, so they
// need no version. Those of a mail's links and parts have one column, which keeps their rows in stored order.
constexpr struct {
    const char *name, *on;
} kQueryIndexes[] = {
    {"mail_by_group", "emailContentBean_t(groupid, display_priority)"},
    {"mail_by_sender", "emailContentBean_t(fromaddressId, serverdate)"},
    {"mail_by_date", "emailContentBean_t(m_date)"},
    {"unread_by_sender", "emailContentBean_t(fromaddressId, m_readed) where m_readed=0"},
    {"unread_by_priority", "emailContentBean_t(m_readed, display_priority) where m_readed=0"},
    {"without_text", "emailContentBean_t(m_summary, display_priority) where m_summary=''"},
    {"starred_by_group", "emailContentBean_t(m_starred, groupid) where m_starred=1"},
    {"link_by_mail", "emailFolderLinkBean_t(emailRecordId)"},
    {"link_by_folder", "emailFolderLinkBean_t(folderId, emailUID)"},
    {"address_link_by_mail", "emailAddressLinkBean_t(contentid)"},
    {"address_link_by_address", "emailAddressLinkBean_t(addressid)"},
    {"text_by_mail", "emailTextPartBean_t(contentid)"},
    {"attachment_by_mail", "emailAttachmentPartBean_t(contentid)"},
    {"invitation_by_meeting", "emailAttachmentPartBean_t(meetingid) where beantype=1"},
    {"action_by_place", "pendingActionBean_t(folderId, uid)"},
    {"action_by_mail", "pendingActionBean_t(mailId)"},
    {"reference_by_group", "emailRefIdBean_t(groupid)"},
    {"group_by_thread", "emailGroupBean_t(m_threadId) where m_threadId<>''"},
};

} // namespace

bool CEMailSchema::CheckVersion() {
    int version = 0;
    m_database.QueryDatabaseVersion(&version);
    if (version > kVersion)
        return false;
    if (version < kVersion)
        __Migrate(version);
    // A file that can't be written can still be read without them.
    GuardedCall([this] {
        m_database.CreateModel(); // a table that came without a new version, and columns
        __CheckTableColumn("emailDraftBean_t", "answeredId", "INTEGER", "0");
        __CheckTableColumn("emailDraftBean_t", "answeredSender", "TEXT", "''");
        __CheckTableColumn("pendingActionBean_t", "mailDate", "UNSIGNED INTEGER", "0");
        __AddQueryIndexes();
    });
    return true;
}

void CEMailSchema::__Migrate(int version) {
    const auto require = [this](bool done) {
        if (!done)
            throw ZQ::ORM::CDatabaseError("database error: can't migrate. " +
                                          m_database.GetTransactionError());
    };
    require(m_database.BeginTransaction() == 0);
    try {
        __OnModuleVersionChanged(version);
        require(m_database.SetDatabaseVersion(kVersion));
    } catch (...) {
        m_database.RollbackTransaction();
        throw;
    }
    require(m_database.CommitTransaction() == 0);
}

// Also for version 0, which need not be a new file.
void CEMailSchema::__OnModuleVersionChanged(int version) {
    for (const auto& [since, table, column, type, defaultValue] : kAddedColumns)
        if (version < since)
            __CheckTableColumn(table, column, type, defaultValue);
    m_database.CreateModel();
}

void CEMailSchema::__CheckTableColumn(const std::string& table, const std::string& column,
                                      const std::string& type, const std::string& defaultValue) {
    const auto columns =
        Values<std::string>(m_database, "select name value from pragma_table_info({table})", table);
    if (!columns.empty() && std::ranges::find(columns, column) == columns.end())
        m_database.ExecuteSql(AnyFormatString("ALTER TABLE %1% ADD COLUMN %2% %3% DEFAULT %4%", table, column,
                                              type, defaultValue));
}

void CEMailSchema::__AddQueryIndexes() {
    for (const auto& [name, on] : kQueryIndexes)
        m_database.ExecuteSql(AnyFormatString("create index if not exists %1% on %2%", name, on));
}

} // namespace Varnu::PluginNS::EMailNS
