#pragma once

#include "Postwerk/email/sync/folder/EMailFolderSyncPolicy.h"
#include "platform/mailwire/Solution.h"

#include <string>

namespace Varnu::PluginNS {

// Holds the synchronisations of one folder; they end when it goes. UI thread.
class CEMailFolderSync : public CBaseContextObject {
public:
    CEMailFolderSync(const boost::shared_ptr<CEMailContext>& context, std::string folderName, int folderId,
                     bool isAllSynced);

    const std::string& GetFolderName() const { return m_folderName; }
    int GetFolderId() const { return m_folderId; }

    bool HasEnded() const { return m_policy && m_policy->HasEnded(); }

    void Start();
    // The same, or else a comparison, for a person who waits for it and hears when it begins and ends, unless
    // it is a part of something else.
    void Receive(bool isToldOf);
    // Brings what other programs have done since. Silent, and cheap when that is nothing.
    void Compare();
    // Goes on until that many of the newest mails are covered. During the first walk through the folder it
    // does nothing.
    void SyncToIndex(int index);
    // Fetches new mail, beside the other synchronisation and in place of the last one of its kind.
    void SyncToLatest();

private:
    using Policy = EMailFolderSyncPolicyImpl;

    void __Init();
    CMiniComPointerT<IEMailFolderSync> CreateSync(Policy& policy) const;

    const std::string m_folderName;
    const int m_folderId;
    const bool m_isAllSynced;
    CMiniComPointerT<Policy> m_policy;
    CMiniComPointerT<IEMailFolderSync> m_sync;
    CMiniComPointerT<IEMailFolderSync> m_latestSync;
};

} // namespace Varnu::PluginNS
