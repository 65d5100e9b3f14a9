#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/query/Queries.h"

namespace Varnu::PluginNS::EMailNS {

using Mail = CEMailContentBean;

namespace {

constexpr int kInboxFolderType = 1;
constexpr int kSentFolderType = 2;

const std::string kLatestFirst = " order by me.display_priority desc";
// The first test is there for its index.
const std::string kUnread = "m_readed=0 and (m_flags&1)=0 and m_createDate>0";
const std::string kMailsOfFolder = "select me.* from emailFolderLinkBean_t l"
                                   " cross join emailContentBean_t me on me.contentid=l.emailRecordId"
                                   " where l.folderId={folder}";

id_set_t NewestOfFolderType(CEMailDatabase& database, int type, int n) {
    if (n < 1)
        return {};
    const std::string folders = " in (select recordid from emailFolderBean_t where m_folderType={type})";
    return NewestFirst(
        n,
        [&](long long newest) {
            return Ids(
                database,
                "select contentid value from"
                " (select contentid, m_date from emailContentBean_t order by m_date desc limit {newest}) e"
                " where exists(select 1 from emailFolderLinkBean_t l"
                " where l.emailRecordId=e.contentid and +l.folderId" +
                    folders + ") order by m_date desc limit {n}",
                newest, type, n);
        },
        [&] {
            return Ids(database,
                       "select contentid value from emailContentBean_t"
                       " where contentid in (select emailRecordId from emailFolderLinkBean_t where folderId" +
                           folders + ") order by +m_date desc limit {n}",
                       type, n);
        });
}

// The mails from these addresses, and from the person to them.
id_set_t Exchange(CEMailDatabase& database, const id_set_t& addressIds, const std::string& condition,
                  int trash, int limit) {
    return Ids(database,
               "select distinct e.contentid value from emailAddressLinkBean_t a"
               " cross join emailContentBean_t e on e.contentid=a.contentid where a.addressid" +
                   kInList + " and (a.linktype=0 or a.linktype=1 and " + kIsFromPerson + ") and " +
                   condition + " and " + kMailOutsideTrashAndSpam +
                   " order by e.display_priority desc limit {limit}",
               addressIds, trash, limit);
}

struct priorityBean_t {
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) {
        using ZQ::ORM::OrmFieldT;
        visitor& OrmFieldT("mailId", mailId) & OrmFieldT("groupId", groupId) & OrmFieldT("own", own) &
            OrmFieldT("ofGroup", ofGroup);
    }
    int mailId = 0;
    int groupId = 0;
    unsigned long long own = 0;
    unsigned long long ofGroup = 0;
};

} // namespace

BeanPointerT<Mail> IEMailDatabaseReadManager::GetEMailContent(int contentId) {
    return m_database.QueryForId<Mail>(contentId);
}

BeanPointerT<Mail> IEMailDatabaseReadManager::GetEMailByUniqueId(const std::string& uniqueId) {
    return FirstRow<Mail>(m_database, "where uniqueId={id}", uniqueId);
}

BeanListT<Mail> IEMailDatabaseReadManager::GetEMailContentList(const id_set_t& ids) {
    return Rows<Mail>(m_database, "where me.contentid" + kInList + kLatestFirst, ids);
}

BeanListT<Mail> IEMailDatabaseReadManager::GetEMailListByGroupIdList(const id_set_t& groupIds) {
    return Rows<Mail>(m_database, "where me.groupid" + kInList + kLatestFirst, groupIds);
}

BeanListT<Mail> CEMailDatabaseManager::GetEMailListByGroupId(int groupId) {
    return Rows<Mail>(m_database, "where me.groupid={group}" + kLatestFirst, groupId);
}

int IEMailDatabaseReadManager::CountEMails() {
    return Count(m_database, "from emailContentBean_t");
}

