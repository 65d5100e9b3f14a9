#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

// Whether the name means the owner of the address, whoever else writes mail in it, as trackers and strangers
// do: a contact to whom the person writes, while no other contact and no group is called so. UI thread.
bool IsNameOfContact(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                     const std::string& address);

// Whether the name is also that of a group, or a friend's in short: somebody to whom the person has at most
// given an answer can call himself so. UI thread.
bool MayMeanAnother(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                    const std::string& address);

} // namespace Varnu::PluginNS
