/*
 * Tracks which message ids tie further mail to a conversation: those stored, and sets of ids that
 * stored mails name but that have not come. Add takes one mail in, settles the sets that waited
 * for it, and opens or narrows a set when it names no stored mail. Join unites two conversations'
 * ties.
 */
#include "Postwerk/email/sync/intake/ConversationTies.h"

#include <algorithm>
#include <iterator>
#include <ranges>

namespace Varnu::PluginNS {

// The pointer leads into `missing` and holds until that vector changes.
const CConversationTies::missing_t* CConversationTies::FindMissing(const std::string& id) const {
    const auto found =
        std::ranges::find_if(missing, [&](const auto& shared) { return shared.ids.contains(id); });
    return found == missing.end() ? nullptr : &*found;
}

// Whether a mail with this id and date came after one that names it, or no earlier than another of its id.
bool CConversationTies::IsLate(const std::string& id, unsigned date) const {
    // Answers dated 100 make a mail of 150 late, but not one of 100; against a stored copy, equal
    // dates suffice.
    if (const missing_t* const shared = FindMissing(id))
        return shared->date < date;
    const auto known = stored.find(id);
    return known != stored.end() && known->second.date <= date;
}

void CConversationTies::Add(const std::string& id, const std::vector<std::string>& references, mail_t mail,
                            const std::string& subject) {
    first = std::min(first, {mail.date, subject});
    // Must be asked before the loop below removes the sets that it reads.
    const bool isLate = mail.isAnswer && IsLate(id, mail.date);
    hasLate |= isLate;
    if (isLate ||
        std::ranges::all_of(references, [&](const auto& named) { return named.empty() || named == id; }))
        mail.isAnswer = false;
    std::set<std::string> namedBefore;
    // After Join several sets may hold the id, so each is looked up anew.
    while (const missing_t* const shared = FindMissing(id)) {
        namedBefore.insert(shared->ids.begin(), shared->ids.end());
        mail.date = std::min(mail.date, shared->date);
        missing.erase(missing.begin() + (shared - missing.data()));
    }
    const auto isStored = [&](const std::string& named) { return named != id && stored.contains(named); };
    const bool isTied = std::ranges::any_of(references | std::views::reverse, isStored);
    const auto [known, isNew] = stored.try_emplace(id, mail);
    if (mail.date < known->second.date)
        known->second = mail;
    if (isTied)
        return;
    std::set<std::string> named(references.begin(), references.end());
    named.erase("");
    named.erase(id);
    // A late mail may wait only for what its answers named too.
    if (isLate)
        std::erase_if(named, [&](const auto& reference) { return !namedBefore.contains(reference); });
    bool isShared = named.empty();
    for (auto& shared : missing) {
        std::set<std::string> both;
        std::ranges::set_intersection(shared.ids, named, std::inserter(both, both.end()));
        if (both.empty())
            continue;
        // {a, b, c} and a mail naming {b, c, d} leave {b, c}.
        shared = {std::move(both), std::min(shared.date, mail.date)};
        isShared = true;
    }
    if (!isShared)
        missing.push_back({std::move(named), mail.date});
}

void CConversationTies::Join(const CConversationTies& other) {
    first = std::min(first, other.first);
    hasLate |= other.hasLate;
    // For an id in both, this side's entry stays.
    stored.insert(other.stored.begin(), other.stored.end());
    missing.insert(missing.end(), other.missing.begin(), other.missing.end());
    // Needs both sides' mails in `stored`, as one may hold what the other missed.
    std::erase_if(missing, [&](const auto& shared) {
        return std::ranges::any_of(shared.ids, [&](const auto& id) { return stored.contains(id); });
    });
}

} // namespace Varnu::PluginNS
