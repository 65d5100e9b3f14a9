/*
 * Turns the VIP and buddies addresses that the mail side lists into contacts in the matching
 * groups. It waits until the groups are ready, collects the new persons by group id, and stores
 * each group's list with one AsyncCreatePersonList call, whose callback reports progress. The run
 * ends with done(1), or with 0 if a group is missing or a list could not be stored.
 */
#include "DllUIWrapper/helper/Callback.h"
#include "Postwerk/addrbook/model/AddrMgrABDataProvider.h"
#include "Postwerk/addrbook/model/ContactGroupManager.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"

namespace Varnu::PluginNS {
namespace {

constexpr int kPercentForAGroup = 20;

// By group. An address becomes one person, also when both lists have it: a VIP. Without those in `taken`, and
// without those that the person has replaced. A friend's namesake goes by the address: whoever got one answer
// would pass for the friend from then on.
std::map<int, std::vector<new_person_t>> CollectNewPersons(const IContactPersonManager& persons, int vipId,
                                                           int buddiesId,
                                                           std::unordered_set<std::string>& taken) {
    const Data::IAddrMgrABDataProvider mail(persons.GetContext());
    // Both keys are there from the start, so the caller can take the last one even when nobody new
    // is found.
    std::map<int, std::vector<new_person_t>> found{{vipId, {}}, {buddiesId, {}}};
    // VIPs go first: an address in both lists is taken by that pass, and insert then fails in the
    // second.
    for (const auto& [groupId, list] :
         {std::pair{vipId, mail.GetVIPAddressList()}, std::pair{buddiesId, mail.GetMyBuddiesAddressList()}})
        for (const auto& entry : list)
            if (taken.insert(entry->address).second && !persons.GetContactPersonByAddr(entry->address) &&
                !persons.IsFormerAddress(entry->address)) {
                const bool isNamesake =
                    WhoIsCalled(persons.GetContext(), entry->name, entry->address) == bearer_t::Another;
                found[groupId].push_back(
                    {isNamesake ? entry->address : entry->name, entry->memo, "", groupId, {entry->address}});
            }
    return found;
}

} // namespace

void IContactPersonManager::AsyncMigrateContacts(const std::function<void(int)>& done,
                                                 const progress_t& progress, bool again) {
    _Groups()->WhenReady([self = shared_from_this(), done, progress, again] {
        const auto vip = self->_Groups()->GetVip();
        const auto buddies = self->_Groups()->GetContactGroupByType(contact_buddies);
        if (!vip || !buddies)
            return CallCopy(done, 0);

        if (!again)
            self->m_migrated.clear();
        auto work = CollectNewPersons(*self, vip->GetGroupId(), buddies->GetGroupId(), self->m_migrated);
        // The map is ordered by id, so the list of the higher one is handed over last, and its
        // callback is the one that calls done.
        const int lastId = work.rbegin()->first;
        // Shared by the copies of the callback, so a failure in the first list still counts when
        // the last one reports.
        const auto failed = std::make_shared<bool>(false);
        int percent = 0;
        for (auto& entry : work) {
            percent += kPercentForAGroup;
            // The count is captured before the list is moved away below; it tells a failed store
            // from an empty list. The percent is 20 for the first group and 40 for the second.
            const auto stored = [=, groupId = entry.first, count = entry.second.size()](const ids_t& ids) {
                *failed |= ids.empty() && count != 0;
                CallCopy(progress, groupId, percent);
                if (groupId == lastId)
                    CallCopy(done, *failed ? 0 : 1);
            };
            self->AsyncCreatePersonList(std::move(entry.second), stored);
        }
    });
}

} // namespace Varnu::PluginNS
