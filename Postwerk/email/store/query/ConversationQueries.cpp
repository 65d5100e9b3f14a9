#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/query/Queries.h"

#include <limits>

namespace Varnu::PluginNS::EMailNS {

using Group = CEMailGroupBean;

namespace {

const std::string kLatestFirst = " order by me.display_priority desc, me.groupid desc";
const std::string kGroupsOfFolder = "where me.groupid in (select e.groupid from emailFolderLinkBean_t l"
                                    " cross join emailContentBean_t e on e.contentid=l.emailRecordId"
                                    " where l.folderId={folder})";

struct folderPriorityBean_t {
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) {
        visitor& ZQ::ORM::OrmFieldT("folderId", folderId) & ZQ::ORM::OrmFieldT("priority", priority);
    }
    int folderId = 0;
    unsigned long long priority = 0;
};

struct placeBean_t {
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) {
        visitor& ZQ::ORM::OrmFieldT("groupid", groupId) & ZQ::ORM::OrmFieldT("m_date", date) &
            ZQ::ORM::OrmFieldT("display_priority", priority) & ZQ::ORM::OrmFieldT("listed", listed);
    }
    int groupId = 0, date = 0;
    unsigned long long priority = 0;
    int listed = 0;
};

const std::string kPlaces = "select groupid, m_date, display_priority, {folder}=0 or exists("
                            "select 1 from emailContentBean_t e cross join emailFolderLinkBean_t l"
                            " on l.emailRecordId=e.contentid where e.groupid=me.groupid"
                            " and +l.folderId={sameFolder}) listed from emailGroupBean_t me where ";

conversation_places_t Listed(const BeanListT<placeBean_t>& rows) {
    conversation_places_t places;
    for (const auto& row : rows)
        if (row->listed)
            places.push_back({row->groupId, row->date, row->priority});
    return places;
}

} // namespace

BeanPointerT<Group> IEMailDatabaseReadManager::QueryEMailGroupById(int groupId) {
    return m_database.QueryForId<Group>(groupId);
}

BeanListT<Group> IEMailDatabaseReadManager::QueryGroupListForFolder(int folderId, int limit) {
    return NewestFirst(
        limit,
        [&](long long newest) {
            return Rows<Group>(
                m_database,
                "select me.* from (select * from emailGroupBean_t me" + kLatestFirst +
                    " limit {newest}) me"
                    " where exists(select 1 from emailContentBean_t e where e.groupid=me.groupid and " +
                    kMailInFolder + ")" + kLatestFirst + " limit {limit}",
                newest, folderId, limit);
        },
        [&] {
            return Rows<Group>(m_database, kGroupsOfFolder + kLatestFirst + " limit {limit}", folderId,
                               limit);
        });
}

BeanListT<Group> CEMailDatabaseManager::QueryGroupListForFolder(int folderId, unsigned long long bound,
                                                                int groupId, int limit) {
    if (bound == 0)
        return QueryGroupListForFolder(folderId, limit);
    return Rows<Group>(m_database,
                       kGroupsOfFolder + " and me.display_priority<={bound} and me.groupid<{group}" +
                           kLatestFirst + " limit {limit}",
                       folderId, bound, groupId, limit);
}

BeanListT<Group> IEMailDatabaseReadManager::QueryGroupListForVIPUnread(int folderId, int) {
    return Rows<Group>(m_database,
                       "where me.groupid in (select e.groupid from emailContactGroupBean_t g"
                       " cross join emailPureAddressBean_t a on a.m_type=g.recordid"
                       " cross join emailContentBean_t e on e.fromaddressId=a.addressid"
                       " where g.groupType={vip} and e.m_readed=0 and " +
                           kMailInFolder + ")" + kLatestFirst,
                       kVipGroupType, folderId);
}

BeanListT<Group> IEMailDatabaseReadManager::QueryGroupListForCustomized(int folderId, int limit) {
    return Rows<Group>(m_database,
                       "where exists(select 1 from emailContentBean_t e"
                       " left join emailPureAddressBean_t a on a.addressid=e.fromaddressId"
                       " left join emailContactGroupBean_t g on g.recordid=a.m_type"
                       " where e.groupid=me.groupid and (g.groupType is null"
                       " or case g.groupType when {vip} then e.m_readed=1 else a.hidden=0 end) and " +
                           kMailInFolder + ")" + kLatestFirst + " limit {limit}",
                       kVipGroupType, folderId, limit);
}

