/*
 * Represents one contact group: its stored row and, once asked for, its members. The members are
 * picked from the person manager's list by group id and kept in a map by person id, which the
 * lookups and AddPerson share. Reload fetches the row again and drops the map, so the next request
 * collects the members anew.
 */
#include "Postwerk/addrbook/model/ContactGroup.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/addrbook/store/ContactDBManager.h"

namespace Varnu::PluginNS {

contact_group_ptr CContactGroup::CreateNew(const ab_context_ptr& context, const row_t& row) {
    return boost::make_shared<CContactGroup>(context, row);
}

std::wstring CContactGroup::GetWGroupTitle() const {
    const int type = GetGroupType();
    // The built-in groups are shown under a translated name whatever title is stored; the range
    // check also guards the index into the table.
    return type >= contact_vip && type <= contact_others
               ? LangUtils::GetMText(contact_type_name[type])
               : CCodecConvertHelper::Utf8ToUnicode(GetGroupTitle());
}

std::map<int, person_ptr>& CContactGroup::__Members() {
    if (!m_members) {
        m_members.emplace();
        // The hint makes insertion cheap when the persons come in rising order of their ids; any
        // other order still gives a correct map.
        for (const person_ptr& person : _Persons()->GetContactPersonList())
            if (person->GetGroupId() == GetGroupId())
                m_members->emplace_hint(m_members->end(), person->GetPersonId(), person);
    }
    return *m_members;
}

std::vector<person_ptr> CContactGroup::GetPersonList() {
    std::vector<person_ptr> persons;
    for (const auto& [id, person] : __Members())
        persons.push_back(person);
    return persons;
}

person_ptr CContactGroup::GetPerson(int personId) {
    const auto found = __Members().find(personId);
    return found == __Members().end() ? nullptr : found->second;
}

void CContactGroup::AddPerson(const person_ptr& person) {
    if (!person)
        return;
    // Emplace keeps an entry that already has this id, so adding a person twice doesn't duplicate
    // them.
    __Members().emplace(person->GetPersonId(), person);
    person->SetGroupId(GetGroupId());
}

void CContactGroup::Reload() {
    const auto row = GetABContext()->ABAppRes()->ContactDatabaseManager()->GetContactGroupById(GetGroupId());
    // If the row can't be found, the group keeps its old row and members.
    if (!row.IsValid())
        return;
    m_row = row.GetBean();
    m_members.reset();
}

} // namespace Varnu::PluginNS
