#pragma once

namespace Varnu::PluginNS {

// Before the program ends, when the windows have stored what is in them. False when some of it is in memory
// only and the person would rather stay. UI thread.
bool FinishSaving();

// Before the program ends: gives what is being sent, by any account, some seconds to leave. False when the
// person would rather wait for a mail that takes longer, or keeps a window open that was used meanwhile. UI
// thread.
bool FinishSending();
// The same when nobody can be asked.
void FinishSendingUnasked();

} // namespace Varnu::PluginNS
