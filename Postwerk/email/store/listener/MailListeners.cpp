// The listeners of mails, their parts and their conversations.
#include "Postwerk/email/store/listener/Listeners.h"

#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/store/StoreClients.h"
#include "Postwerk/email/store/WriteManagerOf.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

// One transaction for all the senders. The count is taken afresh from the store instead of being
// raised or lowered, so a sender who is handled twice still ends up right.
void RecountUnread(CEMailDatabaseManager& store, const id_set_t& addressIds) {
    store.Atomically([&] {
        for (auto& address : store.GetPureEMailAddressList(addressIds)) {
            address->m_unseencount = store.GetUnseenCountForFrom(address->addressid);
            // Spares the write, and what follows from it, for a sender whose count is the same as
            // before.
            if (address->IsUnseenChanged())
                address.Update();
        }
    });
}

// Does nothing when the account has stopped or has no index. The index knows a mail by its id as
// decimal text, so 42 is deleted as "42".
void RemoveFromIndex(CEMailContext& context, const id_set_t& mailIds) {
    const auto services = context.AppRes();
    const auto index = services ? services->EMailFullTextSearchDatabase() : nullptr;
    if (!index)
        return;
    std::vector<std::string> keys;
    for (const int id : mailIds)
        keys.push_back(std::to_string(id));
    index->DeleteItem(keys);
}

void RecountAttachments(CEMailDatabaseManager& store, int mailId) {
    auto mail = store.GetEMailContent(mailId);
    // The mail may have been deleted along with its part.
    if (!mail.IsValid())
        return;
    const int count = store.GetNotInlineAttachmentCount(mailId);
    // The exchange stores the new count and gives back the old one: with 3 stored and 2 counted, 3
    // differs from 2 and the mail is written. Equal counts write nothing.
    if (std::exchange(mail->attach_count, count) != count)
        mail.Update();
}

// What a batch of parts means for the UI thread. The mails come from all three lists; the keys
// come from modified parts alone.
struct part_changes_t {
    id_set_t mails;
    id_set_t calendarMails;
    std::vector<std::string> calendarKeys;
    std::vector<std::string> otherKeys;
    std::map<int, std::vector<std::string>> inlineKeys; // by mail
};

// Runs on the UI thread. The order matters: first the part caches let go of the old parts, then
// the mails take up the new ones, and only then are receivers told, who would otherwise read old
// content.
void Announce(const part_changes_t& changes, CApplicationResource& services, CEMailUINotifyManager& notify) {
    const auto parts = services.EMailPartManager<IEMailPartCache>();
    const bool calendarDropped =
        parts && !changes.calendarKeys.empty() && parts->ClearCalendarCache(changes.calendarKeys);
    const bool otherDropped =
        parts && !changes.otherKeys.empty() && parts->ClearAttachmentCache(changes.otherKeys);
    if (const auto mails = services.EMailInfoManager<IEMailInfoCache>())
        mails->UpdatePartsIfExists(changes.mails);
    // Only now, when no mail holds its old parts any more.
    if (calendarDropped)
        notify.onEMailCalendarChanged.Fire(changes.calendarMails);
    if (!otherDropped || changes.inlineKeys.empty())
        return;
    // Posted once more, so it runs after the present task and not within it. By then the account
    // may have stopped, so the manager is fetched anew from the context and tested; the keys are
    // copied because the changes may be gone.
    UILoop::Post([context = services.GetContext(), inlineKeys = changes.inlineKeys] {
        if (const auto notify = context->UINotifyManager())
            for (const auto& [mailId, keys] : inlineKeys)
                notify->onEMailInlineAttachmentChanged.Fire(mailId, keys);
    });
}

} // namespace

void CEMailContentListener::DoBeforeDelete(const bean_ptr& mail) {
    if (!mail->IsReaded())
        mail->CheckLinks();
}