std::vector<int> IEMailDatabaseReadManager::GetAllEMailIds() {
    return Values<int>(m_database,
                       "select contentid value from emailContentBean_t order by display_priority desc");
}

id_set_t IEMailDatabaseReadManager::GetEMailIdsWithSummary() {
    return Ids(m_database, "select contentid value from emailContentBean_t where m_summary<>''");
}

id_set_t IEMailDatabaseReadManager::GetEMailIdListByGroupId(int groupId) {
    return Ids(m_database, "select contentid value from emailContentBean_t where groupid={group}", groupId);
}

id_set_t IEMailDatabaseReadManager::GetEMailIdsInFolder(int folderId) {
    return Ids(m_database, "select emailRecordId value from emailFolderLinkBean_t where folderId={folder}",
               folderId);
}

std::vector<int> IEMailDatabaseReadManager::GetEMailIdsInFolder(const std::vector<int>& groupIds,
                                                                int folderId) {
    return Values<int>(m_database,
                       "select contentid value from emailContentBean_t e where groupid" + kInList +
                           " and ({all}<1 or " + kMailInFolder + ") order by display_priority desc",
                       groupIds, folderId, folderId);
}

bool IEMailDatabaseReadManager::HasUnread(const std::vector<int>& ids) {
    return Count(m_database, "from emailContentBean_t where (m_flags&1)=0 and contentid" + kInList, ids) > 0;
}

int IEMailDatabaseReadManager::GetOnlyFolder(const std::vector<int>& ids) {
    const auto folderIds = Values<int>(m_database,
                                       "select distinct folderId value from emailFolderLinkBean_t where"
                                       " emailRecordId" +
                                           kInList + " limit 2",
                                       ids);
    return folderIds.size() == 1 ? folderIds.front() : 0;
}

BeanListT<Mail> IEMailDatabaseReadManager::GetAllUnreadEMails() {
    return Rows<Mail>(m_database, "where " + kUnread + kLatestFirst);
}

id_set_t IEMailDatabaseReadManager::GetUnreadEMails(int folderId) {
    return Ids(m_database,
               "select contentid value from emailContentBean_t e where " + kUnread + " and " + kMailInFolder,
               folderId);
}

BeanListT<Mail> IEMailDatabaseReadManager::QueryEmailsByMeetingId(const std::string& meetingId) {
    return Rows<Mail>(m_database,
                      "where contentid in (select contentid from emailAttachmentPartBean_t "
                      "where beantype=1 and meetingid={meeting})",
                      meetingId);
}

id_set_t IEMailDatabaseReadManager::QueryLatestNInboxList(int n) {
    return NewestOfFolderType(m_database, kInboxFolderType, n);
}

id_set_t IEMailDatabaseReadManager::QueryLatestNDraftList(int n) {
    return NewestOfFolderType(m_database, kSentFolderType, n);
}

id_set_t IEMailDatabaseReadManager::QueryEMailConversation(const id_set_t& addressIds, int limit) {
    return Exchange(m_database, addressIds, "true", GetTrashFolderId(), limit);
}

id_set_t IEMailDatabaseReadManager::QueryEMailConversationFromAndToStar(const id_set_t& addressIds,
                                                                        int limit) {
    return Exchange(m_database, addressIds, "e.m_starred=1", GetTrashFolderId(), limit);
}

id_set_t IEMailDatabaseReadManager::QueryEMailConversationFromAndToUnread(const id_set_t& addressIds,
                                                                          int limit) {
    return Exchange(m_database, addressIds, "e.m_readed=0", GetTrashFolderId(), limit);
}

id_set_t IEMailDatabaseReadManager::QueryEMailConversationFromAllUnread(const id_set_t& addressIds) {
    return QueryEMailConversationFromAndToUnread(addressIds, -1);
}

id_set_t IEMailDatabaseReadManager::GetFromEmailsByAddress(int addressId) {
    return Ids(m_database,
               "select contentid value from emailContentBean_t e where fromaddressId={address} and " +
                   kMailOutsideTrash,
               addressId, GetTrashFolderId());
}

