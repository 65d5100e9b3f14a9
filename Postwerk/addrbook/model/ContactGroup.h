#pragma once

#include "Postwerk/addrbook/model/ContactPerson.h"

#include <map>
#include <optional>

namespace Varnu::PluginNS {

// The kinds of sections, as they are stored.
enum ContactType : int {
    contact_none, // stands for the persons without a group, and has no row
    contact_vip,
    contact_buddies,
    contact_labels,
    contact_others,
    contact_custom, // made by the person
};

// Text ids, by ContactType.
inline constexpr const char* contact_type_name[] = {"Category None",      "Category VIP",
                                                    "Category MyBuddies", "Category My Contact Group",
                                                    "Category Others",    ""};

// A section of the address book; each person is in one. Change it through the group manager, for the setters
// here reach the memory only. UI thread.
class CContactGroup : public CAddrBookContextObject {
public:
    using row_t = boost::shared_ptr<EMailNS::CContactGroupBean>;

    static boost::shared_ptr<CContactGroup> CreateNew(const ab_context_ptr& context, const row_t& row);
    CContactGroup(const ab_context_ptr& context, const row_t& row)
        : CAddrBookContextObject(context)
        , m_row(row) {}

    int GetGroupId() const { return m_row->m_groupId; }
    int GetGroupType() const { return m_row->m_groupType; }
    const std::string& GetGroupTitle() const { return m_row->m_groupName; } // as stored
    std::wstring GetWGroupTitle() const;                                    // as shown
    void SetGroupTitle(const std::string& title) { m_row->m_groupName = title; }

    std::vector<person_ptr> GetPersonList(); // the oldest first
    bool IsEmpty() { return __Members().empty(); }
    bool IsContains(int personId) { return __Members().contains(personId); }
    void AddPerson(const person_ptr& person); // also sets their group id
    void RemovePerson(int personId) { __Members().erase(personId); }

    void Reload();                                  // a group whose row is gone stays as it is
    void ResetPersonList() { m_members.emplace(); } // empty until Reload

    // The program doesn't call what follows.
    person_ptr GetPerson(int personId);

private:
    std::map<int, person_ptr>& __Members();

    row_t m_row;
    std::optional<std::map<int, person_ptr>> m_members; // the person manager's objects, from the first use on
};

using contact_group_ptr = boost::shared_ptr<CContactGroup>;

} // namespace Varnu::PluginNS
