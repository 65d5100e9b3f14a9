/*
 * Holds the persons of the address book by id, with one index from lower-case addresses to owners
 * and another from the ends of names to ids. Changes to a known person go to the memory first and
 * then to the file through Write, whose second step takes back added addresses that were not
 * stored. Creation runs the other way: rows are written first, and the objects enter the memory
 * through __Adopt afterwards. Lookups read the memory alone, so both address checks, in memory and
 * in the file, are needed before a link is made.
 */
#include "Postwerk/addrbook/model/ContactPersonManager.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactGroupManager.h"
#include "Postwerk/addrbook/store/ContactDBManager.h"

namespace Varnu::PluginNS {

using EMailNS::CContactPersonBean;
using Manager = IContactPersonManager;

boost::shared_ptr<Manager> Manager::CreateOne(const ab_context_ptr& context) {
    const auto manager = boost::make_shared<Manager>(context);
    manager->__Load();
    return manager;
}

// Two queries, however many persons there are.
void Manager::__Load() {
    const auto database = GetABContext()->ABAppRes()->ContactDatabaseManager();
    std::unordered_map<int, std::vector<std::string>> addresses;
    for (const auto& link : database->GetAllContactPersonLinks())
        addresses[link->m_personId].push_back(link->m_address);
    // A person without links gets an empty list from operator[]; links whose person has no row are
    // dropped with the map.
    for (const auto& row : database->GetAllContactPersons())
        __Cache(boost::make_shared<CContactPerson>(GetABContext(), row.GetBean(),
                                                   std::move(addresses[row->m_personId])));
    for (const auto& former : database->GetFormerAddresses())
        m_former[former->m_address] = former->m_date;
}

// Ids under former names may stay in m_byEnds, since GetPersonsByEnds compares the present names
// again. But m_owners is a multimap: a second call without __Unindex in between would enter the
// person twice for an address.
void Manager::__Cache(const person_ptr& person) {
    m_persons.insert_or_assign(m_persons.end(), person->GetPersonId(), person);
    for (const std::string& name : {person->GetName(), person->GetNickName()})
        if (!name.empty())
            m_byEnds[EndsOfName(name)].insert(person->GetPersonId());
    for (const std::string& address : person->GetAddressList())
        m_owners.emplace(AsciiText::Lower(address), person->GetPersonId());
}

// A person who is known already keeps the present object, so pointers held elsewhere stay in step
// with the indexes; the new object is dropped.
void Manager::__Adopt(const person_ptr& person) {
    if (m_persons.contains(person->GetPersonId())) // a reload came first
        return;
    __Cache(person);
    if (const auto group = _Groups()->GetContactGroupById(person->GetGroupId()))
        group->AddPerson(person);
}

// Must run while the person still lists the old addresses, for they are the keys to look under. An
// address can have several owners, so only entries with this id go: with 3 and 7 under one
// address, unindexing 7 leaves 3.
void Manager::__Unindex(const CContactPerson& person) {
    for (const std::string& address : person.GetAddressList()) {
        auto [owner, end] = m_owners.equal_range(AsciiText::Lower(address));
        while (owner != end)
            owner = owner->second == person.GetPersonId() ? m_owners.erase(owner) : std::next(owner);
    }
}

// The person is taken out under the old addresses, changed, and entered under the new ones. With
// the change first, __Unindex would miss the entry of a removed address, and
// GetContactPersonByAddr would go on naming this person for it.
void Manager::__ChangeAddresses(int personId, const std::function<void(CContactPerson&)>& change) {
    const auto person = GetContactPersonById(personId);
    if (!person)
        return;
    __Unindex(*person);
    change(*person);
    __Cache(person);
}

person_ptr Manager::GetContactPersonById(int personId) const {
    const auto found = m_persons.find(personId);
    return found == m_persons.end() ? nullptr : found->second;
}

person_ptr Manager::GetContactPersonByAddr(const std::string& address) const {
    const auto [first, end] = m_owners.equal_range(AsciiText::Lower(address));
    // The keys in the range are equal, so the pairs compare by id and the lowest wins: owners 7
    // and 3 give 3, in whatever order the multimap holds them.
    return first == end ? nullptr : GetContactPersonById(std::min_element(first, end)->second);
}

bool Manager::IsFormerAddress(const std::string& address, unsigned int since) const {
    const auto found = m_former.find(AsciiText::Lower(address));
    return found != m_former.end() && found->second >= since;
}

std::vector<person_ptr> Manager::GetContactPersonList() const {
    std::vector<person_ptr> persons;
    persons.reserve(m_persons.size());
    for (const auto& [id, person] : m_persons)
        persons.push_back(person);
    return persons;
}

std::map<std::string, person_ptr> Manager::GetPersonAddrMapByPrefix(const std::string& text) const {
    std::map<std::string, person_ptr> found;
    // Persons come by rising id, so when two list an address in the same spelling, the later one
    // stays.
    for (const auto& [id, person] : m_persons)
        for (std::string& address : person->FilterPersonAddress(text))
            found[std::move(address)] = person;
    return found;
}

void Manager::AsyncCreatePerson(const std::string& name, const std::string& nickName,
                                const std::string& address, const std::string& extInfo, int groupId,
                                const done_t& done) {
    // The owner is left as they are: the name, nickname, vCard and group given here are not used.
    if (const auto owner = GetContactPersonByAddr(address))
        return CallCopy(done, owner->GetPersonId());
    AsyncCreatePerson(name, nickName, std::set{address}, extInfo, groupId, done);
}

void Manager::AsyncCreatePerson(const std::string& name, const std::string& nickName,
                                const std::set<std::string>& addresses, const std::string& extInfo,
                                int groupId, const done_t& done) {
    AsyncCreatePersonList({{name, nickName, extInfo, groupId, addresses}},
                          [done](const ids_t& ids) { CallCopy(done, ids.empty() ? 0 : *ids.begin()); });
}

void Manager::AsyncCreatePersonList(std::vector<new_person_t> persons,
                                    const std::function<void(ids_t)>& done) {
    for (new_person_t& person : persons)
        std::erase_if(person.addresses,
                      [&](const auto& address) { return !!GetContactPersonByAddr(address); });

    const auto created = std::make_shared<std::vector<person_ptr>>();
    // A lambda's captures are const, so the list sits behind a pointer to let the write strike
    // addresses from it. The write fills created, and the second step reads it.
    GetABContext()->ABAppRes()->Write(
        [persons = std::make_shared<std::vector<new_person_t>>(std::move(persons)), created,
         context = GetABContext()](ContactDBManager& database) {
            for (auto& [name, nickName, extInfo, groupId, addresses] : *persons) {
                // The file may know an owner who has not reached the memory yet.
                const auto taken = std::erase_if(addresses, [&](const std::string& address) {
                    return database.GetContactPersonLinkByMail(address).IsValid();
                });
                // Someone whose last addresses turn out to be owned in the file is not created.
                // One who came here with none has taken at 0 and is.
                if (taken && addresses.empty())
                    continue;
                const auto row = database.CreateContactPerson({0, name, nickName, extInfo, groupId});
                for (const std::string& address : addresses)
                    database.CreateContactPersonLink({0, row->m_personId, address});
                created->push_back(boost::make_shared<CContactPerson>(
                    context, row.GetBean(), std::vector(addresses.begin(), addresses.end())));
            }
        },
        [self = shared_from_this(), created, done](bool stored) {
            // After a failed write the objects have no rows behind them, so none may enter the
            // memory, and done gets an empty set.
            if (!stored)
                created->clear();
            ids_t ids;
            for (const person_ptr& person : *created) {
                self->__Adopt(person);
                ids.insert(person->GetPersonId());
            }
            CallCopy(done, std::move(ids));
        });
}

void Manager::DeleteContactPerson(int personId) {
    // The group is found through the person, so this comes before the cache lets go of them.
    if (const auto person = GetContactPersonById(personId))
        _Groups()->RemovePersonFromGroup(person->GetGroupId(), personId);
    RemoveFromCache({personId});
    GetABContext()->ABAppRes()->Write([personId](ContactDBManager& database) {
        for (auto& link : database.GetContactPersonLinkList(personId))
            link.Delete();
        database.DeleteContactPerson(personId);
    });
}

// The row is read anew within the write and only one field is set, so the others keep what the
// file has by then. That spares the vCard without fetching it first.
void Manager::__WriteField(int personId, std::string CContactPersonBean::*field, const std::string& value,
                           const done_t& done) {
    GetABContext()->ABAppRes()->Write(
        [=](ContactDBManager& database) {
            if (auto row = database.GetContactPersonById(personId); row.IsValid()) {
                (*row.GetBean()).*field = value;
                row.Update();
            }
        },
        [personId, done](bool stored) { CallCopy(done, stored ? personId : 0); });
}

void Manager::UpdatePersonName(int personId, const std::string& name) {
    if (const auto person = GetContactPersonById(personId)) {
        person->SetName(name);
        // An entry under the former ends may stay behind; GetPersonsByEnds sifts it out.
        m_byEnds[EndsOfName(name)].insert(personId);
        __WriteField(personId, &CContactPersonBean::m_name, name);
    }
}

void Manager::UpdatePersonNickName(int personId, const std::string& nickName) {
    if (const auto person = GetContactPersonById(personId)) {
        person->SetNickName(nickName);
        m_byEnds[EndsOfName(nickName)].insert(personId);
        __WriteField(personId, &CContactPersonBean::m_nickName, nickName);
    }
}

void Manager::UpdatePersonExtinfo(int personId, const std::string& extInfo, const done_t& done) {
    if (const auto person = GetContactPersonById(personId)) {
        person->SetExtInfo(extInfo);
        __WriteField(personId, &CContactPersonBean::m_extInfo, extInfo, done);
    }
}

// The file may know an owner who has not reached the memory yet: that address is taken back.
void Manager::__AddAddresses(int personId, const std::set<std::string>& addresses,
                             const std::function<void(bool stored, bool any)>& done) {
    if (!m_persons.contains(personId))
        return;
    std::vector<std::string> added;
    for (const std::string& address : addresses) {
        if (GetContactPersonByAddr(address))
            continue;
        __ChangeAddresses(personId, [&](CContactPerson& person) { person.AddAddress(address); });
        added.push_back(address);
    }
    const auto refused = std::make_shared<std::vector<std::string>>();
    // This is sent even when nothing was added, so that done is still called for a list.
    GetABContext()->ABAppRes()->Write(
        [personId, added, refused](ContactDBManager& database) {
            for (const std::string& address : added) {
                if (database.GetContactPersonLinkByMail(address).IsValid())
                    refused->push_back(address);
                else
                    database.CreateContactPersonLink({0, personId, address});
            }
        },
        [self = shared_from_this(), personId, added, refused, done](bool stored) {
            // After a failed write everything added goes again, otherwise only what the file
            // refused.
            for (const std::string& address : stored ? *refused : added)
                self->__ChangeAddresses(personId,
                                        [&](CContactPerson& person) { person.RemoveAddress(address); });
            // The second value says whether an address was left to store: 2 added and 1 refused
            // give true, 1 and 1 give false, and so do 0 and 0, when all had owners in memory.
            done(stored, refused->size() < added.size());
        });
}

void Manager::AsyncAddAddressToPerson(int personId, const std::string& address, const done_t& done) {
    __AddAddresses(personId, {address}, [personId, done](bool stored, bool any) {
        if (any)
            CallCopy(done, stored ? personId : 0);
    });
}

void Manager::AsyncAddAddressListToPerson(int personId, const std::set<std::string>& addresses,
                                          const done_t& done) {
    __AddAddresses(personId, addresses,
                   [personId, done](bool stored, bool) { CallCopy(done, stored ? personId : 0); });
}

void Manager::NoteFormerAddress(const std::string& address) {
    const std::string former = AsciiText::Lower(address);
    // Taken once, so that memory and file hold the same time.
    const int now = TimeHelper::Now();
    m_former[former] = now;
    GetABContext()->ABAppRes()->Write([=](ContactDBManager& database) {
        database.CreateFormerAddress({0, former, now});
    });
}

void Manager::RemoveAddressFromPerson(int personId, const std::string& address) {
    if (!m_persons.contains(personId))
        return;
    GetABContext()->ABAppRes()->Write([=](ContactDBManager& database) {
        if (auto link = database.GetContactPersonLink(personId, address); link.IsValid())
            link.Delete();
    });
    NoteFormerAddress(address);
    // RemoveAddress compares exactly, so callers pass the spelling that GetAddressList shows.
    __ChangeAddresses(personId, [&](CContactPerson& person) { person.RemoveAddress(address); });
}

void Manager::RemoveAddressListFromPerson(int personId, const std::set<std::string>& addresses) {
    for (const std::string& address : addresses)
        RemoveAddressFromPerson(personId, address);
}

void Manager::ReloadContactPerson() {
    for (const auto& row : GetABContext()->ABAppRes()->ContactDatabaseManager()->GetAllContactPersons()) {
        // Known persons are reread in place, so pointers to them stay good. The loop follows the
        // rows of the file, so a person whose row is gone stays in memory until RemoveFromCache.
        if (m_persons.contains(row->m_personId))
            __ChangeAddresses(row->m_personId, &CContactPerson::Reload);
        else
            __Adopt(CContactPerson::CreateNew(GetABContext(), row.GetBean()));
    }
}

void Manager::ReloadContactPersonByIdList(const ids_t& ids) {
    for (const int id : ids)
        __ChangeAddresses(id, &CContactPerson::Reload);
}

void Manager::RemoveFromCache(const ids_t& ids) {
    // The extracted node keeps the person alive for __Unindex after the map has let go. Their id
    // may stay in m_byEnds, where GetPersonsByEnds skips it because GetContactPersonById gives
    // null.
    for (const int id : ids)
        if (const auto person = m_persons.extract(id))
            __Unindex(*person.mapped());
}

void Manager::RemovePersonLinkCache(const ids_t& ids) {
    // The persons themselves stay, but GetPersonsByEnds leaves them out while their lists are
    // empty.
    for (const int id : ids)
        __ChangeAddresses(id, &CContactPerson::ResetAddressList);
}

} // namespace Varnu::PluginNS
