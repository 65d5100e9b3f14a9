#pragma once

namespace Varnu::PluginNS {

// Before the program ends, when the windows have stored what is in them. False when some of it is in memory
// only and the person would rather stay. UI thread.
bool FinishSaving();

// Whether any account has a mail on its way that the person has just sent. UI thread.
bool IsSending();
// Before the program ends: gives such mails some seconds to leave. False when one takes longer and the person
// would rather wait for it. UI thread.
bool FinishSending();
// The same when nobody can be asked.
void FinishSendingUnasked();

} // namespace Varnu::PluginNS
