#pragma once

#include "Postwerk/addrbook/model/AddrBookContext.h"
#include "Postwerk/addrbook/store/ContactBeans.h"

#include <vector>

namespace Varnu::PluginNS {

// A person of the address book with their addresses. There is one object for each, which the person manager
// holds; change it through that, for the setters here reach the memory only. UI thread.
class CContactPerson : public CAddrBookContextObject {
public:
    using row_t = boost::shared_ptr<EMailNS::CContactPersonBean>;

    // Reads the addresses from the file.
    static boost::shared_ptr<CContactPerson> CreateNew(const ab_context_ptr& context, const row_t& row);
    CContactPerson(const ab_context_ptr& context, row_t row, std::vector<std::string> addresses);

    int GetPersonId() const { return m_row->m_personId; }
    int GetGroupId() const { return m_row->m_groupId; }
    const std::string& GetName() const { return m_row->m_name; }
    const std::string& GetDisplayName() const { return GetName(); }
    std::wstring GetWName() const;
    const std::string& GetNickName() const { return m_row->m_nickName; }
    // A vCard, or empty. It is read from the file when it is first asked for: it may hold a photo.
    const std::string& GetExtInfo() const;

    void SetGroupId(int groupId) { m_row->m_groupId = groupId; }
    void SetName(const std::string& name) { m_row->m_name = name; }
    void SetNickName(const std::string& nickName) { m_row->m_nickName = nickName; }
    void SetExtInfo(const std::string& extInfo);

    const std::vector<std::string>& GetAddressList() const { return m_addresses; }
    bool IsEmpty() const { return m_addresses.empty(); }
    bool IsContains(const std::string& key) const;  // an address in lower case
    void AddAddress(const std::string& address);    // unless it is there in whatever case
    void RemoveAddress(const std::string& address); // exactly as it is listed
    void ResetAddressList() { m_addresses.clear(); }

    void Reload(); // a person whose row is gone stays as they are
    void Update(); // writes the row

    // All addresses when name or nickname holds the text, else those that hold it.
    std::vector<std::string> FilterPersonAddress(const std::string& text) const;

    // The program doesn't call what follows.
    void AddAddressList(const std::vector<std::string>& addresses);
    bool FilterPersonName(const std::string& text) const;

private:
    void __LoadAddresses();

    row_t m_row;
    mutable bool m_hasExtInfo; // the row's vCard is that of the file
    std::vector<std::string> m_addresses;
};

using person_ptr = boost::shared_ptr<CContactPerson>;

// By name in falling byte order; null comes last.
struct ContactPersonPtrComparor {
    bool operator()(const person_ptr& a, const person_ptr& b) const {
        return a && b ? a->GetName() > b->GetName() : bool(a);
    }
};

} // namespace Varnu::PluginNS
