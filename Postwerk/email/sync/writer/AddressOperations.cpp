// Correspondents and the groups that they are sorted into.
#include "Postwerk/email/sync/writer/EMailSyncToDbLoopActionImpl.h"

namespace Varnu::PluginNS {

using namespace EMailNS;
using Writer = EMailSyncToDbLoopActionImpl;

namespace {

// Ids without a row are skipped, so one missing correspondent doesn't keep the others from moving.
void MoveToGroup(CEMailDatabaseManager& database, const Writer::id_list_t& addressIds, int groupId) {
    for (const int addressId : addressIds) {
        if (auto address = database.GetPureEMailAddress(addressId); address.IsValid()) {
            address->m_type = groupId;
            address.Update();
        }
    }
}

int CreateGroup(CEMailDatabaseManager& database, int type, const std::string& title) {
    CEMailContactGroupBean group;
    group.groupType = type;
    group.title = title;
    return database.CreateContactGroup(group)->recordid;
}

} // namespace

void Writer::AsyncUpdateAddress(const CEMailPureAddressBean& address) {
    __SafePost([=](write_task_t& task) {
        // Names the columns that the caller may set. The others, such as m_latestemailId, keep
        // their stored values.
        const auto chosen = [](auto& of) {
            return std::tie(of.m_name, of.m_nickname, of.hidden, of.m_type, of.m_userid, of.m_latesttick);
        };
        // Looked up by address, not by id, so a correspondent not yet stored is created.
        auto row = task.Database().GetOrCreatePureEMailAddress(address.m_address);
        chosen(*row.GetBean()) = chosen(address);
        row.Update();
    });
}

// One task stores all that were asked for until it runs, as the card of a meeting can ask for thousands.
void Writer::ASyncEMailAddress(const std::string& address) {
    // Must come before the push: a stopped writer posts no task, and an address left waiting would
    // make later calls believe that one is on its way.
    if (m_isStopped)
        return;
    {
        const std::lock_guard lock(m_newAddresses->mutex);
        m_newAddresses->waiting.push_back(address);
        // Only the call that finds the list empty posts. Of three calls before the task runs, the
        // first posts it, and it stores all three.
        if (m_newAddresses->waiting.size() > 1)
            return;
    }
    // Captures the shared list rather than the writer, which may be gone by then.
    __SafePost([all = m_newAddresses](write_task_t& task) {
        std::vector<std::string> addresses;
        {
            // The lock covers just the swap, so callers don't wait for the database. The next
            // address finds an empty list and posts a new task.
            const std::lock_guard lock(all->mutex);
            addresses.swap(all->waiting);
        }
        for (const std::string& each : addresses)
            task.Database().GetOrCreatePureEMailAddress(each);
    });
}

void Writer::AsyncRepairAddress(int addressId) {
    __SafePost([=](write_task_t& task) {
        auto address = task.Database().GetPureEMailAddress(addressId);
        if (!address.IsValid())
            return;
        const auto mail = task.Database().GetLatestEmailForAddress(addressId);
        const int latestId = mail.IsValid() ? mail->contentid : 0;
        // Without any mail left the id is 0 on both sides, so the date must be 0 as well; a date
        // left over from a mail that is gone still gets cleared.
        if (address->m_latestemailId == latestId && (latestId != 0 || address->m_latestemail == 0))
            return;
        address->m_latestemailId = latestId;
        address->m_latestemail = mail.IsValid() ? mail->serverdate : 0;
        address.Update();
    });
}

void Writer::ASyncCreateContactGroupList(const id_set_t& groupTypes, result_t done) {
    __SafePost([=](write_task_t& task) {
        // The sorted copy creates the groups in ascending order of type.
        for (const int type : std::set(groupTypes.begin(), groupTypes.end()))
            CreateGroup(task.Database(), type, "");
        task.AfterCommit(done, true);
    });
}

void Writer::ASyncCreateAddressGroup(const std::string& title, const id_list_t& addressIds) {
    __SafePost([=](write_task_t& task) {
        // The group is created first, as its id is an argument of the move. One transaction holds
        // both, so a failure leaves no empty group behind.
        MoveToGroup(task.Database(), addressIds, CreateGroup(task.Database(), 0, title));
    });
}

void Writer::ASyncChangeAddressGroup(const std::map<int, id_list_t>& addressIdsByGroup) {
    __SafePost([=](write_task_t& task) {
        for (const auto& [groupId, addressIds] : addressIdsByGroup)
            MoveToGroup(task.Database(), addressIds, groupId);
    });
}

void Writer::ASyncUpdateAddressGroupName(const std::string& title, int groupId) {
    __SafePost([=](write_task_t& task) {
        // A group that is gone by the time the task runs is passed over.
        if (auto group = task.Database().GetContactGroupById(groupId); group.IsValid()) {
            group->title = title;
            group.Update();
        }
    });
}

void Writer::ASyncDeleteAddressGroup(int groupId) {
    __SafePost([=](write_task_t& task) {
        if (auto group = task.Database().GetContactGroupById(groupId); group.IsValid())
            group.Delete();
    });
}

} // namespace Varnu::PluginNS
