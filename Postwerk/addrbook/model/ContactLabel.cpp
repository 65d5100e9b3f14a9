/*
 * Pairs a label's row with its addresses, which are read from the link rows and held twice: in a
 * vector for their order and in a set that answers lookups and bars duplicates.
 */
#include "Postwerk/addrbook/model/ContactLabel.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/store/ContactDBManager.h"

namespace Varnu::PluginNS {

label_ptr CContactLabel::CreateNew(const ab_context_ptr& context, const row_t& row) {
    const auto label = boost::make_shared<CContactLabel>(context, row);
    label->__LoadAddresses();
    return label;
}

void CContactLabel::__LoadAddresses() {
    // Both are cleared together; with a stale set, AddAddress would take the addresses for known
    // and leave the vector empty.
    m_addresses.clear();
    m_members.clear();
    const auto database = GetABContext()->ABAppRes()->ContactDatabaseManager();
    for (const auto& link : database->QueryLinkForContactLabel(GetLabelId()))
        AddAddress(link->m_address);
}

std::wstring CContactLabel::GetWTitle() const {
    return CCodecConvertHelper::Utf8ToUnicode(GetTitle());
}

bool CContactLabel::Filter(const std::string& text) const {
    return IsInName(GetTitle(), text);
}

void CContactLabel::AddAddress(const std::string& address) {
    if (m_members.insert(address).second)
        m_addresses.push_back(address);
}

void CContactLabel::RemoveAddress(const std::string& address) {
    // The address is copied because it may refer to an element of m_addresses, which erasing moves
    // about while still comparing.
    if (m_members.erase(address))
        std::erase(m_addresses, std::string(address));
}

void CContactLabel::Reload() {
    const auto row = GetABContext()->ABAppRes()->ContactDatabaseManager()->GetContactLabelById(GetLabelId());
    if (!row.IsValid())
        return;
    m_row = row.GetBean();
    __LoadAddresses();
}

} // namespace Varnu::PluginNS
