#pragma once

#include "platform/json11/Json.h"
#include "platform/mailwire/imap/UidSet.h"

#include <map>

// Reads from the open folder, without marking anything as seen.
namespace Mailwire {

class Session;

using MailRecords = std::map<uint32_t, json11::Json>; // by UID

// Adds the records of these mails, of which some may be gone, to `mails`. What was read before a failure
// stays there.
void FetchMails(Session& session, const Uids& uids, MailRecords& mails);
// The same for one mail whose structure the server reports in a way that can't be read.
void FetchMailWhole(Session& session, uint32_t uid, MailRecords& mails);

// Adds their flag records.
void FetchFlags(Session& session, const Uids& uids, json11::Json::array& flags);

// Told of the bytes that came in, of how many.
using FetchProgress = std::function<void(std::size_t received, std::size_t total)>;

// The whole mail as the server keeps it.
std::string FetchMessage(Session& session, uint32_t uid);

struct FetchedPart {
    std::string bytes; // as they were transferred
    std::string encoding;
    std::string type;
};
FetchedPart FetchPart(Session& session, uint32_t uid, const std::string& partId,
                      const FetchProgress& progress);

} // namespace Mailwire
