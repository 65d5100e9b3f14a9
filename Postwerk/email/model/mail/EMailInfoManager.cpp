/*
 * Keeps one CEMailInfo per mail and fills it in batches. A lookup takes what m_mails holds and
 * asks the database for the rest, and __Adopt turns the rows that come back into cached objects.
 * Queries that yield ids go through __GetEMailListByIdList, which merges both sources and sorts
 * them; GetAllUnreadEMails and CheckForBatchGroup adopt whole rows instead and keep the order of
 * the query. The preload steps find their mails in the cache again by id, so they must follow the
 * adoption. The update functions change the cached objects in place, so whoever holds one sees the
 * change.
 */
#include "Postwerk/email/model/mail/EMailInfoManager.h"

#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/RecordIds.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailPartManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <algorithm>
#include <boost/make_shared.hpp>
#include <iterator>

namespace Varnu::PluginNS {

namespace {

// The ids of the mails that don't pass the test.
id_set_t IdsUnless(const email_list_t& mails, bool (CEMailInfo::*test)() const) {
    // A set, so a mail that stands twice in the list is asked for once. The preload steps pass the
    // matching Is...Loaded function, and an empty result spares them their query.
    id_set_t ids;
    for (const auto& mail : mails) {
        if (!((*mail).*test)())
            ids.insert(mail->GetRecordId());
    }
    return ids;
}

// Links or parts by their mail.
template <class List>
std::unordered_map<int, List> ByMail(const List& items) {
    // Items keep their order within a mail. Items of the mails 7, 9 and 7 give two under 7 and one
    // under 9; a mail without items gets no entry at all, which the callers have to reckon with.
    std::unordered_map<int, List> lists;
    for (const auto& item : items)
        lists[item->GetEMailRecordId()].push_back(item);
    return lists;
}

} // namespace

boost::shared_ptr<IEMailInfoManager>
IEMailInfoManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<IEMailInfoManager>(context);
}

boost::shared_ptr<CEMailInfo> IEMailInfoManager::__Adopt(const row_t& row) {
    return m_mails.FindOrAdd(row->contentid, [&] {
        // Runs only when a new object is made, and the value never rises again, not even when
        // mails leave the cache. The type is spelled out because std::min would otherwise need
        // both arguments to have the same one.
        m_lowestPriority = std::min<std::uint64_t>(m_lowestPriority, row->display_priority);
        return CEMailInfo::CreateNew(row.GetBean());
    });
}

email_list_t IEMailInfoManager::__Adopt(const std::vector<row_t>& rows) {
    email_list_t mails;
    for (const row_t& row : rows)
        mails.push_back(__Adopt(row));
    return mails;
}

email_list_t IEMailInfoManager::__GetEMailListByIdList(const id_set_t& recordIds) {
    // Has to come before __Adopt, or the mails that are read below would be found here as well and
    // stand in the list twice.
    email_list_t mails = m_mails.FindAll(recordIds);
    if (const id_set_t missing = m_mails.Missing(recordIds); !missing.empty())
        std::ranges::copy(__Adopt(CModelServices(*this).Database()->GetEMailContentList(missing)),
                          std::back_inserter(mails));
    // Cached and newly read mails are two separate runs until here. If mail 2 is cached with
    // priority 50, and 1 and 3 are read with 70 and 20, the list 2, 1, 3 becomes 1, 2, 3. Ids
    // without a row are simply left out, so the list can be shorter than the set.
    std::ranges::sort(mails, std::greater(), &CEMailInfo::GetDisplayPriority);
    return mails;
}

boost::shared_ptr<CEMailInfo> IEMailInfoManager::GetEMail(int recordId) {
    if (auto mail = m_mails.Find(recordId))
        return mail;
    // A miss is not remembered: asking again for an id that has no row queries the database again.
    const row_t row = CModelServices(*this).Database()->GetEMailContent(recordId);
    return row.IsValid() ? __Adopt(row) : nullptr;
}

email_list_t IEMailInfoManager::GetEMailListByGroup(int groupId) {
    return __GetEMailListByIdList(CModelServices(*this).Database()->GetEMailIdListByGroupId(groupId));
}

