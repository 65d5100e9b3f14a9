#pragma once

#include "Postwerk/email/ui/editor/EditorNeighbours.h"

namespace Varnu::PluginNS {

// The address book, in the terms of the compose window.
boost::shared_ptr<IRecipientBook> CreateRecipientBook();

} // namespace Varnu::PluginNS
