#include "Postwerk/email/ui/correspondent/KnownPeople.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"

namespace Varnu::PluginNS::KnownPeople {

person_t Find(const boost::shared_ptr<CEMailContext>&, const std::string&) {
    return {};
}

email_address_list_t GetVips(const boost::shared_ptr<CEMailContext>& context) {
    const auto category = context->AppRes()->EmailContactGroupManager()->GetVip();
    return category ? category->GetAddressList() : email_address_list_t();
}

} // namespace Varnu::PluginNS::KnownPeople