email_list_t IEMailInfoManager::GetUnreadEMails(int folderId) {
    return __GetEMailListByIdList(CModelServices(*this).Database()->GetUnreadEMails(folderId));
}

email_list_t IEMailInfoManager::GetEMailConversationList(const id_set_t& addressIds, int limit) {
    return __GetEMailListByIdList(
        CModelServices(*this).Database()->QueryEMailConversation(addressIds, limit));
}

email_list_t IEMailInfoManager::GetEMailConversationListStar(const id_set_t& addressIds, int limit) {
    return __GetEMailListByIdList(
        CModelServices(*this).Database()->QueryEMailConversationFromAndToStar(addressIds, limit));
}

email_list_t IEMailInfoManager::GetEMailConversationListUnread(const id_set_t& addressIds, int limit) {
    return __GetEMailListByIdList(
        CModelServices(*this).Database()->QueryEMailConversationFromAndToUnread(addressIds, limit));
}

email_list_t IEMailInfoManager::GetUnreadEMailsForAddress(const id_set_t& addressIds) {
    return __GetEMailListByIdList(
        CModelServices(*this).Database()->QueryEMailConversationFromAllUnread(addressIds));
}

email_list_t IEMailInfoManager::GetAllUnreadEMails() {
    // The rows come whole, so there is no second query for missing ones, and no sort follows.
    return __Adopt(CModelServices(*this).Database()->GetAllUnreadEMails());
}

email_list_t IEMailInfoManager::GetFromEmailsByAddress(int addressId) {
    return __GetEMailListByIdList(CModelServices(*this).Database()->GetFromEmailsByAddress(addressId));
}

email_list_t IEMailInfoManager::GetEMailLatestNSentList(int count) {
    return __GetEMailListByIdList(CModelServices(*this).Database()->QueryLatestNDraftList(count));
}

email_list_t IEMailInfoManager::GetEMailLatestNInboxList(int count) {
    return __GetEMailListByIdList(CModelServices(*this).Database()->QueryLatestNInboxList(count));
}

email_list_t IEMailInfoManager::GetEMailListByIdList(const id_set_t& recordIds, bool preload) {
    const email_list_t mails = __GetEMailListByIdList(recordIds);
    // One query for each kind and only for mails that lack it, in place of one for each mail when
    // it is first asked.
    if (preload) {
        __PreloadLinks(mails);
        __PreloadParts(mails);
        __PreloadTexts(mails);
    }
    return mails;
}

email_list_t IEMailInfoManager::CheckForBatchGroup(const id_set_t& groupIds) {
    const email_list_t mails = __Adopt(CModelServices(*this).Database()->GetEMailListByGroupIdList(groupIds));
    __PreloadLinks(mails);
    return mails;
}

void IEMailInfoManager::__PreloadLinks(const email_list_t& mails) {
    const id_set_t ids = IdsUnless(mails, &CEMailInfo::IsLinkLoaded);
    if (ids.empty())
        return;
    // Only mails with at least one link are visited. Links set this way don't count as loaded, so
    // a later preload reads them again until the mail has loaded its own.
    for (const auto& [id, links] : ByMail(CModelServices(*this).Links()->CheckForBatchEmail(ids)))
        m_mails.Find(id)->SetLinkList(links);
}

void IEMailInfoManager::__PreloadParts(const email_list_t& mails) {
    const id_set_t ids = IdsUnless(mails, &CEMailInfo::IsAttachmentLoaded);
    if (ids.empty())
        return;
    email_part_list_t parts;
    CModelServices(*this).Parts()->GetBatchEMailPartList(ids, parts);
    auto partsByMail = ByMail(parts);
    // Goes over the ids and not over the parts found: the index operator makes an empty list for a
    // mail without parts, and setting that marks it as loaded. Otherwise such a mail would be
    // queried again on each preload.
    for (const int id : ids)
        m_mails.Find(id)->SetAttachmentList(partsByMail[id]);
}

