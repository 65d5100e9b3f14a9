#include "Postwerk/addrbook/model/ContactName.h"

#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"

namespace Varnu::PluginNS {

bool IsNameOfContact(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                     const std::string& address) {
    const auto services = context ? context->AppRes() : nullptr;
    const auto book = services ? CAddrBookContext::Of(context) : nullptr;
    const auto persons = book ? book->ABAppRes()->ContactPersonManager() : nullptr;
    const auto owner = persons ? persons->GetContactPersonByAddr(address) : nullptr;
    const std::string look = LookOfName(name);
    return owner && LookOfName(owner->GetName()) == look &&
           services->EMailAddressManager()->IsWrittenTo(address) &&
           persons->GetNamesakes(name, owner).empty() &&
           !book->ABAppRes()->ContactLabelManager()->IsTitle(name);
}

bool MayMeanAnother(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                    const std::string& address) {
    const auto services = context ? context->AppRes() : nullptr;
    const auto book = services ? CAddrBookContext::Of(context) : nullptr;
    if (book && book->ABAppRes()->ContactLabelManager()->IsTitle(name))
        return true;
    const auto index = services ? services->EMailAddressManager() : nullptr;
    return index && index->IsBeginningOfFriend(name) && !index->GetWriting(address).isBegun &&
           !(book && book->ABAppRes()->ContactPersonManager()->GetContactPersonByAddr(address));
}

} // namespace Varnu::PluginNS
