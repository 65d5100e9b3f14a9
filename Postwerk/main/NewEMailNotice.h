#pragma once

#include <boost/shared_ptr.hpp>

#include <vector>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

// Fetches the texts and attachments of mails that have just come into any account's inbox, and tells the
// person as the settings say. UI thread.
void NotifyNewEMailComing(const boost::shared_ptr<CEMailContext>& context, const std::vector<int>& mailIds);

} // namespace Varnu::PluginNS