void IEMailInfoManager::__PreloadTexts(const email_list_t& mails) {
    const id_set_t ids = IdsUnless(mails, &CEMailInfo::IsTextLoaded);
    if (ids.empty())
        return;
    // A mail without a text part gets no call here and stays as it was.
    for (const auto& text : CModelServices(*this).Database()->GetBatchEMailTextPart(ids))
        m_mails.Find(text->contentid)->SetText(text);
}

// The account's own mail has no sender id, and involves its recipients.
bool IEMailInfoManager::IsEMailIncludeAddressNoCached(const id_set_t& recordIds, const id_set_t& addressIds,
                                                      std::uint64_t& displayPriority) {
    const CModelServices services(*this);
    bool found = false;
    // Raises the caller's value and never lowers it. With 40 passed in, matches of 30 and 55 leave
    // 55; a single match of 30 leaves 40, but the result is still true. This is why neither loop
    // stops at the first match.
    const auto match = [&](std::uint64_t priority) {
        found = true;
        displayPriority = std::max(displayPriority, priority);
    };
    const auto isWanted = [&](int addressId) { return addressIds.contains(addressId); };

    for (const auto& mail : m_mails.FindAll(recordIds)) {
        const int sender = mail->GetFromAddressId();
        // The address list holds From, To and Cc as text, so the names are first turned into ids
        // to be compared with the wanted ones.
        const id_set_t involved =
            sender != 0 ? id_set_t{sender}
                        : services.Addresses()->GetEMailAddressIdListByName(mail->GetAddressList());
        if (std::ranges::any_of(involved, isWanted))
            match(mail->GetDisplayPriority());
    }
    // Mails that are not cached are judged by their rows and not adopted, so a check over many ids
    // doesn't fill the cache. For the account's own mail the stored address links take the place
    // of the address list, at one query for each such mail.
    for (const row_t& row : services.Database()->GetEMailContentList(m_mails.Missing(recordIds))) {
        if (row->fromaddressId != 0
                ? isWanted(row->fromaddressId)
                : !services.Database()->GetAddressLinkList(addressIds, row->contentid).empty())
            match(row->display_priority);
    }
    return found;
}

void IEMailInfoManager::UpdateIfExists(const id_set_t& recordIds, id_set_t& updated) {
    const email_list_t cached = m_mails.FindAll(recordIds);
    if (cached.empty())
        return;
    std::unordered_map<int, row_t> rows;
    // Asks for the cached mails only, however many ids the store has reported.
    for (const row_t& row :
         CModelServices(*this).Database()->GetEMailContentList(RecordIdsOf<id_set_t>(cached)))
        rows.emplace(row->contentid, row);
    for (const auto& mail : cached) {
        const auto row = rows.find(mail->GetRecordId());
        // A mail whose row didn't come back is told so with null. It still counts as updated, so
        // that those who show it learn of it, and it stays cached until RemoveFromCache.
        mail->Reload(row == rows.end() ? nullptr : row->second.GetBean());
        updated.insert(mail->GetRecordId());
    }
}

void IEMailInfoManager::RemoveFromCache(const id_set_t& recordIds) {
    m_mails.Remove(recordIds);
}

void IEMailInfoManager::UpdatePartsIfExists(const id_set_t& recordIds) {
    std::ranges::for_each(m_mails.FindAll(recordIds), &CEMailInfo::ResetParts);
}

bool IEMailInfoManager::UpdateEMailLinkIfExists(const id_set_t& recordIds) {
    const email_list_t mails = m_mails.FindAll(recordIds);
    std::ranges::for_each(mails, &CEMailInfo::ResetLinks);
    return !mails.empty();
}

bool IEMailInfoManager::UpdateEMailLinkIfExists(const id_set_t& recordIds, std::uint64_t displayPriority) {
    // The reset has to stand on the left, as it must happen whatever the priority is. For mails
    // that are not cached the priority decides: with a lowest of 300, 500 gives true, 300 and 200
    // give false. Before the first mail is made the lowest is the largest possible number, so
    // nothing exceeds it.
    return UpdateEMailLinkIfExists(recordIds) || (!recordIds.empty() && displayPriority > m_lowestPriority);
}

} // namespace Varnu::PluginNS
