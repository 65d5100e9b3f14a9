#pragma once

#include "Postwerk/email/model/Forward.h"

// Which mail of a conversation "Reply" and "Forward" are about. UI thread.
namespace Varnu::PluginNS::AnsweredMail {

// Whether the account has passed the conversation on with it, to somebody whom an answer doesn't concern.
bool IsPassedOn(CEMailInfo& mail);

// The newest that was not passed on; null when there is none.
boost::shared_ptr<CEMailInfo> Of(CEMailGroup& conversation);

} // namespace Varnu::PluginNS::AnsweredMail
