#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/email/model/Forward.h"
#include "Postwerk/email/store/StoreClients.h"
#include "Postwerk/email/store/Writing.h"

#include <map>
#include <ranges>
#include <set>
#include <string>
#include <unordered_map>

namespace Varnu::PluginNS {

// One row of the address completion.
struct CEMailSmartRenderInfo {
    std::string displayName;
    std::string address;
    std::string displayFullName;
    std::string memo;
    std::string name;
    bool hidden = false;
};

// All addresses that the account has seen, in memory, by record id and by address in lower case. Lists have
// no order and hold no hidden address, unless they say so. UI thread.
class IEMailAddressManager : public CBaseContextObject, public IEMailAddressCache {
public:
    using address_t = boost::shared_ptr<CEMailAddress>;

    static boost::shared_ptr<IEMailAddressManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    address_t GetEMailAddress(const std::string& address) const; // null when it is unknown
    address_t GetEMailAddressById(int recordId) const;
    // An unknown address is stored; its object has the record id 0 until then.
    address_t GetOrInsert(const std::string& address);
    // These two take addresses as they are stored, in lower case.
    bool IsExists(const std::string& address) const { return m_byAddress.contains(address); }
    id_set_t GetEMailAddressIdListByName(const std::vector<std::string>& addresses) const;

    // The others with this display name, as people see it. A stranger can have named thousands, so none is
    // copied: this holds until another address is known.
    auto GetNamesakes(const std::string& name, const std::string& address) const {
        static const std::set<address_t> nobody;
        const auto found = m_byName.find(LookOfName(name));
        return (found == m_byName.end() ? nobody : found->second) |
               std::views::filter(
                   [own = GetEMailAddress(address)](const address_t& one) { return one != own; });
    }
    // To one of them.
    bool HasWrittenToNamesake(const std::string& name, const std::string& address);
    using writing_t = EMailNS::writing_t;
    // A stranger "Ann", "Ann L." or "Ann Lee (work)" may be taken for an "Ann Lee" to whom the account has
    // written, and who has another address. An "Ann Berg" isn't, but "Ann, Tom" may be for two of them.
    bool IsNearNameOfFriend(const std::string& name, const std::string& address);
    // The others of that name, also with a title or "(work)", to whom the account has written unasked.
    std::vector<address_t> GetFriendsCalled(const std::string& name, const std::string& address);
    // To whom the account has written of late, by record id.
    const std::unordered_map<int, writing_t>& GetWritings();
    writing_t GetWriting(const std::string& address);
    bool IsWrittenTo(const std::string& address) { return GetWriting(address).date != 0; }
    // Whether the person has written there unasked, and to somebody of that name. By the next mail, the same
    // address may call itself another.
    bool IsWrittenToAs(const std::string& name, const std::string& address);
    // By which the person has written there unasked; null for an address that was only typed.
    const std::string* FindWrittenName(const std::string& address);
    // When they last got one mail together; 0 for never.
    unsigned int GetLastWrittenToAll(const std::vector<std::string>& addresses);

    // Of these record ids, the ones that only mail in Spam has named.
    id_set_t FindSpammers(const id_set_t& recordIds) const;

    email_address_list_t GetEMailList() const;
    email_address_list_t GetNoEmailAddrList() const; // those that have not
    email_address_list_t GetFromEMailListByGtoupId(int groupId) const;
    email_address_list_t GetHiddenAddrList() const;
    email_address_list_t GetAddrListByPrefix(const std::string& key, int limit) const; // 0: no limit
    email_address_list_t GetInteractedAddrList();                                      // hidden ones too
    // Appends at most `limit` matches, a negative limit all, and sorts `out` by display name.
    void FilterEmailName(const std::string& key, std::vector<CEMailSmartRenderInfo>& out, int limit) const;

    // For the store's listener. Both answers are always false.
    bool UpdateIfExists(const id_set_t& recordIds) override;
    void Reload() override;                               // adds the rows that are missing
    void LoadCreated(const id_set_t& recordIds) override; // the same, reading only these
    void NoteNewMail() override { m_hasWritings = false; }

    // The program doesn't call what follows.
    email_address_list_t GetFromEMailList() const;          // those that have sent mail
    email_address_list_t GetEMailListAfter(int createTime); // hidden ones too
    bool RemoveCache(const id_set_t& recordIds);

private:
    template <class Test>
    email_address_list_t __Select(const Test& test, std::size_t limit = -1) const;
    void __IndexName(const address_t& address);
    void __ReadRecipients(); // of the mails that the person has begun
    bool __BecomesFriend(const std::string& name, const std::string& written, const std::string& address);
    // Also the one by which the person has written to them: until they write themselves, they are called what
    // any stranger's mail has called them first.
    std::set<std::string> __GetNamesOfFriend(int id);
    bool __NamesFriends(const std::string& name) const;
    address_t __Adopt(const ZQ::ORM::BeanPointerT<EMailNS::CEMailPureAddressBean>& row);

    std::unordered_map<std::string, address_t> m_byAddress;
    std::unordered_map<int, address_t> m_byId;                     // without those that are not stored yet
    std::unordered_map<std::string, std::set<address_t>> m_byName; // by its look
    std::unordered_map<int, writing_t> m_writings;                 // as long as m_hasWritings
    struct friend_t {
        int id;       // of the record
        bool isWhole; // alone, the word is the name
        bool isOnly;  // there is no other in a name, which may be anybody's
        bool isFirst; // in a name

        auto operator<=>(const friend_t&) const = default;
    };
    std::multimap<std::string, friend_t> m_friendsByWord; // of their names
    std::set<std::string> m_shortNamesOfFriends;
    std::unordered_multimap<std::string, int> m_writtenTo; // record ids, by the look of their names
    std::unordered_map<int, std::unordered_map<std::string, std::string>> m_recipients; // names, by mail
    bool m_hasWritings = false; // asked for since there was news of mail or names
};

} // namespace Varnu::PluginNS
