#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/store/FolderType.h"
#include "Postwerk/email/store/StoreClients.h"

#include <map>
#include <mutex>

namespace Varnu::PluginNS {

// Which folder is the account's inbox, its trash and so on. Any thread may ask; it changes on the UI thread.
class CEMailFolderMapping : public CBaseContextObject, public IFolderTypeMap {
public:
    using CBaseContextObject::CBaseContextObject;

    int GetFolderId(int type) override;    // 0 when the account has no such folder
    int GetFolderType(int folderId) const; // 0 for the person's own folders
    bool IsInbox(int folderId) const { return GetFolderType(folderId) == folder_inbox; }

    // These two fire onEMailSystemFolderChanged.
    void Set(const std::map<int, int>& folderIdsByType);
    void SyncFromDb();
    void Add(int folderId, int type);

    // The program doesn't call what follows.
    int GetSentFolderId() const; // 0 until SyncFromDb

private:
    mutable std::mutex m_mutex;
    std::map<int, int> m_folderIds; // by type
    int m_sentFolderId = 0;
};

} // namespace Varnu::PluginNS