int CEMailDatabaseManager::GetUnseenCountForFrom(int addressId) {
    return Count(m_database,
                 "from emailContentBean_t e cross join emailFolderLinkBean_t l on l.emailRecordId=e.contentid"
                 " where e.fromaddressId={address} and e.m_readed=0 and l.folderId<>{trash}"
                 " and l.folderId not in " +
                     kSpamAndOtherTrash,
                 addressId, GetTrashFolderId());
}

BeanPointerT<Mail> CEMailDatabaseManager::GetLatestEmailForAddress(int addressId) {
    return FirstRow<Mail>(m_database,
                          "select * from emailContentBean_t e where fromaddressId={address} and " +
                              kMailOutsideTrashAndSpam + " order by serverdate desc",
                          addressId, GetTrashFolderId());
}

BeanPointerT<Mail> CEMailDatabaseManager::GetLocalSameEMail(const std::string& uniqueId) {
    return FirstRow<Mail>(m_database,
                          "cross join emailFolderLinkBean_t l on l.emailRecordId=me.contentid where "
                          "me.uniqueId={id} and +l.emailUID=0",
                          uniqueId);
}

BeanListT<Mail> CEMailDatabaseManager::GetEMailsByMessageId(const std::string& messageId, unsigned int date) {
    return Rows<Mail>(m_database, "where m_messageID={id} and m_date={date} order by contentid limit 20",
                      messageId, date);
}

BeanListT<Mail> CEMailDatabaseManager::GetSentMailsByMessageId(const std::string& messageId) {
    return Rows<Mail>(m_database,
                      "where me.m_messageID={id} and exists(select 1 from emailFolderLinkBean_t l"
                      " join emailFolderBean_t f on f.recordid=l.folderId"
                      " where l.emailRecordId=me.contentid and f.m_folderType={type}) order by contentid",
                      messageId, kSentFolderType);
}

BeanPointerT<Mail> CEMailDatabaseManager::GetEMailContentByFolderAndUID(int folderId, unsigned int uid) {
    return FirstRow<Mail>(m_database, kMailsOfFolder + " and l.emailUID={uid}", folderId, uid);
}

BeanListT<Mail>
CEMailDatabaseManager::GetEMailContentByFolderAndUIDList(int folderId, const std::vector<std::string>& uids) {
    return Rows<Mail>(m_database, kMailsOfFolder + " and l.emailUID" + kInList, folderId,
                      ToNumbers<unsigned int>(uids));
}

BeanListT<Mail> CEMailDatabaseManager::QueryEMailBySubject(const std::string& text, int limit) {
    return Rows<Mail>(m_database, "where m_subject like {filter} order by contentid desc limit {limit}",
                      "%" + text + "%", limit);
}

std::map<int, CEMailDatabaseManager::mail_priority_t>
CEMailDatabaseManager::GetPriorities(const id_set_t& mailIds) {
    std::map<int, mail_priority_t> priorities;
    for (const auto& row : Records<priorityBean_t>(m_database,
                                                   "select e.contentid mailId, g.groupid groupId, "
                                                   "e.display_priority own, g.display_priority ofGroup"
                                                   " from emailContentBean_t e left join emailGroupBean_t g "
                                                   "on g.groupid=e.groupid where e.contentid" +
                                                       kInList,
                                                   mailIds))
        priorities[row->mailId] = {row->own, row->groupId ? std::optional(row->ofGroup) : std::nullopt};
    return priorities;
}

BeanPointerT<Mail> CEMailDatabaseManager::CreateEMailContent(const Mail& mail) {
    return m_database.CopyBean(mail);
}

void CEMailDatabaseManager::RemoveAllEMail() {
    m_database.ExecuteSql("delete from emailContentBean_t");
}

} // namespace Varnu::PluginNS::EMailNS
