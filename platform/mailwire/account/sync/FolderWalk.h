#pragma once

#include "platform/mailwire/imap/UidSet.h"

namespace Mailwire {

// The way through a folder's mails, from the newest down in batches without gaps. The program deletes each
// local mail between two batches that the server's list lacks, so a batch must never leave one out.
class FolderWalk {
public:
    struct Batch {
        Uids uids;            // ascending
        int from = 0, to = 0; // positions, the newest mail being 1
    };

    // The list may be read anew at any time; the walk goes on below the last batch.
    void SetList(Uids uids) { m_uids = std::move(uids); }
    void Restart() { m_lowest = 0; }

    bool HasBegun() const { return m_lowest != 0; }
    bool IsAtBottom() const { return End() == m_uids.begin(); }
    int GetCovered() const { return static_cast<int>(m_uids.end() - End()); }
    int GetCount() const { return static_cast<int>(m_uids.size()); }
    long CountFrom(uint32_t uid) const; // up from this one, of those that were not offered yet
    bool Lists(uint32_t uid) const;
    bool CoversAllAbove(uint32_t uid) const;

    Batch Next(long count);
    Uids Peek(long count) const; // what Next would offer
    // The newest mails only: at least `count` and all above `highestKnown`.
    Batch Newest(int count, uint32_t highestKnown);

private:
    Uids::const_iterator End() const; // of what was not offered yet
    Batch Take(Uids::const_iterator begin);

    Uids m_uids;           // ascending
    uint32_t m_lowest = 0; // that was offered, 0 before the first batch
};

} // namespace Mailwire
