#pragma once

#include "Postwerk/addrbook/model/AddrBookContext.h"
#include "Postwerk/addrbook/store/ContactBeans.h"

#include <unordered_set>
#include <vector>

namespace Varnu::PluginNS {

// A named list of addresses, which a person knows as a contact group; they need not be those of contacts, and
// are compared byte for byte. Change it through the label manager, for the setters here reach the memory
// only. UI thread.
class CContactLabel : public CAddrBookContextObject {
public:
    using row_t = boost::shared_ptr<EMailNS::CContactLabelBean>;

    // Reads the addresses from the file.
    static boost::shared_ptr<CContactLabel> CreateNew(const ab_context_ptr& context, const row_t& row);
    CContactLabel(const ab_context_ptr& context, const row_t& row)
        : CAddrBookContextObject(context)
        , m_row(row) {}

    int GetLabelId() const { return m_row->m_labelId; }
    const std::string& GetTitle() const { return m_row->m_title; }
    std::wstring GetWTitle() const;
    void SetTitle(const std::string& title) { m_row->m_title = title; }
    bool Filter(const std::string& text) const; // whether the title holds it

    const std::vector<std::string>& GetAddressList() const { return m_addresses; }
    bool IsEmpty() const { return m_addresses.empty(); }
    bool IsContains(const std::string& address) const { return m_members.contains(address); }
    void AddAddress(const std::string& address);
    void RemoveAddress(const std::string& address);

    void Reload();                                   // a label whose row is gone stays as it is
    void ResetAddressList() { m_addresses.clear(); } // IsContains still knows them

private:
    void __LoadAddresses();

    row_t m_row;
    std::vector<std::string> m_addresses;
    std::unordered_set<std::string> m_members;
};

using label_ptr = boost::shared_ptr<CContactLabel>;

} // namespace Varnu::PluginNS
