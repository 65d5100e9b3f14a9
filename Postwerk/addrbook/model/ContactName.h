#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

// Whom the name means by which an address is shown.
enum class bearer_t {
    Owner,   // of the address, whoever else writes mail in the name, as trackers and strangers do
    Unclear, // whoever else is called so
    Another, // perhaps: a group, in short a friend, or the person
};

// The owner is a contact to whom the person writes, while no other contact and no group is called so. A name
// that only the contact's card gives to the address may be a stranger's idea. UI thread.
bearer_t WhoIsCalled(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                     const std::string& address);

} // namespace Varnu::PluginNS
