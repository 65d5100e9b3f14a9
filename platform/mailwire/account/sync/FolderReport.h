#pragma once

#include "platform/mailwire/account/Account.h"

namespace Mailwire {

// The account's folder records. From the second time on, and when a folder of the program's is gone, they
// also tell how the folders stand, as "uidvalidity" and, but for those of other users, "count": a renamed one
// is known by that, and each synchronisation is spared its own question. Throws a Failure when the list lacks
// a folder that is there: the program would remove its mails.
json11::Json::array ReportFolders(Account& account, Session& session);

} // namespace Mailwire
