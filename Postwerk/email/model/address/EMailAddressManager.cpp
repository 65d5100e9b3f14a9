#include "Postwerk/email/model/address/EMailAddressManager.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"

#include <algorithm>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using namespace EMailNS;
using address_t = IEMailAddressManager::address_t;

namespace {

// Unlike "Dr." or a single letter.
bool IsTelling(const std::string& word) {
    return word.size() > 2;
}

std::string FirstNameIn(const std::string& look) {
    const auto words = WordsOf(look);
    const auto first = std::ranges::find_if(words, IsTelling);
    return first == words.end() ? "" : *first;
}

} // namespace

boost::shared_ptr<IEMailAddressManager>
IEMailAddressManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    const auto index = boost::make_shared<IEMailAddressManager>(context);
    index->Reload();
    return index;
}

// The first row of an address stands for it. An object that was waiting for its row gets it here.
address_t IEMailAddressManager::__Adopt(const BeanPointerT<CEMailPureAddressBean>& row) {
    if (const address_t known = GetEMailAddressById(row->addressid))
        return known;
    address_t& address = m_byAddress[row->m_address];
    if (address && address->GetRecordId() != 0)
        return address;
    if (address)
        address->Reload(row.GetBean());
    else
        address = CEMailAddress::CreateNew(row.GetBean());
    __IndexName(address);
    return m_byId[row->addressid] = address;
}

void IEMailAddressManager::__IndexName(const address_t& address) {
    m_byName[LookOfName(address->GetDisplayName())].insert(address);
}

bool IEMailAddressManager::HasNamesake(const std::string& name,
                                       const std::function<bool(CEMailAddress&)>& test) const {
    const std::string wanted = LookOfName(name);
    const auto found = m_byName.find(wanted);
    return found != m_byName.end() && std::ranges::any_of(found->second, [&](const address_t& address) {
               return LookOfName(address->GetDisplayName()) == wanted && IsExists(address->GetEMail()) &&
                      test(*address);
           });
}

const std::unordered_map<int, EMailNS::writing_t>& IEMailAddressManager::GetWritings() {
    constexpr int kMostMails = 2'000; // the person waits for the answer
    const auto database = CModelServices(*this).Database();
    if (const int newest = database->GetNewestMailId(); std::exchange(m_writtenAsOf, newest) != newest) {
        m_writings = database->GetWritings(kMostMails);
        m_friends.clear();
        m_firstNames.clear();
        for (const auto& [id, writing] : m_writings)
            if (const address_t known = GetEMailAddressById(id)) {
                const std::string look = LookOfName(known->GetDisplayName());
                m_friends.insert(look);
                if (const auto [first, isNew] = m_firstNames.emplace(FirstNameIn(look), id); !isNew)
                    first->second = 0;
            }
    }
    return m_writings;
}

// The next name in their order is the one that goes on with a blank, hyphen or full stop, if there is any.
bool IEMailAddressManager::IsBeginningOfFriend(const std::string& name) {
    GetWritings();
    const std::string look = LookOfName(name);
    const auto next = m_friends.upper_bound(look);
    return !look.empty() && next != m_friends.end() && next->starts_with(look) &&
           static_cast<unsigned char>((*next)[look.size()]) < '0';
}

bool IEMailAddressManager::HoldsFirstNameOfFriend(const std::string& name, const std::string& address) {
    GetWritings();
    const address_t known = GetEMailAddress(address);
    return std::ranges::any_of(WordsOf(LookOfName(name)), [&](const std::string& word) {
        const auto found = IsTelling(word) ? m_firstNames.find(word) : m_firstNames.end();
        return found != m_firstNames.end() && (!known || found->second != known->GetRecordId());
    });
}

EMailNS::writing_t IEMailAddressManager::GetWriting(const std::string& address) {
    const address_t known = GetEMailAddress(address);
    const auto& writings = GetWritings();
    const auto found = known ? writings.find(known->GetRecordId()) : writings.end();
    return found == writings.end() ? writing_t() : found->second;
}

unsigned int IEMailAddressManager::GetLastWrittenToAll(const std::vector<std::string>& addresses) {
    const auto& writings = GetWritings();
    id_set_t ids;
    for (const std::string& address : addresses) {
        const address_t known = GetEMailAddress(address);
        if (!known || !writings.contains(known->GetRecordId()))
            return 0;
        ids.insert(known->GetRecordId());
    }
    return ids.empty() ? 0 : CModelServices(*this).Database()->GetLastWrittenToAll(ids);
}

address_t IEMailAddressManager::GetEMailAddress(const std::string& address) const {
    const auto found = m_byAddress.find(AsciiText::Lower(address));
    return found == m_byAddress.end() ? nullptr : found->second;
}

address_t IEMailAddressManager::GetEMailAddressById(int recordId) const {
    const auto found = m_byId.find(recordId);
    return found == m_byId.end() ? nullptr : found->second;
}

