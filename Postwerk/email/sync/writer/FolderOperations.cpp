#include "Postwerk/email/sync/writer/EMailSyncToDbLoopActionImpl.h"

#include "Postwerk/email/protocol/EMailDllFolderInfo.h"
#include "Postwerk/email/sync/action/ActionJournal.h"

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;
using Writer = EMailSyncToDbLoopActionImpl;

namespace {

using folder_ptr_t = BeanPointerT<CEMailFolderBean>;
using folder_list_t = std::vector<boost::shared_ptr<EMailDllFolderInfo>>;

folder_ptr_t CreateFolder(CEMailDatabaseManager& database, const std::string& name) {
    folder_ptr_t folder = database.CreateFolderByName(name);
    folder->m_folderName = name;
    return folder;
}

// A mail that lay only there would stay in its conversation and in searches, with no way to read or delete
// it.
void DeleteFolder(write_task_t& task, folder_ptr_t& folder) {
    CActionJournal(task).OnFolderGone(folder->recordid);
    task.SyncDeleteLinksImpl(task.Database().QueryEMailFolderLinkList(folder->recordid, 0, 0));
    folder.Delete();
}

// Of a folder that was never opened, only the server's list has told it. Mails may be on their way there.
unsigned long long NumberingOf(const CEMailFolderBean& folder) {
    return folder.m_validUID != 0 ? folder.m_validUID : folder.GetVersion();
}

struct numberings_t {
    std::multimap<unsigned long long, std::string> unlisted; // with the folder's name
    std::map<unsigned long long, int> listed;                // how many have it
};

// That a folder which is listed for the first time is one that has got another name: no other on either side
// has its numbering.
folder_ptr_t TakeRenamed(std::map<std::string, folder_ptr_t>& unlisted, numberings_t& numberings,
                         const EMailDllFolderInfo& fresh) {
    const auto [first, last] = numberings.unlisted.equal_range(fresh.uidValidity);
    if (fresh.uidValidity == 0 || numberings.listed[fresh.uidValidity] != 1 ||
        std::distance(first, last) != 1)
        return {};
    const folder_ptr_t folder = unlisted.extract(first->second).mapped();
    numberings.unlisted.erase(first);
    folder->SetFolderName(fresh.name, fresh.name);
    return folder;
}

} // namespace

void Writer::AsyncCheckFolder(const folder_list_t& serverFolders, done_t done) {
    __SafePost([=](write_task_t& task) {
        task.AfterCommit(done);
        if (serverFolders.empty()) // every account has an inbox
            return;
        std::map<std::string, folder_ptr_t> stored, unlisted;
        for (const folder_ptr_t& folder : task.Database().GetFolderList())
            unlisted[folder->m_folderName] = folder;
        for (const auto& listed : serverFolders) {
            if (const auto known = unlisted.extract(listed->name))
                stored[listed->name] = known.mapped();
        }
        numberings_t numberings;
        for (const auto& [name, folder] : unlisted)
            numberings.unlisted.emplace(NumberingOf(*folder.GetBean()), name);
        for (const auto& listed : serverFolders)
            ++numberings.listed[listed->uidValidity];
        for (const auto& listed : serverFolders) {
            folder_ptr_t folder = stored[listed->name];
            const bool isKnown = folder.IsValid();
            if (!isKnown)
                folder = TakeRenamed(unlisted, numberings, *listed);
            if (!folder.IsValid()) {
                folder = CreateFolder(task.Database(), listed->name);
                folder->m_validUID = listed->validUID;
            }
            // Some servers tell only with its numbering that there is none.
            const bool isSelectable =
                listed->selectable && (!isKnown || folder->canSelected || listed->uidValidity != 0);
            const auto numbering = listed->uidValidity ? listed->uidValidity : folder->m_version;
            if (std::exchange(folder->m_version, numbering) == numbering && isKnown &&
                folder->m_folderType == listed->boxType && folder->GetKind() == listed->kind &&
                (folder->canSelected != 0) == isSelectable &&
                folder->m_folderDelimiter == listed->delimiter && folder->IsOfOthers() == listed->isOfOthers)
                continue;
            folder->m_folderType = listed->boxType;
            folder->SetKind(listed->kind);
            folder->canSelected = isSelectable;
            folder->m_folderDelimiter = listed->delimiter;
            folder->SetOfOthers(listed->isOfOthers);
            folder.Update();
        }
        for (auto& [name, folder] : unlisted)
            DeleteFolder(task, folder);
    });
}

void Writer::ASyncCreateFolder(const std::string& name, const std::string&) {
    __SafePost([=](write_task_t& task) {
        // It may have been stored as a part of the names of others.
        const auto folders = task.Database().GetFolderList();
        const auto known = std::ranges::find(folders, name, [](auto& each) { return each->m_folderName; });
        folder_ptr_t folder = known == folders.end() ? CreateFolder(task.Database(), name) : *known;
        folder->canSelected = 1;
        folder.Update();
    });
}

// The server has renamed those below it too.
void Writer::ASyncRenameFolder(int folderId, const std::string& rawName, const std::string& name) {
    __SafePost([=](write_task_t& task) {
        folder_ptr_t renamed = task.Database().GetFolder(folderId);
        if (!renamed.IsValid())
            return;
        const std::string former = renamed->m_folderName;
        const std::string& delimiter = renamed->m_folderDelimiter;
        for (folder_ptr_t folder : task.Database().GetFolderList()) {
            if (folder->m_folderName == name && folder->recordid != folderId)
                DeleteFolder(task, folder); // it was only a part of the names of others
            if (delimiter.empty() || !folder->m_folderName.starts_with(former + delimiter))
                continue;
            const std::string rest = folder->m_folderName.substr(former.size());
            folder->SetFolderName(rawName + rest, name + rest);
            folder.Update();
        }
        renamed->SetFolderName(rawName, name);
        renamed.Update();
    });
}

void Writer::ASyncDeleteFolder(int folderId) {
    __SafePost([=](write_task_t& task) {
        if (folder_ptr_t folder = task.Database().GetFolder(folderId); folder.IsValid())
            DeleteFolder(task, folder);
    });
}

void Writer::AsyncUpdateFolder(const CEMailFolderBean& folder) {
    __SafePost([=](write_task_t& task) {
        // One that has been deleted since must not come back.
        if (folder.recordid == 0 || task.Database().GetFolder(folder.recordid).IsValid())
            task.Database().UpdateFolder(folder);
    });
}

} // namespace Varnu::PluginNS
