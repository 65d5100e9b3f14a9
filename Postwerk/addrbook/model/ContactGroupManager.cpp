/*
 * Keeps one object per group in a map by id, with shortcuts to the VIP, buddies and custom ones,
 * and carries changes on to the address book's database. Edits alter the cached objects first and
 * then hand Write a closure that works by id; creating a group waits for the file instead, since
 * the new id comes from there. Persons carry their group id while groups hold their members, so a
 * move has to update both sides. While the built-in groups are being made, WhenReady holds tasks
 * back.
 */
#include "Postwerk/addrbook/model/ContactGroupManager.h"

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/addrbook/store/ContactDBManager.h"

#include <utility>

namespace Varnu::PluginNS {

using EMailNS::CContactGroupBean;
using Manager = IContactGroupManager;

// A factory rather than a constructor, because __CreateBuiltInGroups calls shared_from_this, which
// needs a shared_ptr that already owns the manager.
boost::shared_ptr<Manager> Manager::CreateOne(const ab_context_ptr& context) {
    const auto manager = boost::make_shared<Manager>(context);
    // The persons without a group have no row, so a default bean serves; DeleteContactGroup looks
    // this group up under id 0.
    manager->__Cache(boost::make_shared<CContactGroupBean>());
    manager->__LoadList();
    if ((!manager->m_vip || !manager->m_buddies) && context->ABAppRes()->ContactDatabaseManager()->IsOpen())
        manager->__CreateBuiltInGroups();
    return manager;
}

void Manager::__LoadList() {
    for (const auto& row : GetABContext()->ABAppRes()->ContactDatabaseManager()->GetContactGroupList())
        __Cache(row.GetBean());
}

// The group shares the row passed in. A known id keeps its object, so pointers held elsewhere stay
// current and m_customized gets no duplicate when the list is loaded again.
void Manager::__Cache(const CContactGroup::row_t& row) {
    contact_group_ptr& group = m_groups[row->m_groupId];
    if (group)
        return;
    group = CContactGroup::CreateNew(GetABContext(), row);
    if (row->m_groupType == contact_custom)
        m_customized.push_back(group);
    else if (row->m_groupType == contact_vip)
        m_vip = group;
    else if (row->m_groupType == contact_buddies)
        m_buddies = group;
}

void Manager::__CreateBuiltInGroups() {
    std::vector<CContactGroupBean> rows;
    for (const int type : {contact_vip, contact_buddies})
        rows.push_back(
            {0, CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText(contact_type_name[type])), type});
    // Set before the write is queued, so that WhenReady collects tasks from here on.
    m_waiting.emplace();
    GetABContext()->ABAppRes()->Write(
        [rows](ContactDBManager& database) {
            // Both types are in the list even if one group exists, so each is looked up first.
            for (const CContactGroupBean& row : rows)
                if (database.GetContactGroupByType(row.m_groupType).empty())
                    database.CreateAddressGroup(row);
        },
        [self = shared_from_this()](bool) {
            // Loading comes before the tasks, which may need m_vip and m_buddies. It also runs
            // after a failure, when these may stay null.
            self->__LoadList();
            // Emptied before the loop: a task that calls WhenReady then runs its own at once
            // instead of growing the vector being walked.
            const auto waiting = std::exchange(self->m_waiting, std::nullopt);
            for (const auto& task : *waiting)
                task();
        });
}

void Manager::WhenReady(const std::function<void()>& task) {
    if (m_waiting)
        m_waiting->push_back(task);
    else
        task();
}

contact_group_ptr Manager::GetContactGroupByType(int type) const {
    return type == contact_vip ? m_vip : type == contact_buddies ? m_buddies : nullptr;
}

contact_group_ptr Manager::GetContactGroupById(int id) const {
    const auto found = m_groups.find(id);
    return found == m_groups.end() ? nullptr : found->second;
}

std::vector<contact_group_ptr> Manager::GetContactGroupList() const {
    std::vector<contact_group_ptr> groups;
    for (const auto& [id, group] : m_groups)
        groups.push_back(group);
    return groups;
}

