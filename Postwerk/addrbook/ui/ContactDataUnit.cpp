/*
 * Builds the entries that the address book offers for choosing, as copies of a contact's address
 * or of a label, and turns a chosen entry into a recipient. An item made here holds either
 * addressInfo or labelInfo, and the methods branch on which of the two is set.
 */
#include "Postwerk/addrbook/ui/ContactDataUnit.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/addrbook/model/ContactLabel.h"
#include "Postwerk/addrbook/model/ContactPerson.h"
#include "Postwerk/email/send/draft/DraftAddressList.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

CContactsItem::ptr CContactsItem::CreateNew(CAddressExtInfo info) {
    return boost::make_shared<CContactsItem>(boost::make_shared<CAddressExtInfo>(std::move(info)));
}

CContactsItem::ptr CContactsItem::CreateNew(const std::string& address, const CContactPerson& owner) {
    return CreateNew(
        {address, owner.GetName(), owner.GetNickName(), owner.GetPersonId(), owner.GetGroupId()});
}

CContactsItem::ptr CContactsItem::CreateNew(const CContactLabel& label) {
    return boost::make_shared<CContactsItem>(boost::make_shared<CLabelExtInfo>(
        CLabelExtInfo{label.GetTitle(), label.GetLabelId(), label.GetAddressList()}));
}

boost::shared_ptr<CDraftAddressMetaInfo> CContactsItem::GetMetaInfo() const {
    const auto recipient = boost::make_shared<CDraftAddressMetaInfo>();
    // A label takes its addresses along as they were when the item was made; later changes to the
    // label don't reach it.
    if (addressInfo)
        recipient->SetAddrInfo(addressInfo->address, addressInfo->name);
    else if (labelInfo)
        recipient->SetLabelInfo(labelInfo->labelId, labelInfo->title, labelInfo->addresses);
    return recipient;
}

bool CContactsItem::IsEquals(const ptr& other) const {
    if (other && addressInfo && other->addressInfo)
        return addressInfo->address.size() == other->addressInfo->address.size() &&
               AsciiText::ContainsNoCase(addressInfo->address, other->addressInfo->address);
    return other && labelInfo && other->labelInfo && labelInfo->labelId == other->labelInfo->labelId;
}

bool CContactsItem::IsContain(const std::string& text) const {
    const auto holds = [&](const std::string& field) { return IsInName(field, text); };
    if (addressInfo)
        return holds(addressInfo->address) || holds(addressInfo->name) || holds(addressInfo->nickName);
    // Only the title of a label is searched, not the addresses in it.
    return labelInfo && holds(labelInfo->title);
}

} // namespace Varnu::PluginNS
