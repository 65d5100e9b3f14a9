#pragma once

#include "Postwerk/email/model/Forward.h"

#include <string>

namespace Varnu {
class CEMailContext;
}

// What the mail lists take from the account's address book. UI thread.
namespace Varnu::PluginNS::KnownPeople {

struct person_t {
    int id = 0; // 0: the address is no contact's
    std::string name;
    bool vip = false;
};

person_t Find(const boost::shared_ptr<CEMailContext>& context, const std::string& address);
// The contacts of the VIP group whose addresses the mail store knows, and the senders of its VIP category.
email_address_list_t GetVips(const boost::shared_ptr<CEMailContext>& context);

} // namespace Varnu::PluginNS::KnownPeople
