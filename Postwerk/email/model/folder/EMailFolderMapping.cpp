/*
 * Translates between folder types and folder ids with one map that a mutex guards, as other
 * threads may ask while it changes. The folder manager replaces the whole map through Set when it
 * first reads the folders, and SyncFromDb does so after a fresh read. Add changes a single entry
 * and fires no event.
 */
#include "Postwerk/email/model/folder/EMailFolderMapping.h"

#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <algorithm>

namespace Varnu::PluginNS {

int CEMailFolderMapping::GetFolderId(int type) {
    const std::lock_guard lock(m_mutex);
    const auto found = m_folderIds.find(type);
    return found == m_folderIds.end() ? 0 : found->second;
}

int CEMailFolderMapping::GetFolderType(int folderId) const {
    const std::lock_guard lock(m_mutex);
    const auto found =
        std::ranges::find_if(m_folderIds, [&](const auto& entry) { return entry.second == folderId; });
    return found == m_folderIds.end() ? folder_normal : found->first;
}

int CEMailFolderMapping::GetSentFolderId() const {
    const std::lock_guard lock(m_mutex);
    return m_sentFolderId;
}

void CEMailFolderMapping::Set(const std::map<int, int>& folderIdsByType) {
    {
        // The lock ends before the event is fired. A listener may ask for a folder id at once, and
        // the same thread can't take this mutex twice.
        const std::lock_guard lock(m_mutex);
        m_folderIds = folderIdsByType;
    }
    if (const auto notifications = GetContext()->UINotifyManager())
        notifications->onEMailSystemFolderChanged.Fire();
}

void CEMailFolderMapping::SyncFromDb() {
    const auto folders = CModelServices(*this).Folders();
    // The system folders below come from the manager's memory, so that has to be brought up to the
    // rows first.
    folders->Refresh();
    std::map<int, int> folderIdsByType;
    for (const auto& folder : folders->GetSystemFolderList())
        folderIdsByType[folder->GetFolderType()] = folder->GetRecordId();
    {
        // Taken this late because GetSystemFolderList may run the manager's Init, which calls Set
        // on the mapping and locks there. For the same reason the block ends before Set is called
        // below.
        const std::lock_guard lock(m_mutex);
        m_sentFolderId = folderIdsByType.contains(folder_sent) ? folderIdsByType[folder_sent] : 0;
    }
    Set(folderIdsByType);
}

void CEMailFolderMapping::Add(int folderId, int type) {
    const std::lock_guard lock(m_mutex);
    m_folderIds[type] = folderId;
}

} // namespace Varnu::PluginNS
