#pragma once

#include "Postwerk/email/store/EMailDatabaseManager.h"

namespace Varnu::PluginNS::EMailNS {

// The write instance of the object's account, for beans and listeners. Write loop; throws once the account
// has stopped.
boost::shared_ptr<CEMailDatabaseManager> WriteManagerOf(const CBaseContextObject& object);

} // namespace Varnu::PluginNS::EMailNS
