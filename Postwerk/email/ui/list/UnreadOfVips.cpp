/*
 * Collects the places of conversations with unread mail from VIPs in portions of about 15 ms, so
 * that a long read doesn't block the thread. Read starts a round, and m_next carries it on and
 * also times the pause after it. Until a round is complete, GetPlaces and Contains answer from the
 * former one.
 */
#include "Postwerk/email/ui/list/UnreadOfVips.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/ui/correspondent/KnownPeople.h"

#include <algorithm>
#include <iterator>

namespace Varnu::PluginNS {
namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds kPortion(15);
// After 40 ms of work come 160 ms of pause, so reading takes about a fifth of the time.
constexpr int kPausePerWork = 4;

} // namespace

CUnreadOfVips::CUnreadOfVips(std::function<void()> onChange) : m_onChange(std::move(onChange)) {
    m_next.SetCallback([this] { __GoOn(); });
}

void CUnreadOfVips::Clear() {
    m_next.StopDelayPost();
    m_places.clear();
    m_isBusy = m_isOutdated = false;
}

void CUnreadOfVips::Read(int folderId) {
    if (std::exchange(m_folderId, folderId) != folderId)
        Clear();
    // A request during a round or its pause is only noted. However many come, one new round
    // follows.
    if (m_isBusy) {
        m_isOutdated = true;
        return;
    }
    __Begin();
    __ReadPortion(false);
}

bool CUnreadOfVips::Contains(std::uint64_t priority) const {
    // Needs m_places in falling order of priority, as the sort in __ReadPortion leaves it.
    return std::ranges::binary_search(m_places, priority, std::greater(), &conversation_place_t::priority);
}

void CUnreadOfVips::__Begin() {
    m_isBusy = true;
    m_isOutdated = false;
    m_waiting.clear();
    for (const auto& vip : KnownPeople::GetVips(GetContext()))
        m_waiting.push_back(vip->GetRecordId());
    m_read.clear();
    m_work = {};
}

void CUnreadOfVips::__ReadPortion(bool isLater) {
    const auto store = GetContext()->AppRes()->EMailDatabaseManager();
    const auto start = Clock::now();
    // The clock is checked between VIPs, so a single one can take longer than the portion.
    while (!m_waiting.empty() && Clock::now() - start < kPortion) {
        std::ranges::copy(store->GetPlaces(store->GetUnreadGroupsFrom({m_waiting.back()}, m_folderId)),
                          std::back_inserter(m_read));
        m_waiting.pop_back();
    }
    m_work += Clock::now() - start;
    if (!m_waiting.empty())
        return m_next.StartDelayPost(0);

    std::ranges::sort(m_read, [](const auto& a, const auto& b) { return a.IsAbove(b); });
    m_read.erase(std::unique(m_read.begin(), m_read.end()), m_read.end()); // two VIPs may write in one
    const bool hasChanged = m_read != m_places;
    m_places = std::exchange(m_read, {});
    // A round that took no longer than one portion needs no pause, and the next Read starts at
    // once.
    m_isBusy = m_work > kPortion;
    if (m_isBusy)
        m_next.StartDelayPost(
            int(kPausePerWork * std::chrono::duration_cast<std::chrono::milliseconds>(m_work).count()));
    // Not called from within Read, whose caller can look at the places when it returns.
    if (isLater && hasChanged)
        m_onChange();
}

void CUnreadOfVips::__GoOn() {
    if (m_waiting.empty()) { // the pause is over
        m_isBusy = false;
        if (!m_isOutdated)
            return;
        __Begin();
    }
    __ReadPortion(true);
}

} // namespace Varnu::PluginNS
