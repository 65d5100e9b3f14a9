/*
 * Offers the VIPs and the regular correspondents of an account's mail as plain address records.
 * Both lists go through Describe; without a context, its services or a VIP group the result is an
 * empty list.
 */
#include "Postwerk/addrbook/model/AddrMgrABDataProvider.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"

namespace Varnu::Data {
namespace {

using list_t = IAddrMgrABDataProvider::list_t;

list_t Describe(const PluginNS::email_address_list_t& addresses) {
    list_t list;
    for (const auto& address : addresses)
        list.push_back(boost::make_shared<abAddrInfo>(abAddrInfo{
            AsciiText::Lower(address->GetEMail()), address->GetDisplayName(), address->GetMemo()}));
    return list;
}

} // namespace

list_t IAddrMgrABDataProvider::GetVIPAddressList() const {
    const auto services = GetContext() ? GetContext()->AppRes() : nullptr;
    const auto vip = services ? services->EmailContactGroupManager()->GetVip() : nullptr;
    return vip ? Describe(vip->GetAddressList()) : list_t();
}

list_t IAddrMgrABDataProvider::GetMyBuddiesAddressList() const {
    const auto services = GetContext() ? GetContext()->AppRes() : nullptr;
    return services ? Describe(services->EMailAddressManager()->GetInteractedAddrList()) : list_t();
}

} // namespace Varnu::Data
