#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"

#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/folder/EMailSystemFolderBuilder.h"
#include "Postwerk/email/protocol/EMailDllFolderInfo.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/sync/PostToAccount.h"
#include "Postwerk/email/sync/Retry.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSync.h"

#include <algorithm>
#include <map>

namespace Varnu::PluginNS {

namespace {

void MergeFolderList(CApplicationResource& services, IDllJsonData* list) {
    std::vector<boost::shared_ptr<EMailDllFolderInfo>> folders;
    for (const auto& folder : IEMailFolderList(list).GetList())
        folders.push_back(boost::make_shared<EMailDllFolderInfo>(folder));
    services.EMailSystemFolderBuilder()->Build(folders);
    services.EMailSyncToDbLoop()->AsyncCheckFolder(folders, [context = services.GetContext()] {
        PostToAccount(context, [](CApplicationResource& later) {
            later.EMailFolderMapping()->SyncFromDb();
            later.EMailFolderSyncManager()->SyncInbox(); // a new account has had none so far
        });
    });
}

class CEMailFolderSyncManagerImpl : public CEMailFolderSyncManager {
public:
    using CEMailFolderSyncManager::CEMailFolderSyncManager;

    void Init() override {
        m_isEnabled = true;
        const auto services = GetContext()->AppRes();
        services->EMailFolderManager()->Init();
        const auto connection = IEMailOneSolution::Of(GetContext());
        for (const auto& folder : services->EMailDatabaseManager()->GetFolderList())
            connection->SetUidValidity(folder->m_folderName, static_cast<unsigned>(folder->m_validUID));
    }

    void OnFirstAuthed() override { SyncInbox(); }

    void StopAll() override {
        m_isEnabled = false;
        m_syncs.clear();
        m_latest.reset();
        m_repairs.clear();
        m_listing.Cancel();
    }

    void SyncFolderList() override {
        IEMailOneSolution::Of(GetContext())->AsyncListFolder([context = GetContext()](const auto& result) {
            CMiniComPointerT<IDllJsonData> list;
            if (result->IsSuccess() && result->GetData(list.Receive()))
                PostToAccount(context, [list](CApplicationResource& services) {
                    MergeFolderList(services, list.Get());
                });
            else
                PostToAccount(context, [](CApplicationResource& services) {
                    services.EMailFolderSyncManager<CEMailFolderSyncManagerImpl>()->SyncFolderListLater();
                });
        });
    }

    void SyncInbox() override { CheckAndSyncFolder(GetFolderId(folder_inbox)); }
    void SyncSentbox() override { CheckAndSyncFolder(GetFolderId(folder_sent)); }
    void ResyncInbox() override { ReSyncFolder(GetFolderId(folder_inbox)); }
    void ResyncSentbox() override { ReSyncFolder(GetFolderId(folder_sent)); }

    void CheckAndSyncFolder(int folderId) override {
        if (!Find(folderId))
            ReSyncFolder(folderId);
    }

    void SyncToEMailIndex(int folderId, int index) override {
        CheckAndSyncFolder(folderId);
        if (CEMailFolderSync* sync = Find(folderId))
            sync->SyncToIndex(index);
    }

    void ReSyncFolder(int folderId) override {
        m_syncs.erase(folderId);
        if (auto sync = Create(folderId))
            m_syncs.emplace(folderId, std::move(sync)).first->second->Start();
    }

    void SetNeedResync(const std::vector<int>& folderIds) override {
        PostToAccount(GetContext(), [folderIds](CApplicationResource& services) {
            for (const int folderId : folderIds)
                services.EMailFolderSyncManager<CEMailFolderSyncManagerImpl>()->Outdate(folderId);
        });
    }

    // Stored as not synchronised, it is also walked through when this walk is cut short.
    void RepairFolder(int folderId) override {
        if (const auto folder = GetFolder(folderId))
            folder->SetAllSynced(false);
        ReSyncFolder(folderId);
    }

    void RepairFolderLater(int folderId) override {
        if (m_isEnabled)
            m_repairs[folderId].Schedule([this, folderId] { RepairFolder(folderId); });
    }

    void SyncInboxToLatest() override {
        const int inboxId = GetFolderId(folder_inbox);
        if (!m_latest || m_latest->GetFolderId() != inboxId)
            m_latest = Create(inboxId);
        if (m_latest)
            m_latest->SyncToLatest();
    }

private:
    // Nobody else asks a second time, and without its folders a new account shows no mail.
    void SyncFolderListLater() {
        if (m_isEnabled)
            m_listing.Schedule([this] { SyncFolderList(); });
    }

    // What somebody still waits for doesn't wait for the next request, which may never come.
    void Outdate(int folderId) {
        const auto sync = m_syncs.find(folderId);
        if (sync == m_syncs.end())
            return;
        const auto folder = GetFolder(folderId);
        const bool isAwaited = !sync->second->HasEnded() || (folder && !folder->IsAllSynced());
        m_syncs.erase(sync);
        if (isAwaited)
            ReSyncFolder(folderId);
    }

    int GetFolderId(int type) const {
        return m_isEnabled ? GetContext()->AppRes()->EMailFolderMapping()->GetFolderId(type) : 0;
    }

    boost::shared_ptr<CEMailFolder> GetFolder(int folderId) const {
        return m_isEnabled ? GetContext()->AppRes()->EMailFolderManager()->GetFolderByRecordId(folderId)
                           : nullptr;
    }

    // Null also when the folder has been renamed since: its old name may be another folder's by now.
    CEMailFolderSync* Find(int folderId) const {
        const auto sync = m_syncs.find(folderId);
        const auto folder = sync == m_syncs.end() ? nullptr : GetFolder(folderId);
        return folder && folder->GetFolderName() == sync->second->GetFolderName() ? sync->second.get()
                                                                                  : nullptr;
    }

    // Null for a folder that isn't known yet.
    std::unique_ptr<CEMailFolderSync> Create(int folderId) const {
        const auto folder = GetFolder(folderId);
        return folder ? std::make_unique<CEMailFolderSync>(GetContext(), folder->GetFolderName(), folderId,
                                                           folder->IsAllSynced())
                      : nullptr;
    }

    std::map<int, std::unique_ptr<CEMailFolderSync>> m_syncs; // those that were started, by folder
    std::unique_ptr<CEMailFolderSync> m_latest;
    std::map<int, CRetry> m_repairs;
    CRetry m_listing;
    bool m_isEnabled = true;
};

} // namespace

boost::shared_ptr<CEMailFolderSyncManager>
CEMailFolderSyncManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailFolderSyncManagerImpl>(context);
}

} // namespace Varnu::PluginNS
