#pragma once

#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/addrbook/model/ContactPerson.h"

#include <functional>
#include <map>
#include <ranges>
#include <set>
#include <unordered_map>
#include <unordered_set>

namespace Varnu::PluginNS {

struct new_person_t {
    std::string name;
    std::string nickName;
    std::string extInfo;
    int groupId = 0;
    std::set<std::string> addresses;
};

// All persons of an address book, in memory. A change shows at once and is written behind; a new person shows
// once they are stored. It notifies nobody. Every callback may be empty. UI thread.
class IContactPersonManager : public CAddrBookContextObject,
                              public boost::enable_shared_from_this<IContactPersonManager> {
public:
    using ids_t = std::unordered_set<int>;
    using done_t = std::function<void(int personId)>; // 0: nothing was stored
    using progress_t = std::function<void(int groupId, int percent)>;

    static boost::shared_ptr<IContactPersonManager> CreateOne(const ab_context_ptr& context);
    using CAddrBookContextObject::CAddrBookContextObject;

    person_ptr GetContactPersonById(int personId) const;
    person_ptr GetContactPersonByAddr(const std::string& address) const; // in whatever case
    std::vector<person_ptr> GetContactPersonList() const;                // the oldest first
    // Those with an address, without the owner, whose name or nickname has these ends. A file of cards may
    // have brought thousands, so none is copied: this holds until the book changes.
    auto GetPersonsByEnds(const std::string& ends, const person_ptr& owner) const {
        static const std::set<int> nobody;
        const auto found = m_byEnds.find(ends);
        return (found == m_byEnds.end() ? nobody : found->second) |
               std::views::transform([this](int id) { return GetContactPersonById(id); }) |
               std::views::filter([ends, owner](const person_ptr& person) {
                   return person && person != owner && !person->IsEmpty() &&
                          (EndsOfName(person->GetName()) == ends ||
                           EndsOfName(person->GetNickName()) == ends);
               });
    }
    // For one of whom the name would be taken.
    auto GetNamesakes(const std::string& name, const person_ptr& owner) const {
        return GetPersonsByEnds(EndsOfName(name), owner);
    }
    // Whether since then it was taken from somebody, or stopped being the default address.
    bool IsFormerAddress(const std::string& address, unsigned int since = 0) const;
    // The text may stand anywhere in name, nickname or address.
    std::map<std::string, person_ptr> GetPersonAddrMapByPrefix(const std::string& text) const;

    // When somebody has the address already, `done` gets their id at once.
    void AsyncCreatePerson(const std::string& name, const std::string& nickName, const std::string& address,
                           const std::string& extInfo, int groupId, const done_t& done);
    // These two leave out the addresses that somebody has already.
    void AsyncCreatePerson(const std::string& name, const std::string& nickName,
                           const std::set<std::string>& addresses, const std::string& extInfo, int groupId,
                           const done_t& done);
    void AsyncCreatePersonList(std::vector<new_person_t> persons, const std::function<void(ids_t)>& done);
    // Makes contacts of the mail's VIP senders and of those with whom mail went both ways; `again` only of
    // those whom the last call didn't find, as the person may have deleted others since. `done` gets 1, or 0
    // when they could not be stored.
    void AsyncMigrateContacts(const std::function<void(int)>& done, const progress_t& progress = {},
                              bool again = false);
    void DeleteContactPerson(int personId);

    void UpdatePersonName(int personId, const std::string& name);
    void UpdatePersonNickName(int personId, const std::string& nickName);
    void UpdatePersonExtinfo(int personId, const std::string& extInfo, const done_t& done = {});

    // An address that somebody has already is passed over; for a single one `done` is not called then.
    void AsyncAddAddressToPerson(int personId, const std::string& address, const done_t& done);
    void AsyncAddAddressListToPerson(int personId, const std::set<std::string>& addresses,
                                     const done_t& done);
    // Somebody keeps the address, but is written to at another one from now on.
    void NoteFormerAddress(const std::string& address);
    void RemoveAddressFromPerson(int personId, const std::string& address);
    void RemoveAddressListFromPerson(int personId, const std::set<std::string>& addresses);

    // These touch the memory only.
    void ReloadContactPerson();
    void ReloadContactPersonByIdList(const ids_t& ids);
    void RemoveFromCache(const ids_t& ids);
    void RemovePersonLinkCache(const ids_t& ids);

private:
    void __Load();
    void __Cache(const person_ptr& person);
    void __Adopt(const person_ptr& person);
    void __Unindex(const CContactPerson& person);
    void __ChangeAddresses(int personId, const std::function<void(CContactPerson&)>& change);
    void __AddAddresses(int personId, const std::set<std::string>& addresses,
                        const std::function<void(bool stored, bool any)>& done);
    void __WriteField(int personId, std::string EMailNS::CContactPersonBean::*field, const std::string& value,
                      const done_t& done = {});

    std::map<int, person_ptr> m_persons;
    std::unordered_multimap<std::string, int> m_owners;      // by address in lower case
    std::unordered_map<std::string, std::set<int>> m_byEnds; // of a name, which may have changed since
    std::unordered_map<std::string, unsigned int> m_former;  // when addresses became so
    std::unordered_set<std::string> m_migrated;              // addresses that were found in the mail
};

} // namespace Varnu::PluginNS
