/*
 * Wraps one address row held by shared pointer: the getters read from it and the setters write
 * into it directly. ChangeAddressType and SetHidden hand the row to the account's writer at once,
 * while a new name, memo, tick or user id stays in memory until Update sends the whole row. Reload
 * replaces the row with the one in the database, so changes not sent by then are gone from this
 * object.
 */
#include "Postwerk/email/model/address/EMailAddress.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"

#include <boost/algorithm/string/classification.hpp>
#include <boost/algorithm/string/trim.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

namespace {
constexpr char kTrimSpaceChar[] = "'\" \n\r";
}

boost::shared_ptr<CEMailAddress> CEMailAddress::CreateNew(const row_t& row) {
    return boost::make_shared<CEMailAddress>(row);
}

CEMailAddress::CEMailAddress(const row_t& row) : CBaseContextObject(row->GetContext()), m_row(row) {}

int CEMailAddress::GetRecordId() const {
    return m_row->addressid;
}

const std::string& CEMailAddress::GetEMail() const {
    return m_row->m_address;
}

std::string CEMailAddress::GetName() const {
    return WithoutMember(m_row->m_name);
}

std::string CEMailAddress::GetMemo() const {
    return m_row->m_nickname;
}

std::string CEMailAddress::GetDisplayName() const {
    // Without an at sign, rfind gives npos and substr then keeps the whole address.
    const std::string name = GetName();
    return name.empty() ? GetEMail().substr(0, GetEMail().rfind('@')) : name;
}

std::string CEMailAddress::GetDisplayFullName() const {
    // The memo goes before the name. GetOrInsert puts the address itself there, so a new address
    // reads as itself twice, the second time in brackets.
    const std::string name = m_row->m_nickname.empty() ? GetName() : m_row->m_nickname;
    return name.empty() ? GetEMail() : name + " <" + GetEMail() + ">";
}

int CEMailAddress::GetUnreadCount() const {
    return m_row->m_unseencount;
}

int CEMailAddress::GetGroupId() const {
    return m_row->m_type;
}

bool CEMailAddress::IsHidden() const {
    return m_row->hidden != 0;
}

unsigned int CEMailAddress::GetLatestEMailTime() const {
    return m_row->m_latestemail;
}

int CEMailAddress::GetLatestEMailId() const {
    return m_row->m_latestemailId;
}

int CEMailAddress::GetLatestTick() const {
    return m_row->m_latesttick;
}

int CEMailAddress::GetUserId() const {
    return m_row->m_userid;
}

int CEMailAddress::GetDp() const {
    return m_row->GetDp();
}

bool CEMailAddress::IsContain(const std::string& text) const {
    // A match in the part that WithoutMember cuts from the name doesn't count, so the stored name
    // can only rule a text out.
    return AsciiText::ContainsNoCase(GetEMail(), text) ||
           (IsInName(m_row->m_name, text) && IsInName(GetName(), text)); // few get as far as the latter
}

void CEMailAddress::ChangeAddressType(int groupId) {
    if (groupId == GetGroupId())
        return;
    m_row->m_type = groupId;
    Update();
}

void CEMailAddress::SetHidden(bool hidden) {
    if (hidden == IsHidden())
        return;
    m_row->hidden = hidden;
    Update();
}

void CEMailAddress::Update() {
    // Names or memos set earlier go along, even when it was SetHidden that led here.
    CModelServices(*this).Writer()->AsyncUpdateAddress(*m_row);
}

void CEMailAddress::SetName(const std::string& name) {
    // Only the ends are trimmed, so "'Ann O'Neil'" keeps its inner apostrophe.
    m_row->m_name = boost::trim_copy_if(name, boost::is_any_of(kTrimSpaceChar));
}

void CEMailAddress::SetMemo(const std::string& memo) {
    m_row->m_nickname = memo;
}

void CEMailAddress::SetLatestTick(int tick) {
    m_row->m_latesttick = tick;
}

void CEMailAddress::SetUserId(int userId) {
    m_row->m_userid = userId;
}

void CEMailAddress::Reload() {
    if (const auto row = CModelServices(*this).Database()->GetPureEMailAddress(GetRecordId()); row.IsValid())
        Reload(row.GetBean());
}

} // namespace Varnu::PluginNS
