/*
 * Keeps the account's folders in a map by record id and answers the getters from it. The first
 * getter runs Init, which reads the rows and hands the types of the system folders to the folder
 * mapping. Later changes come in through UpdateIfExists, RemoveFromCache, Reload and Refresh. A
 * known folder keeps its object through all of these until it is removed, so pointers held
 * elsewhere go on showing current values.
 */
#include "Postwerk/email/model/folder/EMailFolderManager.h"

#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <boost/make_shared.hpp>
#include <ranges>

namespace Varnu::PluginNS {

boost::shared_ptr<CEMailFolderManager>
CEMailFolderManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailFolderManager>(context);
}

void CEMailFolderManager::Init() {
    if (m_initialised)
        return;
    Reload();
    // Set before the mapping is told: Set fires an event, and a listener that calls a getter would
    // otherwise enter Init again, and again.
    m_initialised = true;
    std::map<int, int> folderIdsByType;
    for (const auto& [id, folder] : m_folders) {
        // Hidden folders are passed on too. If two folders have the same type, the one with the
        // higher record id stays, as the map is walked in ascending order.
        if (folder->GetFolderType() != folder_normal)
            folderIdsByType[folder->GetFolderType()] = id;
    }
    CModelServices(*this).FolderMapping()->Set(folderIdsByType);
}

template <class Test>
email_folder_list_t CEMailFolderManager::__Select(const Test& test) {
    Init();
    email_folder_list_t folders;
    for (const auto& [id, folder] : m_folders) {
        if (test(*folder))
            folders.push_back(folder);
    }
    return folders;
}

boost::shared_ptr<CEMailFolder> CEMailFolderManager::GetFolderByRecordId(int recordId) {
    Init();
    const auto found = m_folders.find(recordId);
    return found == m_folders.end() ? nullptr : found->second;
}

// Null when no folder has the type. Of several it is the one with the lowest record id.
boost::shared_ptr<CEMailFolder> CEMailFolderManager::GetFolderByFolderType(int folderType) {
    const auto folders = __Select([&](auto& folder) { return folder.GetFolderType() == folderType; });
    return folders.empty() ? nullptr : folders.front();
}

email_folder_list_t CEMailFolderManager::GetAll() {
    return __Select([](auto&) { return true; });
}

email_folder_list_t CEMailFolderManager::GetList() {
    return __Select([](auto& folder) { return folder.GetFolderType() == folder_normal; });
}

email_folder_list_t CEMailFolderManager::GetNormalFolderList() {
    // A multimap, so that two folders with the same sort key both stay in the list. They then
    // follow each other by record id, the order in which GetList gives them.
    std::multimap<std::string, boost::shared_ptr<CEMailFolder>> byName;
    for (const auto& folder : GetList())
        if (folder->CanSelected())
            byName.emplace(folder->GetSortKey(), folder);
    const auto folders = std::views::values(byName);
    return {folders.begin(), folders.end()};
}

email_folder_list_t CEMailFolderManager::GetSystemFolderList() {
    return __Select([](auto& folder) {
        return folder.GetFolderType() != folder_normal && folder.GetFolderType() != folder_hidden;
    });
}

// Unknown folders are reported and not added; that is left to Reload. With folder 3 known and 8
// not, {3, 8} brings 3 up to its row and returns true. A known folder whose row is gone keeps its
// old values. Before the first use the map is empty, so any id counts as unknown.
bool CEMailFolderManager::UpdateIfExists(const id_set_t& recordIds) {
    bool hasUnknown = false;
    for (const int id : recordIds) {
        const auto found = m_folders.find(id);
        if (found == m_folders.end())
            hasUnknown = true;
        else if (const auto row = CModelServices(*this).Database()->GetFolder(id); row.IsValid())
            found->second->Reload(row);
    }
    return hasUnknown;
}

void CEMailFolderManager::RemoveFromCache(const id_set_t& recordIds) {
    for (const int id : recordIds)
        m_folders.erase(id);
}

// Folders that are known already are neither updated nor removed here, even if their rows have
// changed or gone.
void CEMailFolderManager::Reload() {
    for (const auto& row : CModelServices(*this).Database()->GetFolderList()) {
        if (!m_folders.contains(row->recordid))
            m_folders[row->recordid] = boost::make_shared<CEMailFolder>(row.GetBean());
    }
}

// Builds a new map from the stored rows: folders without a row drop out, known ones keep their
// object and take over the row, new ones are added. It doesn't set m_initialised, so the next
// getter still runs Init if nothing has before.
void CEMailFolderManager::Refresh() {
    std::map<int, boost::shared_ptr<CEMailFolder>> stored;
    for (const auto& row : CModelServices(*this).Database()->GetFolderList()) {
        const auto known = m_folders.find(row->recordid);
        const auto folder =
            known == m_folders.end() ? boost::make_shared<CEMailFolder>(row.GetBean()) : known->second;
        folder->Reload(row);
        stored[row->recordid] = folder;
    }
    m_folders = std::move(stored);
}

} // namespace Varnu::PluginNS
