/*
 * Keeps one CEMailFolderSync per started folder and lets a repeating timer decide when they are
 * compared with the server. A look either compares the shown folder or begins a round, which
 * fetches the server's folder list, compares the started folders and starts a limited number of
 * others. Requests go through Find, which gives a usable synchronisation, or through Renew and
 * Restart, which put a new one in its place. Init sets this up and StopAll takes it down;
 * afterwards m_isEnabled makes the folder lookups come back empty, so late callbacks find nothing
 * to work on.
 */
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"

#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/protocol/EMailDllFolderInfo.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/sync/Retry.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSync.h"
#include "Postwerk/email/sync/folder/ServerFolderList.h"

#include <algorithm>
#include <map>
#include <set>

namespace Varnu::PluginNS {

namespace {

// In milliseconds, and shared by all managers. It is read whenever the next look is scheduled, so
// a change takes effect one look later. With 15 000 and two looks per round, a round begins about
// every 30 seconds.
int g_lookInterval = 15'000;
constexpr int kLooksPerRound = 2; // at all that were opened once
constexpr int kStartsPerRound = 5, kSmallStartsPerRound = 30;
constexpr int kSmallFolder = 500; // mails; it is fetched without having been opened

class CEMailFolderSyncManagerImpl : public CEMailFolderSyncManager {
public:
    using CEMailFolderSyncManager::CEMailFolderSyncManager;

    void Init() override {
        m_isEnabled = true;
        m_isInRound = false;
        m_list = std::make_shared<CServerFolderList>(GetContext());
        GetContext()->AppRes()->EMailFolderManager()->Init();
        TellNumberings();
        m_nextLook.Reset(UILoop::DelayPost([this] { Look(); }, g_lookInterval));
    }

    void OnFirstAuthed() override { SyncInbox(); }

    void StopAll() override {
        // Comes first, since from here on GetFolderId gives 0 and GetFolder null to whatever still
        // calls in.
        m_isEnabled = false;
        m_list.reset();
        m_toldNames.clear();
        m_syncs.clear();
        m_latest.reset();
        m_repairs.clear();
        m_listing.Cancel();
        m_nextLook.Reset();
    }

    // Nobody else asks a second time, and without its folders a new account shows no mail.
    void SyncFolderList() override {
        if (m_list)
            m_list->Sync([this](const auto& folders) {
                // An empty list is taken for a failed fetch: another try is scheduled, and nothing
                // else is done with it.
                if (folders.empty())
                    return m_listing.Schedule([this] { SyncFolderList(); });
                TellNumberings();
                SyncInbox(); // a new account has had none so far
            });
    }

    void RequireSystemFolder(int type, std::function<void(int)> done) override {
        const int known = GetFolderId(type);
        // After StopAll the id is 0 and the list is gone, so done gets 0 at once.
        known || !m_list ? done(known) : m_list->Require(type, std::move(done));
    }

    void SyncInbox() override { ReSyncFolder(GetFolderId(folder_inbox)); }
    void SyncSentbox() override { ReSyncFolder(GetFolderId(folder_sent)); }
    void ResyncInbox() override { SyncInbox(); }
    void ResyncSentbox() override { SyncSentbox(); }

    void CheckAndSyncFolder(int folderId) override {
        m_shownId = folderId;
        ReSyncFolder(folderId);
    }

    void ReSyncFolder(int folderId) override {
        if (CEMailFolderSync* const sync = Find(folderId))
            sync->Compare();
        else
            Restart(folderId);
    }

    void ReceiveFolder(int folderId, bool isToldOf) override {
        CEMailFolderSync* const known = Find(folderId);
        // Renew and not Restart: Receive has to note that somebody waits before it starts the
        // synchronisation itself.
        if (CEMailFolderSync* const sync = known ? known : Renew(folderId))
            sync->Receive(isToldOf);
    }

    // An answer may take as long as the server is away.
    void SyncAllFolders() override {
        // The list is asked for first, because exchange would otherwise set the flag with no
        // answer to come that clears it. While a round waits for its answer, further calls do
        // nothing.
        if (!m_list || std::exchange(m_isInRound, true))
            return;
        m_list->Follow([this](const auto& folders) {
            m_isInRound = false;
            TellNumberings();
            SyncOpenedFolders(folders);
        });
    }

