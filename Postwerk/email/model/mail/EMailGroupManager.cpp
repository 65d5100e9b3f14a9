/*
 * Turns database rows into conversation objects and keeps these in a cache by id, so that lists,
 * windows and pages share one object for each conversation. The list queries differ only in what
 * they ask the database; their rows all pass through __Adopt. After a change in the store,
 * UpdateExists refreshes the cached objects in place, and RemoveFromCache lets go of those that
 * are no longer wanted.
 */
#include "Postwerk/email/model/mail/EMailGroupManager.h"

#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <algorithm>
#include <boost/make_shared.hpp>
#include <iterator>

namespace Varnu::PluginNS {

boost::shared_ptr<CEMailGroupManager>
CEMailGroupManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailGroupManager>(context);
}

// Looks the conversation up by its id before an object is made of the row. An object that is
// already cached gets newer values through SetRow in UpdateExists.
boost::shared_ptr<CEMailGroup> CEMailGroupManager::__Adopt(const row_t& row) {
    return m_groups.FindOrAdd(row->groupid, [&] { return CEMailGroup::CreateNew(row.GetBean()); });
}

email_group_list_t CEMailGroupManager::__GetGroupList(const std::vector<row_t>& rows) {
    email_group_list_t groups;
    for (const row_t& row : rows)
        groups.push_back(__Adopt(row));
    return groups;
}

// Follows the joins to their end: if 7 was joined with 5 and 5 later with 3, then 7 gives 3. An id
// that was never joined gives itself. The loop ends only because the joins form no circle.
int CEMailGroupManager::GetPresentId(int groupId) const {
    auto joined = m_joined.find(groupId);
    for (; joined != m_joined.end(); joined = m_joined.find(groupId))
        groupId = joined->second;
    return groupId;
}

boost::shared_ptr<CEMailGroup> CEMailGroupManager::GetGroup(int groupId) {
    // Must come before the lookup, as both the cache and the database are asked for the present
    // id.
    groupId = GetPresentId(groupId);
    if (auto group = m_groups.Find(groupId))
        return group;
    const row_t row = CModelServices(*this).Database()->QueryEMailGroupById(groupId);
    return row.IsValid() ? __Adopt(row) : nullptr;
}

email_group_list_t CEMailGroupManager::GetGroupList(int folderId, int limit) {
    return __GetGroupList(CModelServices(*this).Database()->QueryGroupListForFolder(folderId, limit));
}

email_group_list_t CEMailGroupManager::GetGroupListByFolder(int folderId) {
    return __GetGroupList(CModelServices(*this).Database()->QueryGroupListForFolder(folderId));
}

email_group_list_t CEMailGroupManager::GetGroupListByContentIdList(const std::vector<std::string>& mailIds) {
    // Without ids there is nothing to ask for, and the query is spared.
    if (mailIds.empty())
        return {};
    return __GetGroupList(CModelServices(*this).Database()->GetGroupListByContentIdList(mailIds));
}

email_group_list_t CEMailGroupManager::GetGroupListByIdList(const std::vector<std::string>& groupIds) {
    if (groupIds.empty())
        return {};
    return __GetGroupList(CModelServices(*this).Database()->GetGroupListByIdList(groupIds));
}

email_group_list_t CEMailGroupManager::GetGroupListByIdList(const id_set_t& groupIds) {
    // Only what the cache lacks is queried. Ids that the database doesn't know either are simply
    // left out of the result.
    email_group_list_t groups = m_groups.FindAll(groupIds);
    std::vector<std::string> missing;
    for (const int id : m_groups.Missing(groupIds))
        missing.push_back(std::to_string(id));
    std::ranges::copy(GetGroupListByIdList(missing), std::back_inserter(groups));
    // The cached conversations stand before the queried ones until here, so the order has to be
    // made anew: priorities 9 and 5 from the cache and 7 from the database become 9, 7, 5.
    std::ranges::sort(groups, std::greater(), &CEMailGroup::GetDisplayPriority);
    return groups;
}

email_group_list_t CEMailGroupManager::GetVIPUnreadGroupList(int folderId, int categoryType) {
    return __GetGroupList(
        CModelServices(*this).Database()->QueryGroupListForVIPUnread(folderId, categoryType));
}

email_group_list_t CEMailGroupManager::GetGroupListForCustomized(int folderId, int limit) {
    return __GetGroupList(CModelServices(*this).Database()->QueryGroupListForCustomized(folderId, limit));
}

// The mails keep their order within each conversation. SetEmailList replaces what was there, so
// the list must hold all mails of each cached conversation that it touches; conversations that
// aren't cached are passed over.
void CEMailGroupManager::UpdateGroupList(const email_list_t& mails) {
    std::unordered_map<int, email_list_t> mailsByGroup;
    for (const auto& mail : mails)
        mailsByGroup[mail->GetGroupId()].push_back(mail);
    for (const auto& [id, list] : mailsByGroup) {
        if (const auto group = m_groups.Find(id))
            group->SetEmailList(list);
    }
}

int CEMailGroupManager::UpdateExists(const id_set_t& groupIds) {
    const email_group_list_t groups = m_groups.FindAll(groupIds);
    std::vector<std::string> ids;
    for (const auto& group : groups) {
        // The mails are only forgotten here and read again when somebody asks for them; the rows
        // below come with one query for all.
        group->Reset();
        ids.push_back(std::to_string(group->GetGroupId()));
    }
    if (!ids.empty())
        for (const row_t& row : CModelServices(*this).Database()->GetGroupListByIdList(ids))
            m_groups.Find(row->groupid)->SetRow(*row.GetBean());
    return static_cast<int>(groups.size());
}

// Whoever still holds such an object keeps it alive. The notes about joined conversations stay, so
// former ids still lead to the present one.
void CEMailGroupManager::RemoveFromCache(const id_set_t& groupIds) {
    m_groups.Remove(groupIds);
}

} // namespace Varnu::PluginNS
