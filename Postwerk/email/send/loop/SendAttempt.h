#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"
#include "Postwerk/email/sync/connection/ResultCallback.h"

namespace Varnu::PluginNS {

// Takes one message to the server: assembles it away from the UI thread, waits for forwarded files that are
// still being downloaded, sends it and shows the progress. The draft is one from CopyForSending, and holds
// the assembled message afterwards. The send journal knows of each step, for an individual copy under its
// recipient. Called on the UI thread, where `done` follows exactly once; without a result when the person has
// deleted the mail from the outbox before it could leave.
void AttemptToSend(const draft_ptr& draft, const std::string& recipient, const result_callback_t& done);

} // namespace Varnu::PluginNS
