/*
 * Passes each call on to a SyncRun, which does the work.
 */
#pragma once

#include "platform/mailwire/Solution.h"
#include "platform/mailwire/account/sync/SyncRun.h"

namespace Mailwire {

// The program's hold on a synchronisation; releasing it ends the run.
class FolderSync : public CBaseMiniComImplT<FolderSync, IEMailFolderSync> {
public:
    FolderSync(std::shared_ptr<Account> account, std::string folder, IFolderSyncPolicy* policy)
        : m_run(std::make_shared<SyncRun>(std::move(account), std::move(folder), policy)) {}
    // Releases the run rather than destroying it: shared ownership lets the run outlive this
    // object while something else, such as a queued task, still refers to it.
    ~FolderSync() override { m_run->Release(); }

    void Start() override { m_run->Start(); }
    void SetSyncCount(int count) override { m_run->SetSyncCount(count); }
    void SyncToIndex(int index) override { m_run->SyncToIndex(index); }

private:
    const std::shared_ptr<SyncRun> m_run;
};

} // namespace Mailwire
