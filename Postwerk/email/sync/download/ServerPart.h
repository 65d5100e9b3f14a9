#pragma once

#include "Postwerk/email/sync/connection/EMailOneSolution.h"

#include <optional>

namespace Varnu::PluginNS {

namespace EMailNS {
class CEMailContentPartBean;
}

// Where the part lies on the server now: in the wanted folder, or else in any that holds its mail. A request
// may wait long, and the UID that its mail had at first may be another mail's by then. Nothing when the
// server has no copy that is known here. UI thread.
std::optional<downloadPartInfo_t>
FindOnServer(CEMailContext& context, const EMailNS::CEMailContentPartBean& part, int wantedFolderId);

} // namespace Varnu::PluginNS
