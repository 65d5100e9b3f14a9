#pragma once

#include "platform/json11/Json.h"
#include "platform/mailwire/imap/Response.h"
#include "platform/mailwire/imap/UidSet.h"
#include "platform/mailwire/record/Result.h"

#include <map>

// Reads mails, without marking anything as seen.
namespace Mailwire {

class Session;

// What a server has told of a mail, in one reply or in several. Far smaller than the record made of it.
struct FetchedMail {
    // The mail record of a header and a structure; null when one is missing or unreadable.
    json11::Json ToRecord() const;
    // The same of a whole mail.
    json11::Json WholeToRecord() const;

    uint32_t uid = 0;
    std::optional<int> flags;
    bool isDeleted = false; // by a mark, which another program has set
    int date = 0;
    uint32_t size = 0;
    std::string structure; // as it was written
    std::optional<std::string> section;
    std::string gmailMessage, gmailThread;
};

// A server that refuses a command for some mails may have sent the others.
struct Fetched {
    std::map<uint32_t, FetchedMail> mails; // by UID; only those that were asked for
    std::optional<Result> refusal;
};

// All of these open the folder on the way, as Session::Read does, and throw when that is refused.
Fetched FetchHeaders(Session& session, const std::string& rawFolder, const Uids& uids,
                     bool withSizes = false);
// What a copy has in common with its original, and no other mail: date, size, and some lines of its header.
Fetched FetchIdentities(Session& session, const std::string& rawFolder, const Uids& uids);
// The flags of all mails that have changed or come in since, and of these others.
Fetched FetchChanges(Session& session, const std::string& rawFolder, uint64_t modSeq, const Uids& others);
Fetched FetchWhole(Session& session, const std::string& rawFolder, const Uids& uids);
// One part of each mail, as its section, with the mail's structure unless that is known.
Fetched FetchParts(Session& session, const std::string& rawFolder,
                   const std::map<uint32_t, std::string>& partIds,
                   const ResponseReader::Progress& progress = nullptr, bool withStructures = true);

// A mail's date as servers write it: "26-Dec-2026 10:00:00 +0000".
std::string WriteDate(int seconds);

} // namespace Mailwire