conversation_places_t IEMailDatabaseReadManager::GetPlacesInFolder(int folderId,
                                                                   std::optional<conversation_place_t>& last,
                                                                   int count) {
    const long long bound = last ? last->priority : std::numeric_limits<long long>::max();
    const auto rows = Records<placeBean_t>(
        m_database,
        kPlaces + "display_priority<={bound} and (display_priority<{sameBound} or groupid<{group})" +
            kLatestFirst + " limit {count}",
        folderId, folderId, bound, bound, last ? last->groupId : 0, count);
    last.reset();
    if (std::ssize(rows) == count)
        last = {rows.back()->groupId, rows.back()->date, rows.back()->priority};
    return Listed(rows);
}

conversation_places_t IEMailDatabaseReadManager::GetPlaces(const id_set_t& groupIds, int folderId) {
    return Listed(Records<placeBean_t>(m_database, kPlaces + "groupid" + kInList + kLatestFirst, folderId,
                                       folderId, groupIds));
}

id_set_t IEMailDatabaseReadManager::GetGroupIdsOfMails(const std::vector<std::string>& contentIds) {
    return Ids(m_database,
               "select distinct groupid value from emailContentBean_t where groupid>0 and contentid" +
                   kInList,
               ToNumbers<int>(contentIds));
}

id_set_t IEMailDatabaseReadManager::GetGroupsWithin(const std::vector<int>& mailIds, int folderId) {
    return Ids(
        m_database,
        "select groupid value from emailContentBean_t e where groupid in"
        " (select groupid from emailContentBean_t where contentid" +
            kInList + ") and ({all}<1 or " + kMailInFolder +
            ") and groupid>0 group by groupid having min(contentid in (select value from json_each({same})))",
        mailIds, folderId, folderId, mailIds);
}

std::vector<int> IEMailDatabaseReadManager::QueryEMailFavList(int limit) {
    return Values<int>(m_database,
                       "select me.groupid value from emailGroupBean_t me"
                       " where me.groupid in (select groupid from emailContentBean_t where m_starred=1)" +
                           kLatestFirst + " limit {limit}",
                       limit);
}

std::vector<int> IEMailDatabaseReadManager::GetUnseenGroupList(int folderId, int limit) {
    const auto among = [&](long long newest) {
        return Values<int>(
            m_database,
            "select groupid value from (select groupid, display_priority from emailContentBean_t e"
            " where e.m_readed=0 and " +
                kMailInFolder +
                " order by display_priority desc limit {newest})"
                " where groupid>0 group by groupid order by max(display_priority) desc limit {limit}",
            folderId, newest, limit);
    };
    return NewestFirst(limit, among, [&] { return among(-1); });
}

id_set_t IEMailDatabaseReadManager::GetUnreadGroupsFrom(const id_set_t& senderIds, int folderId) {
    return Ids(m_database,
               "select distinct groupid value from emailContentBean_t e"
               " where fromaddressId" +
                   kInList + " and m_readed=0 and groupid>0 and " + kMailInFolder,
               senderIds, folderId);
}

std::vector<int> IEMailDatabaseReadManager::GetContactGroupThreadList(int categoryId, int limit) {
    const std::string rest = " where a.addressid=e.fromaddressId and a.m_type={category} and +e.groupid>0"
                             " group by +e.groupid order by max(e.display_priority) desc limit {limit}";
    return NewestFirst(
        limit,
        [&](long long newest) {
            return Values<int>(m_database,
                               "select e.groupid value from (select groupid, fromaddressId, display_priority"
                               " from emailContentBean_t order by display_priority desc limit {newest}) e"
                               " cross join emailPureAddressBean_t a" +
                                   rest,
                               newest, categoryId, limit);
        },
        [&] {
            return Values<int>(
                m_database,
                "select e.groupid value from emailPureAddressBean_t a cross join emailContentBean_t e" + rest,
                categoryId, limit);
        });
}

