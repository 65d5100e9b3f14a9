#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/IdentityCache.h"
#include "Postwerk/email/store/StoreClients.h"

#include <cstdint>
#include <string>

namespace Varnu::PluginNS {

// The account's folder links, one object for each. A link that doesn't exist is null. UI thread.
class IEMailFolderLinkManager : public CBaseContextObject, public IEMailFolderLinkCache {
public:
    using link_t = boost::shared_ptr<CEMailFolderLinkInfo>;

    static boost::shared_ptr<IEMailFolderLinkManager>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    link_t GetEMailLink(int linkId);
    link_t GetEMailLinkByFolderAndEMailId(int folderId, int mailId);
    link_t GetEMailByUniqueIdAndFolder(int folderId, const std::string& uniqueId); // never one with UID 0
    email_link_list_t GetEMailLinkList(int mailId);
    email_link_list_t CheckForBatchEmail(const id_set_t& mailIds);
    int GetEMailLinkCountByFolder(int folderId);

    // For the store's listener.
    void RemoveFromCache(const id_set_t& linkIds) override; // their mails forget their links
    void UpdateIfExists(const id_set_t& linkIds) override;

    // The program doesn't call what follows.
    link_t GetEMailLinkByFolderAndUID(int folderId, std::uint32_t uid);

private:
    template <class Row>
    link_t __Adopt(const Row& row);
    template <class Row>
    email_link_list_t __Adopt(const std::vector<Row>& rows);

    CIdentityCacheT<int, CEMailFolderLinkInfo> m_links{5000};
};

} // namespace Varnu::PluginNS
