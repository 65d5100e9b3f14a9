#pragma once

#include "Postwerk/email/store/bean/BeanFwd.h"

#include <limits>
#include <string>

namespace Varnu::PluginNS::EMailNS {

// What a person wants of one mail on the server, for as long as the server hasn't confirmed it. The stored
// mail shows it already.
class CPendingActionBean {
public:
    static constexpr int kNotSet = -1;  // of a mark
    static constexpr int kForGood = -1; // as a target: the mail is deleted
    // As the mail's folder: another program has moved the mail, and it is marked wherever it comes anew,
    // among the person's own folders or among those of others.
    static constexpr int kAnywhere = std::numeric_limits<int>::max();
    static constexpr int kAnywhereWithOthers = kAnywhere - 1;

    static const char* GetClassName() { return "pendingActionBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    // Where the person has put the mail.
    int GetDestination() const { return nextTargetId ? nextTargetId : targetId ? targetId : folderId; }
    bool IsLeaving() const { return targetId != 0; }
    bool HasWish() const { return IsLeaving() || read != kNotSet || starred != kNotSet; }
    // That the mail gets the label of the target beside its place. The note names that place by a negative
    // id, so that nobody takes it for a note of the mail there. It has no UID until the mail has arrived.
    bool IsLabel() const { return folderId < 0; }
    bool IsAnywhere() const { return folderId >= kAnywhereWithOthers; }
    void Stay() { targetId = nextTargetId = isMoving = 0; }

    int recordId = 0;
    int mailId = 0;       // may be gone
    std::string mailKey;  // its unique id or its looks, which it keeps from folder to folder
    int folderId = 0;     // where the server has it
    unsigned int uid = 0; // 0: it is on its way there, and no synchronisation has brought it yet
    int read = kNotSet;
    int starred = kNotSet;
    int targetId = 0;     // the folder that it has to go to; 0: it stays
    int isMoving = 0;     // the server may have moved it already, so that its UID finds nothing
    int nextTargetId = 0; // where it has to go from the target, when the person has moved it again meanwhile
    int since = 0;        // when it was set out on its way
    // When the server got it, by which it is told from others that look like it once the folder is numbered
    // anew. 0: unknown, as it may have another date after a move.
    unsigned int mailDate = 0;
};

} // namespace Varnu::PluginNS::EMailNS