BeanListT<Group> IEMailDatabaseReadManager::GetGroupListByIdList(const std::vector<std::string>& groupIds) {
    return Rows<Group>(m_database, "where me.groupid" + kInList + kLatestFirst, ToNumbers<int>(groupIds));
}

BeanListT<Group>
IEMailDatabaseReadManager::GetGroupListByContentIdList(const std::vector<std::string>& contentIds) {
    return Rows<Group>(m_database,
                       "where me.groupid in (select groupid from emailContentBean_t where contentid" +
                           kInList + ")" + kLatestFirst,
                       ToNumbers<int>(contentIds));
}

BeanListT<Group> CEMailDatabaseManager::GetEMailGroupByRefIdList(const std::vector<std::string>& refIds) {
    return Rows<Group>(
        m_database, "where me.groupid in (select groupid from emailRefIdBean_t where refid" + kInList + ")",
        refIds);
}

std::map<int, std::set<std::uint64_t>>
CEMailDatabaseManager::GetGroupPrioritiesByFolder(const id_set_t& groupIds) {
    std::map<int, std::set<std::uint64_t>> priorities;
    for (const auto& row : Records<folderPriorityBean_t>(
             m_database,
             "select distinct l.folderId folderId, g.display_priority priority from emailGroupBean_t g"
             " cross join emailContentBean_t e on e.groupid=g.groupid"
             " cross join emailFolderLinkBean_t l on l.emailRecordId=e.contentid where g.groupid" +
                 kInList,
             groupIds))
        priorities[row->folderId].insert(row->priority);
    return priorities;
}

BeanPointerT<Group> CEMailDatabaseManager::CreateEMailGroup(const Group& group) {
    return m_database.CopyBean(group);
}

BeanPointerT<Group> CEMailDatabaseManager::GetOrCreateGroupByThreadId(const std::string& threadId,
                                                                      int localId) {
    // The index holds only the ids that aren't empty, and serves only a statement that says so.
    const std::string indexed = threadId.empty() ? "" : " and m_threadId<>''";
    if (const auto found = FirstRow<Group>(m_database, "where m_threadId={thread}" + indexed, threadId);
        found.IsValid())
        return found;
    if (auto local = QueryEMailGroupById(localId); local.IsValid() && local->m_threadId.empty()) {
        local->m_threadId = threadId;
        local->m_fromServer = 1;
        local.Update();
        return local;
    }
    Group group;
    group.m_threadId = threadId;
    group.m_fromServer = 1;
    return CreateEMailGroup(group);
}

int CEMailDatabaseManager::FindThreadOf(const std::vector<std::string>& messageIds) {
    const auto found =
        Values<int>(m_database,
                    "select g.groupid value from (select groupid, m_messageID, m_date from emailContentBean_t"
                    " order by m_date desc limit 5000) e cross join emailGroupBean_t g on g.groupid=e.groupid"
                    " where g.m_threadId<>'' and e.m_messageID" +
                        kInList + " order by e.m_date desc limit 1",
                    messageIds);
    return found.empty() ? 0 : found.front();
}

void CEMailDatabaseManager::RemoveAllGroup() {
    m_database.ExecuteSql("delete from emailGroupBean_t");
}

BeanPointerT<CEMailRefIdBean> IEMailDatabaseReadManager::GetEMailByRefId(const std::string& refId) {
    return m_database.QueryForId<CEMailRefIdBean>(refId);
}

BeanListT<CEMailRefIdBean> IEMailDatabaseReadManager::GetRefIdList(int groupId) {
    return Rows<CEMailRefIdBean>(m_database, "where me.groupid={group}", groupId);
}

BeanPointerT<CEMailRefIdBean> CEMailDatabaseManager::GetOrCreateEMailRefId(const std::string& refId,
                                                                           int groupId) {
    const auto found = GetEMailByRefId(refId);
    return found.IsValid() ? found : CreateEMailRefId(refId, groupId);
}

BeanPointerT<CEMailRefIdBean> CEMailDatabaseManager::CreateEMailRefId(const std::string& refId, int groupId) {
    CEMailRefIdBean reference;
    reference.refid = refId;
    reference.groupid = groupId;
    return m_database.CopyBean(reference);
}

} // namespace Varnu::PluginNS::EMailNS
