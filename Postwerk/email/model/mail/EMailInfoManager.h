#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/IdentityCache.h"
#include "Postwerk/email/store/StoreClients.h"

#include <cstdint>
#include <limits>

namespace Varnu::PluginNS {

// The account's mail objects, one for each mail. Lists come with the highest display priority first, and cost
// one query for the ids and one for the rows that are missing. UI thread.
class IEMailInfoManager : public CBaseContextObject, public IEMailInfoCache {
public:
    static boost::shared_ptr<IEMailInfoManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    boost::shared_ptr<CEMailInfo> GetEMail(int recordId); // null when there is no such mail
    email_list_t GetEMailListByGroup(int groupId);
    email_list_t GetUnreadEMails(int folderId);
    email_list_t GetEMailConversationList(const id_set_t& addressIds, int limit);
    email_list_t GetAllUnreadEMails();
    email_list_t GetFromEmailsByAddress(int addressId);
    email_list_t GetEMailLatestNSentList(int count);
    email_list_t GetEMailLatestNInboxList(int count);
    // `preload` reads links, parts and texts of all of them at once.
    email_list_t GetEMailListByIdList(const id_set_t& recordIds, bool preload);
    // The mails of these conversations, with their links.
    email_list_t CheckForBatchGroup(const id_set_t& groupIds);
    // Whether one of the mails involves one of the addresses; raises `displayPriority` to that of such mails.
    bool IsEMailIncludeAddressNoCached(const id_set_t& recordIds, const id_set_t& addressIds,
                                       std::uint64_t& displayPriority);

    // For the store's listeners. Mails that are not cached are passed over.
    void UpdateIfExists(const id_set_t& recordIds, id_set_t& updated) override;
    void RemoveFromCache(const id_set_t& recordIds) override;
    void UpdatePartsIfExists(const id_set_t& recordIds) override;
    bool UpdateEMailLinkIfExists(const id_set_t& recordIds); // true when one was cached
    // Also true when a mail of this priority would stand among those that were handed out.
    bool UpdateEMailLinkIfExists(const id_set_t& recordIds, std::uint64_t displayPriority) override;

    // The program doesn't call what follows.
    email_list_t GetEMailConversationListStar(const id_set_t& addressIds, int limit);
    email_list_t GetEMailConversationListUnread(const id_set_t& addressIds, int limit);
    email_list_t GetUnreadEMailsForAddress(const id_set_t& addressIds);

private:
    using row_t = ZQ::ORM::BeanPointerT<EMailNS::CEMailContentBean>;

    boost::shared_ptr<CEMailInfo> __Adopt(const row_t& row);
    email_list_t __Adopt(const std::vector<row_t>& rows);
    email_list_t __GetEMailListByIdList(const id_set_t& recordIds);
    void __PreloadLinks(const email_list_t& mails);
    void __PreloadParts(const email_list_t& mails);
    void __PreloadTexts(const email_list_t& mails);

    CIdentityCacheT<int, CEMailInfo> m_mails{5000};
    std::uint64_t m_lowestPriority = std::numeric_limits<std::uint64_t>::max();
};

} // namespace Varnu::PluginNS
