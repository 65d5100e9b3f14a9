/*
 * Holds an account's sender categories in memory, by record id and, for the program's own except
 * VIP, also by type. Lookups are answered from these maps. Edits are only handed to the writer and
 * leave the maps as they are; the methods for the store's listeners then add, refresh or remove
 * entries. CreateOne has to be the way to make a manager, since it also fills the maps and orders
 * missing categories.
 */
#include "Postwerk/email/model/address/EmailContactGroupManager.h"

#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"

#include <algorithm>
#include <boost/make_shared.hpp>
#include <set>

namespace Varnu::PluginNS {

using group_t = IEmailContactGroupManager::group_t;
using Category = CEMailContactGroup;

namespace {

// Gives null for an unknown key, which the callers here use to skip ids they don't know.
group_t Find(const std::map<int, group_t>& groups, int key) {
    const auto found = groups.find(key);
    return found == groups.end() ? nullptr : found->second;
}

contact_group_list_t ListOf(const std::map<int, group_t>& groups) {
    contact_group_list_t list;
    // The map yields ascending keys, so the nameless category, under 0, comes before the positive
    // record ids.
    for (const auto& [key, group] : groups)
        list.push_back(group);
    return list;
}

} // namespace

boost::shared_ptr<IEmailContactGroupManager>
IEmailContactGroupManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    const auto manager = boost::make_shared<IEmailContactGroupManager>(context);
    // Can't move into the constructor: weak_from_this gives an empty pointer until a shared
    // pointer owns the object.
    manager->__CheckInit();
    return manager;
}

void IEmailContactGroupManager::__CheckInit() {
    // Stands under key 0 before the rows are read, so GetContactGroupById(0) finds it like any
    // other. Its bean is a fresh one, not a row of the store.
    m_byId[0] = m_noName =
        Category::CreateNew(GetContext(), boost::make_shared<EMailNS::CEMailContactGroupBean>());
    ReloadContactGroup();

    id_set_t missing;
    for (int type = Category::Vip; type <= Category::Promotions; ++type) {
        // VIP is looked for in its own field because m_byType doesn't get it; otherwise it would
        // seem missing at each start.
        if (!(type == Category::Vip ? m_vip : Find(m_byType, type)))
            missing.insert(type);
    }
    if (missing.empty())
        return;
    // The callback holds a weak pointer, as the manager may be gone when the write ends. It goes
    // through the UI loop because the maps belong to that thread. The result is ignored: the
    // reload adds whatever rows exist by then.
    CModelServices(*this).Writer()->ASyncCreateContactGroupList(missing, [weak = weak_from_this()](bool) {
        UILoop::Post([weak] {
            if (const auto self = weak.lock())
                self->ReloadContactGroup();
        });
    });
}

void IEmailContactGroupManager::ReloadContactGroup() {
    for (const auto& row : CModelServices(*this).Database()->GetContactGroupList()) {
        // Known categories keep their objects, so pointers held elsewhere stay current and cached
        // members aren't lost. Changed rows of known ones are taken in by
        // ReloadContactGroupsByIdList.
        if (m_byId.contains(row->recordid))
            continue;
        const group_t group = m_byId[row->recordid] = Category::CreateNew(GetContext(), row.GetBean());
        // A category of type Custom goes into neither place and is found by its record id alone.
        // Should two rows share a type, the later one takes the place.
        if (row->groupType == Category::Vip)
            m_vip = group;
        else if (row->groupType >= Category::Social && row->groupType <= Category::Promotions)
            m_byType[row->groupType] = group;
    }
}

group_t IEmailContactGroupManager::GetContactGroupById(int recordId) const {
    return Find(m_byId, recordId);
}

// Null for Custom too, which ChangeAddressInGroupByType relies on.
group_t IEmailContactGroupManager::GetContactGroupByType(int type) const {
    return Find(m_byType, type);
}

contact_group_list_t IEmailContactGroupManager::GetSystemGroupList() const {
    return ListOf(m_byType);
}

