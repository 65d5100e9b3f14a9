#include "platform/mailwire/account/sync/OwedMails.h"

#include <algorithm>

namespace Mailwire {

namespace {

using namespace std::chrono_literals;

constexpr std::size_t kMostAtOnce = 200;
constexpr std::size_t kMostFailures = 20; // between two pauses

} // namespace

std::chrono::seconds PauseAfterRefusals(int count) {
    static constexpr std::chrono::seconds kPauses[] = {1s, 2s, 5s, 10s, 30s, 1min, 2min, 10min};
    return kPauses[std::min<std::size_t>(count, std::size(kPauses) - 1)];
}

void OwedMails::Add(const Uids& uids) {
    m_uids.insert(m_uids.begin(), uids.rbegin(), uids.rend());
    m_atOnce = std::min(uids.size(), kMostAtOnce);
    m_failures = 0;
    m_due = {};
}

void OwedMails::Keep(const std::function<bool(uint32_t)>& isListed) {
    std::erase_if(m_uids, [&](uint32_t uid) { return !isListed(uid); });
}

uint32_t OwedMails::GetLowest() const {
    return std::ranges::min(m_uids);
}

Uids OwedMails::Pick() {
    Uids picked(m_uids.begin(), m_uids.begin() + std::min(m_atOnce, m_uids.size()));
    m_uids.erase(m_uids.begin(), m_uids.begin() + picked.size());
    m_uids.insert(m_uids.end(), picked.begin(), picked.end());
    std::ranges::sort(picked);
    m_atOnce = 1;
    if (++m_failures > std::min(m_uids.size(), kMostFailures)) {
        m_failures = 0;
        m_due = Clock::now() + PauseAfterRefusals(m_pauses++);
    }
    return picked;
}

void OwedMails::PutBack(const Uids& picked) {
    Keep([&](uint32_t uid) { return !std::ranges::binary_search(picked, uid); });
    m_uids.insert(m_uids.begin(), picked.rbegin(), picked.rend());
}

void OwedMails::OnAnswer(const Uids& picked, const Uids& lacking) {
    if (lacking.size() == picked.size())
        return;
    Keep([&](uint32_t uid) {
        return !std::ranges::binary_search(picked, uid) || std::ranges::binary_search(lacking, uid);
    });
    m_atOnce = lacking.empty() ? std::min(2 * picked.size(), kMostAtOnce) : 1;
    m_failures = 0;
    m_pauses = 0;
    m_due = {};
}

} // namespace Mailwire
