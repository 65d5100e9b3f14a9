/*
 * Walks an ascending list of UIDs from its end, the newest, down to its start. Take moves m_lowest
 * to the lowest UID handed out, and End finds the border to the rest from it; Peek leaves it
 * alone.
 */
#include "platform/mailwire/account/sync/FolderWalk.h"

#include <algorithm>

namespace Mailwire {

Uids::const_iterator FolderWalk::End() const {
    return m_lowest == 0 ? m_uids.end() : std::lower_bound(m_uids.begin(), m_uids.end(), m_lowest);
}

bool FolderWalk::Lists(uint32_t uid) const {
    return std::binary_search(m_uids.begin(), m_uids.end(), uid);
}

bool FolderWalk::CoversAllAbove(uint32_t uid) const {
    return IsAtBottom() || *(End() - 1) <= uid;
}

long FolderWalk::CountFrom(uint32_t uid) const {
    return std::max<long>(0, End() - std::lower_bound(m_uids.begin(), m_uids.end(), uid));
}

FolderWalk::Batch FolderWalk::Next(long count) {
    const auto end = End();
    return Take(end - std::min(count, end - m_uids.begin()));
}

Uids FolderWalk::Peek(long count) const {
    const auto end = End();
    return Uids(end - std::min(count, end - m_uids.begin()), end);
}

FolderWalk::Batch FolderWalk::Newest(int count, uint32_t highestKnown) {
    const auto firstNew = std::upper_bound(m_uids.cbegin(), m_uids.cend(), highestKnown);
    // Begins at whichever lies lower, so the batch has all new mails and at least `count`. For 3,
    // 5, 8, 9 with highestKnown 5 and count 1 it begins at 8.
    return Take(std::min(firstNew, m_uids.cend() - std::min<long>(count, GetCount())));
}

FolderWalk::Batch FolderWalk::Take(Uids::const_iterator begin) {
    const auto end = End();
    // Positions count from the newest, which is 1. If 8 and 9 of 3, 5, 8, 9 are taken, the rest is
    // 3 to 4. The range must not be empty, as front() is read below.
    Batch batch{Uids(begin, end), static_cast<int>(m_uids.end() - end) + 1,
                static_cast<int>(m_uids.end() - begin)};
    m_lowest = batch.uids.front();
    return batch;
}

} // namespace Mailwire
