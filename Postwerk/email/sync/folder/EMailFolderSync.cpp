/*
 * Keeps one long-lived synchronisation of a folder and, beside it, a short one for new mail.
 * __Init makes the first together with its policy when it is needed, and later calls start the
 * same object again. The policy remembers what has to last between runs, such as whether the first
 * walk is finished. SyncToLatest goes its own way, with a fresh policy and synchronisation at each
 * call.
 */
#include "Postwerk/email/sync/folder/EMailFolderSync.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"

namespace Varnu::PluginNS {

namespace {
constexpr int kLatestCount = 5;
}

CEMailFolderSync::CEMailFolderSync(const boost::shared_ptr<CEMailContext>& context, std::string folderName,
                                   int folderId, bool isAllSynced)
    : CBaseContextObject(context)
    , m_folderName(std::move(folderName))
    , m_folderId(folderId)
    , m_isAllSynced(isAllSynced) {}

// Null once the account has stopped.
CMiniComPointerT<IEMailFolderSync> CEMailFolderSync::CreateSync(Policy& policy) const {
    CMiniComPointerT<IEMailFolderSync> sync;
    IEMailOneSolution::Of(GetContext())->CreateSyncFolder(m_folderName, &policy, sync.Receive());
    return sync;
}

// The policy outlives a failed CreateSync, so a later call tries again with the same state instead
// of a blank one.
void CEMailFolderSync::__Init() {
    if (m_sync)
        return;
    if (!m_policy)
        m_policy = new Policy(GetContext(), m_folderId,
                              m_isAllSynced ? Policy::Extent::Known : Policy::Extent::Whole);
    m_sync = CreateSync(*m_policy);
}

void CEMailFolderSync::Start() {
    __Init();
    if (m_sync)
        m_sync->Start();
}

void CEMailFolderSync::Receive(bool isToldOf) {
    const auto network = GetContext()->NetworkSolution();
    __Init();
    if (m_sync && network && !network->GetLine().IsDown()) { // what keeps it from beginning stays in sight
        if (isToldOf)
            UI::EMailActionMessagePanel::DisplayMessage(LangUtils::GetMText("Sync Folder Now ..."));
        // Comes before Start, so that an end which follows quickly still finds somebody waiting.
        m_policy->AwaitEnd(isToldOf);
    }
    Start();
}

// No __Init here: a folder that was never started stays that way.
void CEMailFolderSync::Compare() {
    if (m_sync)
        m_sync->Start();
}

void CEMailFolderSync::SyncToIndex(int index) {
    __Init();
    if (m_sync && m_policy && m_policy->IsFinished())
        m_sync->SyncToIndex(index);
}

void CEMailFolderSync::SyncToLatest() {
    const CMiniComPointerT<Policy> policy(new Policy(GetContext(), m_folderId, Policy::Extent::NewMail));
    m_latestSync = CreateSync(*policy);
    if (!m_latestSync)
        return;
    m_latestSync->SetSyncCount(kLatestCount);
    UI::EMailActionMessagePanel::DisplayMessage(LangUtils::GetMText("Server Folder Changed ..."));
    m_latestSync->Start();
}

} // namespace Varnu::PluginNS
