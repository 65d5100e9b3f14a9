// The listeners of folders, their links and drafts.
#include "Postwerk/email/store/listener/Listeners.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/store/StoreClients.h"
#include "Postwerk/email/store/WriteManagerOf.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::PluginNS {

using namespace EMailNS;

// Both cache calls run before the test, so deleted folders leave the cache whether or not a reload
// follows. A created folder, or a modified one that the cache lacks, can't be patched in and needs
// the reload.
void CEMailFolderListener::OnBeanPorcessing() {
    const auto change = boost::make_shared<DbChangeInfo_t>();
    _Fill(*change, &CEMailFolderBean::recordid);
    _PostToUI([change](CApplicationResource& services, CEMailUINotifyManager& notify) {
        if (const auto folders = services.EMailFolderManager<IEMailFolderCache>()) {
            const bool lacksOne = folders->UpdateIfExists(change->updateSet);
            folders->RemoveFromCache(change->deleteSet);
            if (lacksOne || !change->createSet.empty())
                folders->Reload();
        }
        notify.onEMailFolderDbChanged.Fire(change);
    });
}

// Asked before the link goes, since the conversation's place in the folder may not be found
// afterwards. A mail without a conversation priority adds nothing.
void CEMailFolderLinkListener::DoBeforeDelete(const bean_ptr& link) {
    for (const auto& [mailId, priority] : WriteManagerOf(*this)->GetPriorities({link->emailRecordId}))
        if (priority.ofGroup)
            m_deletedPriorities[link->folderId].insert(*priority.ofGroup);
}

void CEMailFolderLinkListener::OnBeanPorcessing() {
    const auto change = boost::make_shared<DbChangeInfoAndEMailSetInfo_t>();
    _Fill(*change, &CEMailFolderLinkBean::recordId);
    for (const auto& link : m_created)
        change->emailIdSet.insert(link->emailRecordId);
    // At this point the set holds the mails of created links alone, which are the ones whose
    // priorities are wanted. The mails of deleted and modified links join it afterwards, for the
    // caches.
    const auto priorities = WriteManagerOf(*this)->GetPriorities(change->emailIdSet);
    for (const list_t* links : {&m_deleted, &m_modified})
        for (const auto& link : *links)
            change->emailIdSet.insert(link->emailRecordId);

    // The highest priority among the mails that have gained a link: 40 and 55 give 55. It stays 0
    // when no link was created, or when none of their mails has a priority.
    std::uint64_t top = 0;
    for (const auto& link : m_created) {
        const auto found = priorities.find(link->emailRecordId);
        if (found == priorities.end())
            continue;
        top = std::max<std::uint64_t>(top, found->second.own);
        if (found->second.ofGroup)
            change->folderPriorityMap[link->folderId].insert(*found->second.ofGroup);
    }
    // Adds what DoBeforeDelete has gathered and empties the member in the same step, so that the
    // next batch starts anew. A priority that has both come and gone in a folder is kept once.
    for (auto& [folderId, deleted] : std::exchange(m_deletedPriorities, {}))
        change->folderPriorityMap[folderId].merge(deleted);

    _PostToUI([change, top](CApplicationResource& services, CEMailUINotifyManager& notify) {
        if (const auto links = services.EMailFolderLinkManager<IEMailFolderLinkCache>()) {
            if (!change->deleteSet.empty())
                links->RemoveFromCache(change->deleteSet);
            if (!change->updateSet.empty())
                links->UpdateIfExists(change->updateSet);
        }
        // The link cache above has to be up to date first, as the notification makes its receivers
        // look again.
        const auto mails = services.EMailInfoManager<IEMailInfoCache>();
        // A long list may hold the row of a mail that no cache knows.
        if (mails && (mails->UpdateEMailLinkIfExists(change->emailIdSet, top) || !change->deleteSet.empty()))
            notify.onEMailLinkerDbChange.Fire(change);
    });
}

void CEMailDraftBeanListener::OnBeanPorcessing() {
    // Done before _Fill, which takes its ids from these lists. The notification is fired even if
    // no draft is left.
    for (list_t* drafts : {&m_modified, &m_created, &m_deleted})
        std::erase_if(*drafts, [](const bean_ptr& draft) { return !draft->bReady; });
    const auto change = boost::make_shared<DbStringChangeInfo_t>();
    _Fill(*change, &CEMailDraftBean::m_guid);
    _PostToUI([change](CApplicationResource&, CEMailUINotifyManager& notify) {
        notify.onEMailDraftBeanDbChanged.Fire(change);
    });
}

} // namespace Varnu::PluginNS
