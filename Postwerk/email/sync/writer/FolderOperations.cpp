#include "Postwerk/email/sync/writer/EMailSyncToDbLoopActionImpl.h"

#include "Postwerk/email/protocol/EMailDllFolderInfo.h"
#include "Postwerk/email/sync/action/ActionJournal.h"

namespace Varnu::PluginNS {

using namespace EMailNS;
using Writer = EMailSyncToDbLoopActionImpl;

namespace {

using folder_ptr_t = BeanPointerT<CEMailFolderBean>;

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

} // namespace

void Writer::AsyncCheckFolder(const std::vector<boost::shared_ptr<EMailDllFolderInfo>>& serverFolders,
                              done_t done) {
    __SafePost([=](write_task_t& task) {
        task.AfterCommit(done);
        if (serverFolders.empty()) // every account has an inbox
            return;
        std::map<std::string, folder_ptr_t> unlisted;
        for (const folder_ptr_t& folder : task.Database().GetFolderList())
            unlisted[folder->m_folderName] = folder;
        for (const auto& listed : serverFolders) {
            auto stored = unlisted.extract(listed->name);
            folder_ptr_t folder = stored ? stored.mapped() : CreateFolder(task.Database(), listed->name);
            if (stored && folder->m_folderType == listed->boxType &&
                (folder->canSelected != 0) == listed->selectable)
                continue;
            if (!stored)
                folder->m_validUID = listed->validUID;
            folder->m_folderType = listed->boxType;
            folder->canSelected = listed->selectable;
            folder.Update();
        }
        for (auto& [name, folder] : unlisted)
            DeleteFolder(task, folder);
    });
}

void Writer::ASyncCreateFolder(const std::string& name, const std::string&) {
    __SafePost([=](write_task_t& task) { CreateFolder(task.Database(), name).Update(); });
}

void Writer::ASyncRenameFolder(int folderId, const std::string& rawName, const std::string& name) {
    __SafePost([=](write_task_t& task) {
        if (folder_ptr_t folder = task.Database().GetFolder(folderId); folder.IsValid()) {
            folder->SetFolderName(rawName, name);
            folder.Update();
        }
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