contact_group_list_t IEmailContactGroupManager::GetContactGroupList() const {
    return ListOf(m_byId);
}

void IEmailContactGroupManager::CreateAddressGroup(const std::string& title,
                                                   const std::vector<int>& addressIds) {
    CModelServices(*this).Writer()->ASyncCreateAddressGroup(title, addressIds);
}

void IEmailContactGroupManager::UpdateContactGroupTitle(const std::string& title, int recordId) {
    CModelServices(*this).Writer()->ASyncUpdateAddressGroupName(title, recordId);
}

void IEmailContactGroupManager::DeleteContactGroup(int recordId) {
    const group_t group = GetContactGroupById(recordId);
    // The nameless category is what members fall back to, so it can't be deleted itself.
    if (!group || group == m_noName)
        return;
    const CModelServices services(*this);
    // Hidden members too: shown again, they would be in no list at all.
    std::vector<int> memberIds;
    for (const auto& list : {group->GetAddressList(), services.Addresses()->GetHiddenAddrList()}) {
        for (const auto& address : list) {
            // The hidden list is asked for without a category, so this test keeps hidden addresses
            // of other categories where they are.
            if (address->GetGroupId() == recordId)
                memberIds.push_back(address->GetRecordId());
        }
    }
    // Members are moved to 0 before the category goes, so that none is left pointing to a deleted
    // one.
    services.Writer()->ASyncUpdateAddressGroupId(memberIds, 0);
    services.Writer()->ASyncDeleteAddressGroup(recordId);
}

void IEmailContactGroupManager::ChangeAddressInGroup(int recordId, const std::vector<int>& addressIds) {
    const group_t group = GetContactGroupById(recordId);
    if (!group)
        return;
    // The set drops duplicates and shrinks to the newcomers. With members 1, 2, 3 and wanted 2, 3,
    // 4, 4, the loop takes out 2 and 3, sends 1 to category 0, and leaves 4 to be added.
    std::set<int> added(addressIds.begin(), addressIds.end());
    std::map<int, std::vector<int>> moves;
    for (const auto& member : group->GetAddressList()) {
        if (added.erase(member->GetRecordId()) == 0)
            moves[0].push_back(member->GetRecordId());
    }
    for (const int id : added)
        moves[recordId].push_back(id);
    // The same members as before cause no write.
    if (!moves.empty())
        CModelServices(*this).Writer()->ASyncChangeAddressGroup(moves);
}

void IEmailContactGroupManager::ChangeAddressInGroupByType(
    const std::map<std::string, std::string>& categories) {
    const CModelServices services(*this);
    std::map<int, std::vector<int>> moves;
    for (const auto& [text, textId] : categories) {
        // An unknown text id becomes Custom, for which there is no group, so the entry is skipped,
        // as is one whose address isn't known.
        const group_t group = GetContactGroupByType(Category::GetTypeByTextId(textId));
        const auto address = services.Addresses()->GetEMailAddress(text);
        if (group && address)
            moves[group->GetRecordId()].push_back(address->GetRecordId());
    }
    services.Writer()->ASyncAddAddressToGroup(moves);
}

void IEmailContactGroupManager::DoGroupChanged(const id_set_t& recordIds) {
    // Only forgets the member lists; each is fetched again when next asked for. Id 0 works as well
    // and refreshes the nameless category.
    for (const int id : recordIds) {
        if (const group_t group = GetContactGroupById(id))
            group->ResetAddressList();
    }
}

void IEmailContactGroupManager::ReloadContactGroupsByIdList(const id_set_t& recordIds) {
    for (const int id : recordIds) {
        if (const group_t group = GetContactGroupById(id))
            group->Reload();
    }
}

void IEmailContactGroupManager::RemoveFromCache(const id_set_t& recordIds) {
    // Whoever still holds the group keeps a usable object. A later ReloadContactGroup would add
    // the id again if the store still had the row.
    for (const int id : recordIds)
        m_byId.erase(id);
}

} // namespace Varnu::PluginNS
