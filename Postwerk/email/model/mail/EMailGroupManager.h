#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/IdentityCache.h"
#include "Postwerk/email/store/StoreClients.h"

#include <string>
#include <unordered_map>

namespace Varnu::PluginNS {

// The account's conversation objects, one for each conversation. Lists come with the highest display priority
// first. UI thread.
class CEMailGroupManager : public CBaseContextObject, public IEMailGroupCache {
public:
    static boost::shared_ptr<CEMailGroupManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // Null when there is no such conversation. One that a later mail has joined with another gives that: a
    // window or a page that shows it still has the former id.
    boost::shared_ptr<CEMailGroup> GetGroup(int groupId);
    int GetPresentId(int groupId) const;
    email_group_list_t GetGroupList(int folderId, int limit);
    email_group_list_t GetGroupListByContentIdList(const std::vector<std::string>& mailIds);
    email_group_list_t GetGroupListByIdList(const std::vector<std::string>& groupIds);
    email_group_list_t GetGroupListByIdList(const id_set_t& groupIds);
    // Gives the cached conversations their mails, which saves each of them the query.
    void UpdateGroupList(const email_list_t& mails);

    // For the store's listener.
    int UpdateExists(const id_set_t& groupIds) override; // how many were cached
    void RemoveFromCache(const id_set_t& groupIds) override;
    void NoteJoined(int groupId, int joinedId) override { m_joined[groupId] = joinedId; }

    // The program doesn't call what follows.
    email_group_list_t GetGroupListByFolder(int folderId);
    email_group_list_t GetVIPUnreadGroupList(int folderId, int categoryType);
    email_group_list_t GetGroupListForCustomized(int folderId, int limit);

private:
    using row_t = ZQ::ORM::BeanPointerT<EMailNS::CEMailGroupBean>;

    boost::shared_ptr<CEMailGroup> __Adopt(const row_t& row);
    email_group_list_t __GetGroupList(const std::vector<row_t>& rows);

    CIdentityCacheT<int, CEMailGroup> m_groups{5000};
    std::unordered_map<int, int> m_joined; // with one that outlives it, so never in a circle
};

} // namespace Varnu::PluginNS
