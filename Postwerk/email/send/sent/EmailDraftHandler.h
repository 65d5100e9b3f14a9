#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

namespace Varnu::PluginNS {

// Shows a mail in the Sent folder as soon as it has gone out, before the server's copy is known.
class CEmailDraftHandler {
public:
    // Returns at once, always with true. An account without a Sent folder gets no copy.
    static bool CreateByDraftInfo(const boost::shared_ptr<CEMailContext>& context, const draft_ptr& draft);
};

} // namespace Varnu::PluginNS
