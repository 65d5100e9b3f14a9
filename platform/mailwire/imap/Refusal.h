#pragma once

#include "platform/mailwire/imap/Response.h"
#include "platform/mailwire/record/Result.h"

namespace Mailwire {

// What a server means by refusing something: its code tells, or else its words. But those may be names, which
// hold any words: `named` is the command and the folder that was open.

Result ReadRefusal(const Response& refusal, const std::string& named);
// Some servers forget a session behind an open connection, and then refuse all that is asked.
bool TellsOfLostSession(const Response& refusal, const std::string& named);

std::string ReadStatusText(const Response& response); // for people

} // namespace Mailwire