    void SetNeedResync(const std::vector<int>& folderIds) override {
        PostToAccount(GetContext(), [folderIds](CApplicationResource& services) {
            const auto self = services.EMailFolderSyncManager<CEMailFolderSyncManagerImpl>();
            for (const int folderId : folderIds) {
                if (CEMailFolderSync* const sync = self->Find(folderId))
                    sync->Compare();
            }
        });
    }

    void SyncToEMailIndex(int folderId, int index) override {
        if (!Find(folderId))
            Restart(folderId);
        // Looked up again, as Restart may have failed. A folder whose first walk has only just
        // begun ignores the index; one that was stored as whole takes it.
        if (CEMailFolderSync* const sync = Find(folderId))
            sync->SyncToIndex(index);
    }

    void FindUnsearchedFolder(const std::function<void(int)>& done) override {
        if (m_hasCounted) {
            const int unopenedId = Find(m_unopenedId) ? 0 : m_unopenedId;
            return done(IsInboxComing() ? GetFolderId(folder_inbox) : unopenedId);
        }
        m_awaitsCount = done; // whoever has asked before is out of sight
        // If a round is already under way this does nothing, and that round gives the answer.
        SyncAllFolders();
    }

    // Stored as not synchronised, it is also walked through when this walk is cut short.
    void RepairFolder(int folderId) override {
        if (const auto folder = GetFolder(folderId))
            folder->SetAllSynced(false);
        // Create reads the flag that was just cleared, so the new synchronisation walks through
        // the whole folder.
        Restart(folderId);
    }

    void RepairFolderLater(int folderId) override {
        if (m_isEnabled)
            m_repairs[folderId].Schedule([this, folderId] { RepairFolder(folderId); });
    }

    void FetchAnew(int folderId) override {
        // The repair waits for the store's answer, whatever that says, so that it doesn't start
        // from the old numbering.
        const auto onForgotten = [context = GetContext(), folderId](bool) {
            PostToAccount(context, [folderId](CApplicationResource& services) {
                services.EMailFolderSyncManager()->RepairFolder(folderId);
            });
        };
        GetContext()->AppRes()->EMailSyncToDbLoop()->AsyncFolderValidity(folderId, 0, onForgotten);
    }

    // Until the whole inbox is here, its new mail comes beside the first synchronisation.
    void SyncInboxToLatest() override {
        const int inboxId = GetFolderId(folder_inbox);
        if (CEMailFolderSync* const sync = Find(inboxId); sync && sync->HasEnded())
            return sync->Compare();
        // m_latest stays out of m_syncs, where it would take the place of the first walk that has
        // to go on. It is made anew when the inbox has become another folder.
        if (!m_latest || m_latest->GetFolderId() != inboxId)
            m_latest = Create(inboxId);
        if (m_latest)
            m_latest->SyncToLatest();
    }

private:
    CEMailFolderSync* Renew(int folderId) {
        // The old one goes first, even when no new one can be made, and its synchronisations end
        // with it.
        m_syncs.erase(folderId);
        auto sync = Create(folderId);
        return sync ? m_syncs.emplace(folderId, std::move(sync)).first->second.get() : nullptr;
    }

    void Restart(int folderId) {
        if (CEMailFolderSync* const sync = Renew(folderId))
            sync->Start();
    }

    void Look() {
        m_nextLook.Reset(UILoop::DelayPost([this] { Look(); }, g_lookInterval));
        // Looks 2, 4, 6 and so on begin a round. While small folders are left over, every look
        // does, so they needn't wait for the next even one.
        if (++m_looks % kLooksPerRound == 0 || m_hasLeftSome)
            SyncAllFolders();
        else if (CEMailFolderSync* const shown = Find(m_shownId))
            shown->Compare();
    }

