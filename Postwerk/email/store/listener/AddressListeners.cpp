// The listeners of addresses and their categories.
#include "Postwerk/email/store/listener/Listeners.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/store/StoreClients.h"
#include "Postwerk/email/store/bean/EMailAddressBeans.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

// Sums up one batch as plain ids and addresses, so that the UI task needs none of the beans.
struct address_changes_t {
    void AddModified(const CEMailPureAddressBean& address) {
        if (address.IsUnseenChanged() || address.IsLatestChanged() || address.IsGroupChanged())
            rows->changeIdSet.insert(address.addressid);
        if (address.IsUnseenChanged())
            unseenGroups.insert(address.m_type);
        // Hiding or showing an address counts as a change of its group's members, just as a move
        // does.
        if (!address.IsGroupChanged() && !address.IsHiddenChanged())
            return;
        regrouped.insert(address.addressid);
        // Both ends of a move are affected: from group 2 to group 5 gives {2, 5}. With unread
        // mails on the address, the unread numbers of both change as well; with none, neither
        // does.
        changedGroups.insert({address.m_type, address.m_typeAtLoad});
        if (address.m_unseencount > 0)
            unseenGroups.insert({address.m_type, address.m_typeAtLoad});
    }

    boost::shared_ptr<DbChangeInfoAndChangeIdSet_t> rows = boost::make_shared<DbChangeInfoAndChangeIdSet_t>();
    id_set_t changedGroups; // with other members
    id_set_t unseenGroups;  // with another number of unread mails
    id_set_t regrouped;     // addresses
    std::set<std::string> created;
};

// Runs as the UI task. The caches are brought up to date before anything fires, so handlers that
// read them meet the new state. Either cache may be missing; the notices go out regardless.
void Announce(const address_changes_t& changes, CApplicationResource& services,
              CEMailUINotifyManager& notify) {
    const auto addresses = services.EMailAddressManager<IEMailAddressCache>();
    const bool lacksOne = addresses && addresses->UpdateIfExists(changes.rows->updateSet);
    const auto groups = services.EmailContactGroupManager<IEMailContactGroupCache>();
    if (groups && !changes.changedGroups.empty())
        groups->DoGroupChanged(changes.changedGroups);
    // If the cache lacked an updated address, it is reloaded as a whole, which takes the place of
    // loading the created ones singly.
    if (lacksOne)
        addresses->Reload();
    else if (addresses && !changes.rows->createSet.empty())
        addresses->LoadCreated(changes.rows->createSet);

    notify.onEMailAddressChanged.Fire(changes.rows);
    if (!changes.unseenGroups.empty())
        notify.onAddressUseenChanged.Fire(changes.unseenGroups);
    if (!changes.regrouped.empty())
        notify.onEMailAddressGroupChanged.Fire(changes.regrouped);
    if (!changes.created.empty())
        CAppActions::Table().classifyAddresses(services.GetContext(), changes.created);
}

} // namespace

void CEMailPureAddressBeanListener::OnBeanPorcessing() {
    address_changes_t changes;
    // A bean written several times is listed several times; the sets reduce that to one entry.
    _Fill(*changes.rows, &CEMailPureAddressBean::addressid);
    for (const auto& address : m_created) {
        changes.created.insert(address->m_address);
        changes.changedGroups.insert(address->m_type);
    }
    for (const auto& address : m_modified)
        changes.AddModified(*address);
    // The batch lists are emptied once this method returns, so the task takes its own record
    // along.
    _PostToUI(std::bind_front(Announce, std::move(changes)));
}

void CEMailContactGroupListener::OnBeanPorcessing() {
    const auto change = boost::make_shared<DbChangeInfo_t>();
    _Fill(*change, &CEMailContactGroupBean::recordid);
    id_set_t renamed;
    // Gathered here because the beans know of their title change, while the task gets only ids.
    for (const auto& group : m_modified)
        if (group->IsGroupTitleChanged())
            renamed.insert(group->recordid);

    _PostToUI([change, renamed](CApplicationResource& services, CEMailUINotifyManager& notify) {
        const auto groups = services.EmailContactGroupManager<IEMailContactGroupCache>();
        if (groups) {
            // Deleted groups can be dropped by id, but a created one leads to a full reload.
            groups->RemoveFromCache(change->deleteSet);
            if (!change->createSet.empty())
                groups->ReloadContactGroup();
        }
        notify.onContactGroupChangeDbChanged.Fire(change);
        if (renamed.empty())
            return;
        // Comes before the title notice, so that its handlers find the new titles in the cache.
        if (groups)
            groups->ReloadContactGroupsByIdList(renamed);
        notify.onContactGroupTitleChangeDbChanged.Fire(renamed);
    });
}

} // namespace Varnu::PluginNS
