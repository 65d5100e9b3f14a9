#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <vector>

namespace Varnu::PluginNS {

// Decides when which of an account's folders is synchronised: each once after it was first asked for, and
// again when it is told so. UI thread.
class CEMailFolderSyncManager : public CBaseContextObject {
public:
    static boost::shared_ptr<CEMailFolderSyncManager>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // What an account does at its start.
    void Connect() {
        Init();
        SyncFolderList();
        OnFirstAuthed();
    }
    // Before the account's first command: the connection learns what numbering the stored UIDs belong to.
    virtual void Init() = 0;
    virtual void OnFirstAuthed() = 0;
    virtual void StopAll() = 0;

    // Makes the stored folders those of the server.
    virtual void SyncFolderList() = 0;

    // These start a folder that has not been started.
    virtual void SyncInbox() = 0;
    virtual void SyncSentbox() = 0;
    virtual void CheckAndSyncFolder(int folderId) = 0;
    // Also goes on until that many of the folder's newest mails are covered.
    virtual void SyncToEMailIndex(int folderId, int index) = 0;

    // These start afresh.
    virtual void ResyncInbox() = 0;
    virtual void ResyncSentbox() = 0;
    virtual void ReSyncFolder(int folderId) = 0;
    // The next request for one of these folders starts afresh. Any thread.
    virtual void SetNeedResync(const std::vector<int>& folderIds) = 0;
    // For a folder whose stored mails may differ from the server's anywhere: walks through all of it, at once
    // or after a pause that grows with each call.
    virtual void RepairFolder(int folderId) = 0;
    virtual void RepairFolderLater(int folderId) = 0;

    // Fetches the inbox's new mail.
    virtual void SyncInboxToLatest() = 0;
    void SyncAllSystemFolder() {}
};

} // namespace Varnu::PluginNS
