#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/query/Queries.h"

namespace Varnu::PluginNS::EMailNS {

using Folder = CEMailFolderBean;
using Link = CEMailFolderLinkBean;

BeanListT<Folder> IEMailDatabaseReadManager::GetFolderList() {
    return AllRows<Folder>(m_database);
}

BeanPointerT<Folder> IEMailDatabaseReadManager::GetFolder(int recordId) {
    return m_database.QueryForId<Folder>(recordId);
}

BeanPointerT<Folder> CEMailDatabaseManager::CreateFolderByName(const std::string& rawName) {
    Folder folder;
    folder.m_folderRawName = rawName;
    return m_database.CopyBean(folder);
}

void CEMailDatabaseManager::UpdateFolder(const Folder& folder) {
    const auto syncState = [](auto& of) { return std::tie(of.m_nMsgCount, of.m_version, of.syncAll); };
    auto stored = GetFolder(folder.recordid);
    if (!stored.IsValid()) {
        m_database.CopyBean(folder);
    } else if (syncState(*stored.GetBean()) != syncState(folder)) {
        syncState(*stored.GetBean()) = syncState(folder);
        stored.Update();
    }
}

int IEMailDatabaseReadManager::GetFolderUnseenCount(int folderId) {
    return Count(m_database,
                 "from emailContentBean_t e cross join emailFolderLinkBean_t l on l.emailRecordId=e.contentid"
                 " where e.m_readed=0 and +l.folderId={folder}",
                 folderId);
}

int CEMailDatabaseManager::GetUnseenCount(int folderId) {
    return Count(m_database,
                 "from emailFolderLinkBean_t l join emailContentBean_t e on e.contentid=l.emailRecordId"
                 " where l.folderId={folder} and (e.m_flags&1)=0 and e.m_createDate>0",
                 folderId);
}

int IEMailDatabaseReadManager::GetEMailLinkCountByFolder(int folderId) {
    return Count(m_database, "from emailFolderLinkBean_t where folderId={folder}", folderId);
}

BeanPointerT<Link> IEMailDatabaseReadManager::GetEMailLink(int recordId) {
    return m_database.QueryForId<Link>(recordId);
}

BeanListT<Link> IEMailDatabaseReadManager::GetEMailLinkList(int emailRecordId) {
    return Rows<Link>(m_database, "where emailRecordId={mail} order by recordId", emailRecordId);
}

BeanListT<Link> IEMailDatabaseReadManager::GetEMailLinkListByEmailIdList(const id_set_t& ids) {
    return Rows<Link>(m_database, "where emailRecordId" + kInList, ids);
}

BeanPointerT<Link> IEMailDatabaseReadManager::GetEMailLinkByFolderAndEMailId(int folderId,
                                                                             int emailRecordId) {
    return FirstRow<Link>(m_database, "where emailRecordId={mail} and +folderId={folder}", emailRecordId,
                          folderId);
}

BeanPointerT<Link> IEMailDatabaseReadManager::QueryEMailLinkItemByFolderAndUID(int folderId,
                                                                               unsigned int uid) {
    return FirstRow<Link>(m_database, "where folderId={folder} and emailUID={uid}", folderId, uid);
}

BeanPointerT<Link> IEMailDatabaseReadManager::GetEMailByUniqueIdAndFolder(int folderId,
                                                                          const std::string& uniqueId) {
    return FirstRow<Link>(m_database,
                          "select l.* from emailContentBean_t e cross join emailFolderLinkBean_t l on "
                          "l.emailRecordId=e.contentid"
                          " where e.uniqueId={id} and +l.folderId={folder} and l.emailUID<>0",
                          uniqueId, folderId);
}

BeanListT<Link> IEMailDatabaseReadManager::QueryEMailFolderLinkList(int folderId, unsigned int fromUid,
                                                                    unsigned int maxUid) {
    constexpr long long kUids = 1LL << 32;
    const long long from = std::max(fromUid, 1u);
    const long long end = maxUid ? maxUid : kUids;
    BeanListT<Link> links;
    // UIDs from 2^31 on are stored as negative numbers.
    for (const long long shift : {0LL, kUids})
        std::ranges::move(Rows<Link>(m_database,
                                     "where folderId={folder} and emailUID>={from} and emailUID<{end}",
                                     folderId, from - shift, end - shift),
                          std::back_inserter(links));
    return links;
}

bool CEMailDatabaseManager::GetEMailIdList(int folderId, const std::vector<unsigned int>& uids,
                                           std::vector<unsigned int>& found) {
    std::ranges::copy(
        Values<unsigned int>(
            m_database,
            "select emailUID value from emailFolderLinkBean_t where folderId={folder} and emailUID" + kInList,
            folderId, uids),
        std::back_inserter(found));
    return true;
}

BeanPointerT<Link> CEMailDatabaseManager::GetOrCreateLinkItem(int emailRecordId, int folderId,
                                                              unsigned int uid) {
    const auto found =
        FirstRow<Link>(m_database, "where emailRecordId={mail} and +folderId={folder} and +emailUID={uid}",
                       emailRecordId, folderId, uid);
    return found.IsValid() ? found : CreateFolderLinkItem(emailRecordId, folderId, uid);
}

BeanPointerT<Link> CEMailDatabaseManager::CreateFolderLinkItem(int emailRecordId, int folderId,
                                                               unsigned int uid) {
    Link link;
    link.emailRecordId = emailRecordId;
    link.folderId = folderId;
    link.emailUID = static_cast<int>(uid);
    return m_database.CopyBean(link);
}

} // namespace Varnu::PluginNS::EMailNS
