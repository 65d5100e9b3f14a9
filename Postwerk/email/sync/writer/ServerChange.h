#pragma once

#include "Postwerk/context/ApplicationResource.h"

namespace Varnu::PluginNS {

// When the person has named another mail server since the last start, nothing that is stored may be taken for
// what lies there: many servers number their folders alike. Before the write loop knows the account's store.
void FollowChangeOfServer(const boost::shared_ptr<CApplicationResource>& services);

} // namespace Varnu::PluginNS
