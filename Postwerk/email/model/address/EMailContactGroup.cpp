/*
 * Wraps the stored row of one sender category and answers questions about title, type, icons and
 * members from it. The row is there from construction, while the member list is fetched from the
 * address manager when first needed and then kept. The two are refreshed apart: Reload replaces
 * the row and leaves the members, ResetAddressList drops the members and leaves the row.
 */
#include "Postwerk/email/model/address/EMailContactGroup.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using EMailNS::contact_type_name;

namespace {

std::string IconName(const std::string& family, int type) {
    // Indexed by Type, so the order must follow the enum. Vip has no icon of its own here and
    // gives an empty name; type 2 with "email_menu_" gives "email_menu_social".
    static constexpr const char* kNames[] = {"label",  nullptr,  "social",    "finance",
                                             "travel", "notify", "promotions"};
    return type >= 0 && type < std::ssize(kNames) && kNames[type] ? family + kNames[type] : "";
}

} // namespace

boost::shared_ptr<CEMailContactGroup>
CEMailContactGroup::CreateNew(const boost::shared_ptr<CEMailContext>& context, const row_t& row) {
    return boost::make_shared<CEMailContactGroup>(context, row);
}

CEMailContactGroup::CEMailContactGroup(const boost::shared_ptr<CEMailContext>& context, const row_t& row)
    : CBaseContextObject(context)
    , m_row(row) {}

CEMailContactGroup::Type CEMailContactGroup::GetTypeByTextId(const std::string& textId) {
    // Starts at Vip, so Custom is the answer for no match and is not itself compared.
    for (int type = Vip; type <= Promotions; ++type) {
        if (textId == contact_type_name[type])
            return static_cast<Type>(type);
    }
    return Custom;
}

int CEMailContactGroup::GetRecordId() const {
    return m_row->recordid;
}

int CEMailContactGroup::GetGroupType() const {
    return m_row->groupType;
}

std::string CEMailContactGroup::GetGroupTitle() const {
    return m_row->title;
}

std::wstring CEMailContactGroup::GetWGroupTitle() const {
    // The program's own categories are stored without a title, so theirs comes from the language
    // texts by type.
    if (GetGroupType() >= Vip && GetGroupType() <= Promotions)
        return LangUtils::GetMText(contact_type_name[GetGroupType()]);
    return CCodecConvertHelper::Utf8ToUnicode(m_row->title);
}

std::string CEMailContactGroup::GetGroupIconName() const {
    return IconName("menubar_icon_", GetGroupType());
}

std::string CEMailContactGroup::GetGroupMenuIconName() const {
    return IconName("email_menu_", GetGroupType());
}

const email_address_list_t& CEMailContactGroup::__Members() {
    // An optional rather than a test for empty: a category without members counts as loaded and
    // isn't fetched again at each call.
    if (!m_members)
        m_members = CModelServices(*this).Addresses()->GetFromEMailListByGtoupId(GetRecordId());
    return *m_members;
}

email_address_list_t CEMailContactGroup::GetAddressList() {
    return __Members();
}

int CEMailContactGroup::GetUnreadCount() {
    int count = 0;
    // A negative count is taken as 0, so 3, -1 and 2 add up to 5.
    for (const auto& member : __Members())
        count += std::max(member->GetUnreadCount(), 0);
    return count;
}

void CEMailContactGroup::Reload() {
    // When the store no longer has the row, the old one stays, so m_row remains usable.
    if (const auto row = CModelServices(*this).Database()->GetContactGroupById(GetRecordId()); row.IsValid())
        m_row = row.GetBean();
}

} // namespace Varnu::PluginNS