void CEMailContentListener::OnBeanPorcessing() {
    const auto store = WriteManagerOf(*this);
    id_set_t modified, deleted, readChanged;
    for (const auto& mail : m_modified) {
        modified.insert(mail->contentid);
        if (mail->IsReadChanged())
            readChanged.insert(mail->contentid);
    }
    // Finds senders through the links still stored. A mail deleted in the same batch may have none
    // left, which is why the loop below uses the ids that the bean saved in OnDeleting.
    id_set_t senders = readChanged.empty() ? id_set_t() : store->GetSenderIds(readChanged);
    for (const auto& mail : m_deleted) {
        deleted.insert(mail->contentid);
        // A mail both modified and deleted counts as deleted for the caches. Its id stays in
        // readChanged for the next test.
        modified.erase(mail->contentid);
        // A mail that was read all along never counted as unread, so its going changes no count.
        // The set is asked too, because the change may have been noted on another bean of the same
        // mail.
        if (!mail->IsReaded() || mail->IsReadChanged() || readChanged.contains(mail->contentid))
            senders.insert(mail->m_deleteInfo->senderAddressIds.begin(),
                           mail->m_deleteInfo->senderAddressIds.end());
    }
    if (!deleted.empty())
        RemoveFromIndex(*GetContext(), deleted);
    if (!senders.empty())
        RecountUnread(*store, senders);

    _PostToUI([modified, deleted, hasNew = !m_created.empty()](CApplicationResource& services,
                                                               CEMailUINotifyManager& notify) {
        if (const auto addresses = services.EMailAddressManager<IEMailAddressCache>(); addresses && hasNew)
            addresses->NoteNewMail();
        // Filled by the cache, so the change is announced only for mails it reports. Without a
        // cache it stays empty and that notification is left out.
        id_set_t updated;
        if (const auto mails = services.EMailInfoManager<IEMailInfoCache>()) {
            mails->RemoveFromCache(deleted);
            mails->UpdateIfExists(modified, updated);
        }
        if (!deleted.empty())
            notify.onEMailContentDelete.Fire(deleted);
        if (!updated.empty())
            notify.onEMailContentDbChange.Fire(updated);
    });
}

void CEMailContentPartListener::OnBeanPorcessing() {
    part_changes_t changes;
    for (const list_t* parts : {&m_modified, &m_deleted, &m_created})
        for (const auto& part : *parts)
            changes.mails.insert(part->contentid);
    for (const auto& part : m_modified) {
        const bool isCalendar = part->beantype == kCalendarPart;
        (isCalendar ? changes.calendarKeys : changes.otherKeys).push_back(part->m_key);
        if (isCalendar)
            changes.calendarMails.insert(part->contentid);
        if (part->IsInlineChanged())
            changes.inlineKeys[part->contentid].push_back(part->m_key);
    }
    // Has to come before the changes are moved into the task below, and before the UI thread reads
    // the mails again.
    for (const auto& [mailId, keys] : changes.inlineKeys)
        RecountAttachments(*WriteManagerOf(*this), mailId);
    _PostToUI(std::bind_front(Announce, std::move(changes)));
}

void CEMailGroupBeanListener::OnBeanPorcessing() {
    const auto change = boost::make_shared<DbChangeInfoAndFolderChange_t>();
    _Fill(*change, &CEMailGroupBean::groupid);
    change->createSet.clear(); // lists learn of those through their folder links
    // Created conversations are included here although their ids were just taken out of createSet.
    for (const list_t* groups : {&m_modified, &m_created})
        for (const auto& group : *groups)
            if (group->m_starred)
                change->starredSet.insert(group->groupid);
    // Asked for modified conversations alone, as createSet is empty and deleted ones have no place
    // any more.
    for (auto& [folderId, priorities] : WriteManagerOf(*this)->GetGroupPrioritiesByFolder(change->updateSet))
        change->folderPriorityMap[folderId] =
            boost::make_shared<std::set<std::uint64_t>>(std::move(priorities));

    // A deleted conversation with a joined id lives on in another one.
    std::vector<std::pair<int, int>> joined;
    for (const auto& group : m_deleted)
        if (group->m_joinedId)
            joined.emplace_back(group->groupid, group->m_joinedId);

    _PostToUI([change, joined](CApplicationResource& services, CEMailUINotifyManager& notify) {
        if (const auto groups = services.EMailGroupManager<IEMailGroupCache>()) {
            // Noted before the old id leaves the cache, while its row can still be matched with
            // the conversation that took it in.
            for (const auto& [id, joinedId] : joined)
                groups->NoteJoined(id, joinedId);
            groups->UpdateExists(change->updateSet);
            groups->RemoveFromCache(change->deleteSet);
        }
        notify.onEMailGroupDbChange.Fire(change);
    });
}

} // namespace Varnu::PluginNS
