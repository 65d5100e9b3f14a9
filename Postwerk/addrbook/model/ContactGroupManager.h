#pragma once

#include "Postwerk/addrbook/model/ContactGroup.h"

#include <functional>
#include <unordered_set>

namespace Varnu::PluginNS {

// The sections of an address book, in memory. A change shows at once and is written behind. It notifies
// nobody. UI thread.
class IContactGroupManager : public CAddrBookContextObject,
                             public boost::enable_shared_from_this<IContactGroupManager> {
public:
    using done_t = std::function<void(int groupId)>; // not called when nothing was stored

    static boost::shared_ptr<IContactGroupManager> CreateOne(const ab_context_ptr& context);
    using CAddrBookContextObject::CAddrBookContextObject;

    // A new file gets VIP and My Buddies shortly after this is made. The task runs once that has succeeded or
    // failed, mostly at once.
    void WhenReady(const std::function<void()>& task);
    bool IsReady() const { return !m_waiting; }

    contact_group_ptr GetVip() const { return m_vip; }
    contact_group_ptr GetContactGroupByType(int type) const; // knows VIP and My Buddies only
    contact_group_ptr GetContactGroupById(int id) const;
    std::vector<contact_group_ptr> GetCustomizedGroupList() const { return m_customized; }
    std::vector<contact_group_ptr> GetContactGroupList() const; // also that of the persons without a group

    void AsyncCreateAddressGroup(const std::string& name, const done_t& done);
    // The owners of the addresses move into it.
    void AsyncCreateAddressGroup(const std::string& name, const std::vector<std::string>& addresses,
                                 const done_t& done);
    // Its persons go to My Buddies, which can't be deleted. It stays cached until RemoveFromCache.
    void DeleteContactGroup(int id);
    void UpdateGroupTitle(int id, const std::string& title);
    void ChangePersonGroup(int groupId, const person_ptr& person);
    void AddPersonListToGroup(int groupId, const std::vector<person_ptr>& persons);

    // These touch the memory only.
    void RemovePersonFromGroup(int groupId, int personId);
    void RemoveFromCache(const std::unordered_set<int>& ids);
    void ReloadContactGroup();
    void ReloadContactGroupsByIdList(const std::unordered_set<int>& ids);

private:
    void __LoadList();
    void __Cache(const CContactGroup::row_t& row);
    void __CreateBuiltInGroups();

    std::map<int, contact_group_ptr> m_groups;
    std::vector<contact_group_ptr> m_customized;
    contact_group_ptr m_vip, m_buddies;
    std::optional<std::vector<std::function<void()>>> m_waiting; // while the built-in groups are being made
};

} // namespace Varnu::PluginNS