void Manager::AsyncCreateAddressGroup(const std::string& name, const done_t& done) {
    AsyncCreateAddressGroup(name, {}, done);
}

void Manager::AsyncCreateAddressGroup(const std::string& name, const std::vector<std::string>& addresses,
                                      const done_t& done) {
    // Both callbacks share this row: the first puts in the id from the database, the second reads
    // it.
    const auto row = boost::make_shared<CContactGroupBean>(CContactGroupBean{0, name, contact_custom});
    GetABContext()->ABAppRes()->Write(
        [row](ContactDBManager& database) { row->m_groupId = database.CreateAddressGroup(*row)->m_groupId; },
        [self = shared_from_this(), row, addresses, done](bool stored) {
            if (!stored)
                return;
            // Cached before the moves, since ChangePersonGroup looks the target up by id.
            self->__Cache(row);
            for (const std::string& address : addresses)
                self->ChangePersonGroup(row->m_groupId, self->_Persons()->GetContactPersonByAddr(address));
            CallCopy(done, row->m_groupId);
        });
}

void Manager::DeleteContactGroup(int id) {
    const auto group = GetContactGroupById(id);
    // Without My Buddies the persons fall back to the group of id 0. An unknown id, or that of the
    // heir itself, changes nothing.
    const auto heir = m_buddies ? m_buddies : GetContactGroupById(0);
    if (!group || !heir || group == heir)
        return;
    for (const person_ptr& person : group->GetPersonList())
        heir->AddPerson(person);
    group->ResetPersonList();
    std::erase(m_customized, group);
    // Person rows move before the group row goes, so that none of them is left in a deleted group.
    // With group 7 and heir 2, the rows of 7 get 2, then 7 is deleted.
    GetABContext()->ABAppRes()->Write([id, heirId = heir->GetGroupId()](ContactDBManager& database) {
        for (auto& row : database.GetContactPersonListByGroup(id)) {
            row->m_groupId = heirId;
            row.Update();
        }
        database.DeleteAddressGroup(id);
    });
}

void Manager::UpdateGroupTitle(int id, const std::string& title) {
    const auto group = GetContactGroupById(id);
    if (!group)
        return;
    group->SetGroupTitle(title);
    GetABContext()->ABAppRes()->Write([id, title](ContactDBManager& database) {
        if (auto row = database.GetContactGroupById(id); row.IsValid()) {
            row->m_groupName = title;
            row.Update();
        }
    });
}

void Manager::ChangePersonGroup(int groupId, const person_ptr& person) {
    const auto target = GetContactGroupById(groupId);
    if (!person || !target || person->GetGroupId() == groupId)
        return;
    // Must precede AddPerson, which overwrites the group id that tells where the person was.
    // Moving person 5 from group 2 to 7 erases 5 from 2, adds it to 7, then sets 7 in its row.
    RemovePersonFromGroup(person->GetGroupId(), person->GetPersonId());
    target->AddPerson(person);
    GetABContext()->ABAppRes()->Write(
        [groupId, personId = person->GetPersonId()](ContactDBManager& database) {
            if (auto row = database.GetContactPersonById(personId); row.IsValid()) {
                row->m_groupId = groupId;
                row.Update();
            }
        });
}

void Manager::AddPersonListToGroup(int groupId, const std::vector<person_ptr>& persons) {
    for (const person_ptr& person : persons)
        ChangePersonGroup(groupId, person);
}

void Manager::RemovePersonFromGroup(int groupId, int personId) {
    if (const auto group = GetContactGroupById(groupId))
        group->RemovePerson(personId);
}

void Manager::RemoveFromCache(const std::unordered_set<int>& ids) {
    for (const int id : ids)
        m_groups.erase(id);
}

void Manager::ReloadContactGroup() {
    // Adds groups with new ids only; __Cache leaves known ones alone, so the loop has to refresh
    // them.
    __LoadList();
    for (const auto& [id, group] : m_groups)
        group->Reload();
}

void Manager::ReloadContactGroupsByIdList(const std::unordered_set<int>& ids) {
    for (const int id : ids)
        if (const auto group = GetContactGroupById(id))
            group->Reload();
}

} // namespace Varnu::PluginNS