    // Also those that were opened in an earlier run, a few at a time. The calendar needs what the person has
    // invited to and answered.
    void SyncOpenedFolders(const CServerFolderList::folders_t& listed) {
        std::map<std::string, int> counts;
        for (const auto& folder : listed)
            counts[folder->name] = folder->mailCount;
        // A folder that the list lacks counts as 0 mails, which makes it neither small nor too
        // large.
        const auto countOf = [&](const CEMailFolder& folder) {
            const auto found = counts.find(folder.GetFolderName());
            return found == counts.end() ? 0 : found->second;
        };
        const auto isSmall = [&](const CEMailFolder& folder) {
            return countOf(folder) > 0 && countOf(folder) <= kSmallFolder;
        };
        // A stored numbering is the sign that a folder was opened in an earlier run.
        const auto isWanted = [sentId = GetFolderId(folder_sent)](const CEMailFolder& folder) {
            return folder.GetValidUID() != 0 || folder.GetRecordId() == sentId;
        };
        int starts = 0, smallStarts = 0;
        // An empty list says nothing about the mails, so the earlier choice and the inbox's count
        // below are kept.
        m_unopenedId = listed.empty() ? m_unopenedId : 0;
        if (const auto inbox = GetFolder(GetFolderId(folder_inbox)); inbox && !listed.empty())
            m_inboxCount = countOf(*inbox);
        // What was sent, archived or thrown away elsewhere, before the many folders of an old mailbox.
        auto folders = GetContext()->AppRes()->EMailFolderManager()->GetAll();
        std::ranges::stable_partition(
            folders, [](const auto& folder) { return folder->GetFolderType() != folder_normal; });
        // Started folders are compared and use up no start. The counters also rise for folders
        // that are turned away: of 40 small ones 30 are started and smallStarts ends at 40, so the
        // next look begins another round for the last 10. An unwanted folder of 501 mails isn't
        // started but may become m_unopenedId, where the last one found stays.
        for (const auto& folder : folders) {
            if (CEMailFolderSync* const sync = Find(folder->GetRecordId()))
                sync->Compare();
            else if (folder->CanSelected() &&
                     (isSmall(*folder) ? smallStarts++ < kSmallStartsPerRound
                                       : isWanted(*folder) && starts++ < kStartsPerRound))
                Restart(folder->GetRecordId());
            else if (countOf(*folder) > kSmallFolder && !isWanted(*folder) && !folder->IsOfOthers() &&
                     (folder->GetFolderType() == folder_allmail || folder->GetFolderType() == folder_normal))
                m_unopenedId = folder->GetRecordId();
        }
        // Wanted folders over their own limit don't count here; they wait for a later round.
        m_hasLeftSome = smallStarts > kSmallStartsPerRound;
        m_hasCounted = m_hasCounted || !listed.empty();
        // Taken out before the answer, so that it is given once. m_hasCounted is set by now, which
        // makes FindUnsearchedFolder answer instead of asking for another round.
        if (const auto done = m_hasCounted ? std::exchange(m_awaitsCount, {}) : nullptr)
            FindUnsearchedFolder(done);
    }

    // One that lacks a few mails for good, as the server withholds them, doesn't count.
    bool IsInboxComing() const {
        const auto inbox = GetFolder(GetFolderId(folder_inbox));
        // With 10 000 mails on the server and 9 400 stored, 600 are lacking and the inbox is still
        // coming. With 9 600 stored it no longer is, even if it isn't marked as whole.
        return inbox && !inbox->IsAllSynced() &&
               m_inboxCount - GetContext()->AppRes()->EMailFolderLinkManager()->GetEMailLinkCountByFolder(
                                  inbox->GetRecordId()) >
                   kSmallFolder;
    }

    // Of folders whose names are new. Commands for their mails are refused while the server has another one.
    void TellNumberings() {
        const auto connection = IEMailOneSolution::Of(GetContext());
        for (const auto& folder : GetContext()->AppRes()->EMailDatabaseManager()->GetFolderList()) {
            // A name is told once until StopAll clears the set; a renamed folder is told again
            // under its new name.
            if (m_toldNames.insert(folder->m_folderName).second)
                connection->SetUidValidity(folder->m_folderName, static_cast<unsigned>(folder->m_validUID));
        }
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
    std::shared_ptr<CServerFolderList> m_list;
    UIPostScope m_nextLook;
    int m_looks = 0;
    int m_shownId = 0;
    int m_unopenedId = 0;
    int m_inboxCount = 0; // on the server
    std::function<void(int)> m_awaitsCount;
    bool m_hasCounted = false;
    bool m_isInRound = false;
    bool m_hasLeftSome = false; // small folders, for the next look
    bool m_isEnabled = true;
    std::set<std::string> m_toldNames;
};

} // namespace

void CEMailFolderSyncManager::SetLookInterval(int milliseconds) {
    g_lookInterval = milliseconds;
}

boost::shared_ptr<CEMailFolderSyncManager>
CEMailFolderSyncManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailFolderSyncManagerImpl>(context);
}

} // namespace Varnu::PluginNS
