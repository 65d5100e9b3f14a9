#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <functional>
#include <vector>

namespace Varnu::PluginNS {

// Decides when which of an account's folders is synchronised: the one that is shown every few seconds, each
// that was opened once every minute or so, and the list of folders with them. UI thread.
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
    // Gives the account's folder of this type, and makes it on the server when there is none. 0 when that
    // fails.
    virtual void RequireSystemFolder(int type, std::function<void(int folderId)> done) = 0;

    // These start a folder that has not been started, and else bring what has changed since.
    virtual void SyncInbox() = 0;
    virtual void SyncSentbox() = 0;
    virtual void CheckAndSyncFolder(int folderId) = 0; // which is shown from now on
    virtual void ResyncInbox() = 0;
    virtual void ResyncSentbox() = 0;
    virtual void ReSyncFolder(int folderId) = 0;
    // Tells the person when it begins and ends, unless it is a part of something else that they wait for.
    virtual void ReceiveFolder(int folderId, bool isToldOf) = 0;
    // The same for every folder that was opened once, and the list of folders.
    virtual void SyncAllFolders() = 0;
    // For folders that have been started. Any thread.
    virtual void SetNeedResync(const std::vector<int>& folderIds) = 0;

    // Gives one of whose mail a search doesn't know much, or 0: the inbox while that is still to come, or
    // else one that is too large to be fetched unasked and that nobody has opened yet. At the start it comes
    // once the server has counted the mails.
    virtual void FindUnsearchedFolder(const std::function<void(int folderId)>& done) = 0;

    // Starts a folder that has not been started, and goes on until that many of its newest mails are covered.
    virtual void SyncToEMailIndex(int folderId, int index) = 0;
    // For a folder whose stored mails may differ from the server's anywhere: walks through all of it, at once
    // or after a pause that grows with each call.
    virtual void RepairFolder(int folderId) = 0;
    virtual void RepairFolderLater(int folderId) = 0;
    // For one whose stored UIDs may mean other mails: all of it comes anew.
    virtual void FetchAnew(int folderId) = 0;

    // Fetches the inbox's new mail.
    virtual void SyncInboxToLatest() = 0;

    // How often it looks at the folder that is shown: every 15 seconds, unless a test is in a hurry.
    static void SetLookInterval(int milliseconds);

    // The program doesn't call what follows.
    void SyncAllSystemFolder() {}
};

} // namespace Varnu::PluginNS
