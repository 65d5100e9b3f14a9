#include "Postwerk/email/sync/intake/ConversationIntake.h"

#include "Postwerk/email/model/folder/EMailFolderMapping.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <utility>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

auto SummaryOf(const CEMailGroupReadBean& group) {
    return std::tuple(group.m_latestEMailId, group.display_priority, group.m_date, group.m_readed,
                      group.m_starred, group.m_num);
}

using owned_t = std::pair<std::string, int>; // a message id and its conversation

// Those that a mail shows to be one. Of the mails that are stored, and of those that are missing, only the
// nearest counts: a stranger could name mails of many conversations, which would then be thrown away with
// his.
std::set<int> FindJoined(CEMailDatabaseManager& database, const std::string& scope, const std::string& ownId,
                         const std::vector<owned_t>& owned) {
    std::set<int> all;
    for (const auto& [reference, groupId] : owned)
        all.insert(groupId);
    if (all.size() < 2)
        return all;
    std::set<int> joined;
    std::map<int, std::set<std::string>> stored; // message ids by conversation; a mail may name a thousand
    const auto isStored = [&](const std::string& reference, int groupId) {
        const auto [entry, isNew] = stored.try_emplace(groupId);
        if (isNew)
            for (const auto& mail : database.GetEMailListByGroupId(groupId))
                entry->second.insert(scope + mail->m_messageID);
        return entry->second.contains(reference);
    };
    bool hasStored = false, hasMissing = false;
    for (const auto& [reference, groupId] : owned)
        if (!joined.contains(groupId) &&
            (reference == ownId ||
             !std::exchange(isStored(reference, groupId) ? hasStored : hasMissing, true)))
            joined.insert(groupId);
    return joined;
}

void SetLatest(CEMailGroupReadBean& group, const CEMailContentBean& mail) {
    group.m_latestEMailId = mail.contentid;
    group.display_priority = mail.display_priority;
    group.m_date = static_cast<int>(mail.serverdate);
}

} // namespace

void RecomputeConversation(CEMailDatabaseManager& database, int groupId, LatestMail latest) {
    auto group = database.QueryEMailGroupById(groupId);
    if (!group.IsValid())
        return;
    const auto mails = database.GetEMailListByGroupId(groupId);
    if (mails.empty())
        return group.Delete();

    const auto before = SummaryOf(*group.GetBean());
    group->m_num = static_cast<int>(mails.size());
    group->m_readed = std::ranges::all_of(mails, [](const auto& mail) { return mail->IsReaded(); });
    group->m_starred = std::ranges::any_of(mails, [](const auto& mail) { return mail->IsStarred(); });
    const auto isLatest = [&](const auto& mail) { return mail->contentid == group->m_latestEMailId; };
    if (latest == LatestMail::Choose || std::ranges::none_of(mails, isLatest)) {
        const auto newest =
            std::ranges::max_element(mails, {}, [](const auto& mail) { return mail->display_priority; });
        if ((*newest)->display_priority > 0)
            SetLatest(*group.GetBean(), *newest->GetBean());
        else if (latest == LatestMail::Choose)
            SetLatest(*group.GetBean(), CEMailContentBean());
        else
            group->m_latestEMailId = 0;
    }
    if (SummaryOf(*group.GetBean()) != before)
        group.Update();
}

int CConversationIntake::FindByThreadId(const std::string& threadId) {
    const group_ptr_t group = m_database.GetOrCreateGroupByThreadId(threadId);
    if (group->m_latestEMailId == 0) // a new row, which counts a mail that it hasn't
        __UpdateGroupInfo(group->groupid);
    return group->groupid;
}

int CConversationIntake::__FixGroupIdByRefs(std::vector<std::string> references) {
    const std::string scope = m_folderOfOthers ? std::to_string(m_folderOfOthers) + "\n" : "";
    for (std::string& reference : references)
        reference.insert(0, reference.empty() ? "" : scope);
    std::vector<owned_t> owned; // the nearest first
    std::set<std::string> unowned;
    for (const std::string& reference : references | std::views::reverse) {
        if (reference.empty())
            continue;
        if (const int owner = FindOwner(reference))
            owned.emplace_back(reference, owner);
        else
            unowned.insert(reference);
    }
    const std::set<int> groupIds =
        FindJoined(m_database, scope, references.empty() ? "" : references.back(), owned);
    const int targetId = groupIds.empty() ? __CreateNewGroupBean() : *groupIds.begin();
    for (const int groupId : groupIds) {
        if (groupId != targetId)
            Merge(groupId, targetId, unowned);
    }
    for (const std::string& reference : unowned) {
        m_database.CreateEMailRefId(reference, targetId);
        m_owners[reference] = targetId;
    }
    return targetId;
}

int CConversationIntake::StartWith(const std::string& messageId) {
    return __FixGroupIdByRefs(FindOwner(messageId) ? std::vector<std::string>() : std::vector{messageId});
}

int CConversationIntake::FindOwner(const std::string& reference) {
    const auto [owner, isNew] = m_owners.try_emplace(reference, 0);
    if (isNew) {
        auto row = m_database.GetEMailByRefId(reference);
        if (row.IsValid() && m_folderOfOthers && HoldsOwnMail(row->groupid))
            row.Delete();
        else if (row.IsValid())
            owner->second = row->groupid;
    }
    return owner->second;
}

// The person may have moved some of it into a folder of their own.
bool CConversationIntake::HoldsOwnMail(int groupId) {
    const auto [holds, isNew] = m_holdOwnMail.try_emplace(groupId, false);
    if (isNew)
        for (const auto& [folderId, priorities] : m_database.GetGroupPrioritiesByFolder({groupId})) {
            const auto folder = m_database.GetFolder(folderId);
            holds->second |=
                folder.IsValid() && !folder->IsOfOthers() && folder->m_folderType != folder_trash;
        }
    return holds->second;
}

int CConversationIntake::__CreateNewGroupBean() {
    const group_ptr_t group = m_database.CreateEMailGroup();
    group->m_num = 0; // Add counts its first mail
    m_held[group->groupid] = group;
    return group->groupid;
}

void CConversationIntake::Merge(int groupId, int targetId, std::set<std::string>& unowned) {
    for (const auto& reference : m_database.GetRefIdList(groupId))
        unowned.insert(reference->refid);
    for (auto& mail : m_database.GetEMailListByGroupId(groupId)) {
        mail->groupid = targetId;
        mail.Update();
    }
    m_held.erase(groupId);
    if (auto group = m_database.QueryEMailGroupById(groupId); group.IsValid())
        group.Delete();
    __UpdateGroupInfo(targetId);
}

void CConversationIntake::Add(const CEMailContentBean& mail) {
    if (m_toRecompute.contains(mail.groupid))
        return;
    group_ptr_t& group = m_held[mail.groupid];
    if (!group.IsValid())
        group = m_database.QueryEMailGroupById(mail.groupid);
    if (group->m_num++ == 0 || mail.display_priority > group->display_priority)
        SetLatest(*group.GetBean(), mail);
    group->UpdateReadAndStarred(mail.IsReaded(), mail.IsStarred());
}

void CConversationIntake::Finish() {
    for (auto& [id, group] : m_held)
        group.Update();
    for (const int groupId : m_toRecompute)
        RecomputeConversation(m_database, groupId, LatestMail::Choose);
}

} // namespace Varnu::PluginNS
