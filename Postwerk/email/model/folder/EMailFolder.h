#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"

#include <boost/enable_shared_from_this.hpp>

#include <cstdint>
#include <string>

namespace Varnu::PluginNS {

// One folder, with how far its conversations were paged through and how its last sync ended. UI thread.
class CEMailFolder : public boost::enable_shared_from_this<CEMailFolder>, public CBaseContextObject {
public:
    explicit CEMailFolder(const boost::shared_ptr<EMailNS::CEMailFolderBean>& row);

    int GetRecordId() const;
    int GetFolderType() const;
    int GetKind() const; // its type, or that of Spam or the trash also for others like them
    std::string GetFolderName() const;
    const std::string& GetSortKey(); // of its name
    int GetUnseenCount() const;
    int GetMsgCount() const;
    std::uint64_t GetVersion() const;
    std::uint64_t GetValidUID() const;
    bool CanSelected() const;
    bool IsOfOthers() const;
    bool IsAllSynced() const;

    // Replaces `out` with all pages so far.
    void GetEmailGroupList(email_group_list_t& out);
    bool HasMore() const { return m_hasMore; }

    bool HasNetworkError() const { return m_syncState == SyncState::NetworkError; }
    void SetNothingOnServer();
    void SetNetworkError(bool error);

    // These reach the store, through the writer.
    void SetAllSynced(bool allSynced);
    void SetInfo(int msgCount, int, std::uint64_t version);
    void Delete();

    // These change the object only.
    void UpdateLatestTick(int tick);
    void SetLatestIndex(int index);
    void SetValidUID(std::uint64_t validUID);
    void SetType(int type);
    void SetRawName(const std::string& name) { SetName(name, name); }
    bool SetName(const std::string& rawName, const std::string& name); // false when both are as they were

    void Reload(const ZQ::ORM::BeanPointerT<EMailNS::CEMailFolderBean>& row);

    // The program doesn't call what follows.
    int GetLatestTick() const;
    void SetHasMore(bool hasMore) { m_hasMore = m_hasMore || hasMore; }
    bool HasSyncState() const { return m_syncState == SyncState::Normal; }
    bool Loadmore(); // false when there is no further page

private:
    enum class SyncState { Normal, NetworkError, NothingOnServer };

    void __Store();

    boost::shared_ptr<EMailNS::CEMailFolderBean> m_row;
    std::string m_sortedName, m_sortKey;
    int m_page = 0;
    bool m_hasMore = true;
    SyncState m_syncState = SyncState::Normal;
};

} // namespace Varnu::PluginNS
