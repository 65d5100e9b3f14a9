/*
 * Tells whose an address is and which addresses are VIPs, by putting the address book and the mail
 * store together. Nothing is kept between calls, so each answer shows the state at that moment.
 */
#include "Postwerk/email/ui/correspondent/KnownPeople.h"

#include "Postwerk/addrbook/ui/ABModuleMain.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"

namespace Varnu::PluginNS::KnownPeople {
namespace {

boost::shared_ptr<IABModuleDataProvider> Book() {
    return IABModuleMain::GetOrCreateABModule()->GetABModuleDataPart();
}

} // namespace

// An address without an entry gives an empty name and no VIP mark, without asking the book about
// VIPs.
person_t Find(const boost::shared_ptr<CEMailContext>& context, const std::string& address) {
    const auto entry = Book()->GetAddressExtInfo(context, address);
    return entry ? person_t{entry->name, Book()->IsVip(context, address)} : person_t();
}

address_set_t GetVips(const boost::shared_ptr<CEMailContext>& context) {
    const auto services = context->AppRes();
    address_set_t vips;
    if (const auto category = services->EmailContactGroupManager()->GetVip())
        for (const auto& address : category->GetAddressList())
            vips.insert(address);
    // Contacts are matched by address, and one that the mail store doesn't know is left out. The
    // set compares pointers, so an address object that the category has already given is held
    // once.
    if (const auto group = Book()->GetVipGroupExtInfo(context))
        for (const auto& member : group->items)
            if (const auto address =
                    services->EMailAddressManager()->GetEMailAddress(member->addressInfo->address))
                vips.insert(address);
    return vips;
}

} // namespace Varnu::PluginNS::KnownPeople
