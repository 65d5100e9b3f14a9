/*
 * Keeps one person's row and addresses in memory and moves them between there and the contact
 * file. Reading goes straight to the database manager, while Update hands a copy of the row to
 * Write. The vCard is fetched late, and m_hasExtInfo joins both sides: while it is false, an empty
 * vCard in the row means that it was not read, so GetExtInfo still has to ask for it and Update
 * must not write it.
 */
#include "Postwerk/addrbook/model/ContactPerson.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/store/ContactDBManager.h"

#include <algorithm>

namespace Varnu::PluginNS {

person_ptr CContactPerson::CreateNew(const ab_context_ptr& context, const row_t& row) {
    const auto person = boost::make_shared<CContactPerson>(context, row, std::vector<std::string>());
    person->__LoadAddresses();
    return person;
}

// The flag is read through m_row, as the parameter has been moved from by then; this needs m_row
// to be declared first in the class.
CContactPerson::CContactPerson(const ab_context_ptr& context, row_t row, std::vector<std::string> addresses)
    : CAddrBookContextObject(context)
    , m_row(std::move(row))
    , m_hasExtInfo(!m_row->m_extInfo.empty())
    , m_addresses(std::move(addresses)) {}

void CContactPerson::__LoadAddresses() {
    m_addresses.clear();
    const auto database = GetABContext()->ABAppRes()->ContactDatabaseManager();
    for (const auto& link : database->GetContactPersonLinkList(GetPersonId()))
        m_addresses.push_back(link->m_address);
}

const std::string& CContactPerson::GetExtInfo() const {
    // The flag goes up before the query, so the file is asked once at most, even if the row is
    // gone.
    if (!std::exchange(m_hasExtInfo, true))
        if (const auto row =
                GetABContext()->ABAppRes()->ContactDatabaseManager()->GetContactPersonById(GetPersonId());
            row.IsValid())
            m_row->m_extInfo = row->m_extInfo;
    return m_row->m_extInfo;
}

void CContactPerson::SetExtInfo(const std::string& extInfo) {
    m_row->m_extInfo = extInfo;
    m_hasExtInfo = true;
}

std::wstring CContactPerson::GetWName() const {
    return CCodecConvertHelper::Utf8ToUnicode(GetName());
}

bool CContactPerson::IsContains(const std::string& key) const {
    return std::ranges::any_of(m_addresses, [&](const auto& own) { return AsciiText::Lower(own) == key; });
}

void CContactPerson::AddAddress(const std::string& address) {
    if (!IsContains(AsciiText::Lower(address)))
        m_addresses.push_back(address);
}

void CContactPerson::AddAddressList(const std::vector<std::string>& addresses) {
    for (const std::string& address : addresses)
        AddAddress(address);
}

void CContactPerson::RemoveAddress(const std::string& address) {
    if (const auto found = std::ranges::find(m_addresses, address); found != m_addresses.end())
        m_addresses.erase(found);
}

void CContactPerson::Reload() {
    const auto row =
        GetABContext()->ABAppRes()->ContactDatabaseManager()->GetContactPersonById(GetPersonId());
    if (!row.IsValid())
        return;
    // A row read by its id brings the vCard along, as GetExtInfo relies on too, so nothing is left
    // to fetch.
    m_row = row.GetBean();
    m_hasExtInfo = true;
    __LoadAddresses();
}

void CContactPerson::Update() {
    // The copy keeps later setters from changing what is being written.
    GetABContext()->ABAppRes()->Write([copy = *m_row, isWhole = m_hasExtInfo](ContactDBManager& database) {
        if (auto row = database.GetContactPersonById(copy.m_personId); row.IsValid()) {
            // Without a fetched vCard the copy's is empty and would wipe the one in the file. The
            // file's is set aside first, because the next assignment overwrites the whole bean.
            const std::string extInfo = isWhole ? copy.m_extInfo : row->m_extInfo;
            *row.GetBean() = copy;
            row->m_extInfo = extInfo;
            row.Update();
        }
    });
}

bool CContactPerson::FilterPersonName(const std::string& text) const {
    return GetName().find(text) != std::string::npos;
}

std::vector<std::string> CContactPerson::FilterPersonAddress(const std::string& text) const {
    if (IsInName(GetName(), text) || IsInName(GetNickName(), text))
        return m_addresses;
    std::vector<std::string> found;
    for (const std::string& address : m_addresses)
        if (AsciiText::ContainsNoCase(address, text))
            found.push_back(address);
    return found;
}

} // namespace Varnu::PluginNS
