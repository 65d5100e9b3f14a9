#pragma once

#include "Postwerk/email/model/Forward.h"

#include <set>
#include <string>

namespace Varnu {
class CEMailContext;
}

// What the mail lists take from the account's address book. UI thread.
namespace Varnu::PluginNS::KnownPeople {

using address_set_t = std::set<boost::shared_ptr<CEMailAddress>>;

struct person_t {
    std::string name; // empty for an address that is no contact's
    bool vip = false;
};

person_t Find(const boost::shared_ptr<CEMailContext>& context, const std::string& address);
// The contacts of the VIP group whose addresses the mail store knows, and the senders of its VIP category.
address_set_t GetVips(const boost::shared_ptr<CEMailContext>& context);

} // namespace Varnu::PluginNS::KnownPeople
