#pragma once

#include <boost/shared_ptr.hpp>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

// Opens a new window with the message as the server holds it. UI thread.
void RequestAndDisplayEMailSource(const boost::shared_ptr<CEMailContext>& context, int folderId,
                                  unsigned int uid);

} // namespace Varnu::PluginNS
