#pragma once

#include "platform/mailwire/imap/Session.h"
#include "platform/mailwire/imap/UidSet.h"

#include <map>

namespace Mailwire {

// All mails of a folder and their flags, as the server listed them at one moment. The UIDs ascend.
struct FolderList {
    FolderState state;
    Uids uids;    // but for those that another program has marked as deleted, which may take that back
    Uids deleted; // these
    Uids seen, answered, flagged;

    int GetFlags(uint32_t uid) const; // as in a mail record
    std::map<uint32_t, int> GetDeletedFlags() const;
    void PutFlags(const std::map<uint32_t, int>& flags);
};

// Opens the folder anew; in one exchange where the server takes extended searches.
FolderList ReadFolderList(Session& session, const std::string& rawFolder);

// The same for known mails, of which none has gone: of those that are read and those that aren't, the server
// only tells the fewer.
FolderList ReadMarks(Session& session, const std::string& rawFolder, Uids known, bool areMostRead);

// What the server tells of a folder without opening it.
struct FolderStatus {
    FolderState state;
    std::optional<uint32_t> unseen;
};
FolderStatus ReadStatus(Session& session, const std::string& rawFolder);
// Of all these folders at once, by name. Those that the server refuses to tell of are left out.
std::map<std::string, FolderStatus> ReadStatuses(Session& session,
                                                 const std::vector<std::string>& rawFolders);

} // namespace Mailwire