address_t IEMailAddressManager::GetOrInsert(const std::string& address) {
    if (const address_t known = GetEMailAddress(address))
        return known;
    const auto row = boost::make_shared<CEMailPureAddressBean>();
    row->SetContext(GetContext());
    row->m_address = row->m_nickname = AsciiText::Lower(address);
    CModelServices(*this).Writer()->ASyncEMailAddress(row->m_address);
    return m_byAddress[row->m_address] = CEMailAddress::CreateNew(row);
}

id_set_t IEMailAddressManager::GetEMailAddressIdListByName(const std::vector<std::string>& addresses) const {
    id_set_t ids;
    for (const std::string& address : addresses) {
        if (const auto found = m_byAddress.find(address); found != m_byAddress.end())
            ids.insert(found->second->GetRecordId());
    }
    return ids;
}

template <class Test>
email_address_list_t IEMailAddressManager::__Select(const Test& test, std::size_t limit) const {
    email_address_list_t selected;
    for (const auto& [text, address] : m_byAddress) {
        if (selected.size() >= limit)
            break;
        if (!text.empty() && test(*address))
            selected.push_back(address);
    }
    return selected;
}

email_address_list_t IEMailAddressManager::GetEMailList() const {
    return __Select([](auto& address) { return !address.IsHidden(); });
}

email_address_list_t IEMailAddressManager::GetFromEMailList() const {
    return __Select([](auto& address) { return !address.IsHidden() && address.GetLatestEMailId() > 0; });
}

email_address_list_t IEMailAddressManager::GetNoEmailAddrList() const {
    return __Select([](auto& address) { return !address.IsHidden() && address.GetLatestEMailTime() == 0; });
}

email_address_list_t IEMailAddressManager::GetFromEMailListByGtoupId(int groupId) const {
    return __Select([&](auto& address) { return !address.IsHidden() && address.GetGroupId() == groupId; });
}

email_address_list_t IEMailAddressManager::GetHiddenAddrList() const {
    return __Select([](auto& address) { return address.IsHidden(); });
}

email_address_list_t IEMailAddressManager::GetAddrListByPrefix(const std::string& key, int limit) const {
    return __Select([&](auto& address) { return !address.IsHidden() && address.IsContain(key); },
                    limit > 0 ? limit : -1);
}

email_address_list_t IEMailAddressManager::GetEMailListAfter(int createTime) {
    const auto database = CModelServices(*this).Database();
    email_address_list_t addresses;
    id_set_t missing;
    for (const int id : database->GetAddressIdListAfter(createTime)) {
        if (const address_t known = GetEMailAddressById(id))
            addresses.push_back(known);
        else
            missing.insert(id);
    }
    for (const auto& row : database->GetPureEMailAddressList(missing))
        addresses.push_back(__Adopt(row));
    return addresses;
}

email_address_list_t IEMailAddressManager::GetInteractedAddrList() {
    email_address_list_t addresses;
    for (const int id : CModelServices(*this).Database()->GetInteractedAddressId()) {
        if (const address_t known = GetEMailAddressById(id))
            addresses.push_back(known);
    }
    return addresses;
}

void IEMailAddressManager::FilterEmailName(const std::string& key, std::vector<CEMailSmartRenderInfo>& out,
                                           int limit) const {
    for (const address_t& address : GetAddrListByPrefix(key, limit == 0 ? 1 : limit)) {
        out.push_back({address->GetDisplayName(), address->GetEMail(), address->GetDisplayFullName(),
                       address->GetMemo(), address->GetName(), address->IsHidden()});
    }
    std::ranges::sort(out, {},
                      [](const CEMailSmartRenderInfo& row) { return AsciiText::Lower(row.displayName); });
}

bool IEMailAddressManager::UpdateIfExists(const id_set_t& recordIds) {
    for (const auto& row : CModelServices(*this).Database()->GetPureEMailAddressList(recordIds)) {
        const address_t address = GetEMailAddressById(row->addressid);
        if (!address)
            continue;
        // Where another row has the new text already, that one keeps it.
        if (row->m_address != address->GetEMail() && !m_byAddress.emplace(row->m_address, address).second)
            continue;
        if (row->m_address != address->GetEMail())
            m_byAddress.erase(address->GetEMail());
        address->Reload(row.GetBean());
        __IndexName(address);
    }
    return false;
}

bool IEMailAddressManager::RemoveCache(const id_set_t& recordIds) {
    for (const int id : recordIds) {
        if (const auto entry = m_byId.extract(id))
            m_byAddress.erase(entry.mapped()->GetEMail());
    }
    return false;
}

void IEMailAddressManager::Reload() {
    for (const auto& row : CModelServices(*this).Database()->QueryEmailAddressAll())
        __Adopt(row);
}

void IEMailAddressManager::LoadCreated(const id_set_t& recordIds) {
    for (const auto& row : CModelServices(*this).Database()->GetPureEMailAddressList(recordIds))
        __Adopt(row);
}

} // namespace Varnu::PluginNS
