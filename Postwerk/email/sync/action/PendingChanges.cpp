/*
 * Lays what a person has done to the mails of a folder over what the server reports. The
 * constructor reads the stored actions once and sorts them into two maps: by UID for mails whose
 * UID here is known, by key for mails still expected. IsLeaving and Keep answer from the first
 * map. OnArrived looks in the second, writes the new UID into the action it finds, and files it in
 * the first map if something is left to do.
 */
#include "Postwerk/email/sync/action/PendingChanges.h"

#include "Postwerk/email/sync/intake/ConversationIntake.h"

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;

// A mail without a Message-ID has got a random one here, without an "@".
std::string LooksOfMail(const std::string& messageId, const std::string& subject, unsigned serverDate) {
    // With the id "a1", the date 1700 and the subject "Hi" this gives "1700 Hi"; an id with an "@"
    // takes the date's place.
    return (messageId.find('@') == messageId.npos ? std::to_string(serverDate) : messageId) + " " + subject;
}

int KeepMarks(const CPendingActionBean& wanted, int flags) {
    // kNotSet leaves the server's flag as it is, 0 clears it and another value sets it: read = 0
    // with starred not set removes kMailRead and nothing else.
    const auto keep = [&](int mark, int flag) {
        if (mark != CPendingActionBean::kNotSet)
            flags = mark ? flags | flag : flags & ~flag;
    };
    keep(wanted.read, kMailRead);
    keep(wanted.starred, kMailStarred);
    return flags;
}

int AnywhereFrom(CEMailDatabaseManager& database, int folderId) {
    return IsOfOthers(database, folderId) ? CPendingActionBean::kAnywhereWithOthers
                                          : CPendingActionBean::kAnywhere;
}

CPendingChanges::CPendingChanges(CEMailDatabaseManager& database, int folderId) : m_folderId(folderId) {
    for (const action_ptr& action : database.GetPendingActions(folderId)) {
        // An action with another folder's id counts as awaited too, yet goes into neither map.
        m_awaitsMail = m_awaitsMail || action->folderId != folderId || action->uid == 0;
        if (action->folderId != folderId)
            continue;
        if (action->uid != 0)
            m_byUid.emplace(action->uid, action);
        else
            m_arriving.emplace(action->mailKey, action);
    }
    for (const action_ptr& action : database.GetPendingActions(AnywhereFrom(database, folderId)))
        m_arriving.emplace(action->mailKey, action);
}

bool CPendingChanges::IsLeaving(unsigned uid) const {
    const auto action = m_byUid.find(uid);
    return action != m_byUid.end() && action->second->IsLeaving();
}

int CPendingChanges::Keep(unsigned uid, int flags) const {
    const auto found = m_byUid.find(uid);
    return found == m_byUid.end() ? flags : KeepMarks(*found->second.GetBean(), flags);
}

// The person has moved the mail to where another program had put it, and its marks wait by themselves.
void CPendingChanges::TakeAwaitedMarks(CPendingActionBean& moved) {
    const auto [first, last] = m_arriving.equal_range(moved.mailKey);
    const auto marked = std::find_if(first, last, [&](const auto& entry) {
        return entry.second->IsAnywhere() && entry.second->mailId == moved.mailId;
    });
    if (marked == last || moved.IsAnywhere())
        return;
    // Marks that the move has itself win; the waiting ones only fill those that are not set.
    const auto take = [&](int CPendingActionBean::*mark) {
        if (moved.*mark == CPendingActionBean::kNotSet)
            moved.*mark = (*marked->second.GetBean()).*mark;
    };
    take(&CPendingActionBean::read);
    take(&CPendingActionBean::starred);
    marked->second.Delete();
    m_arriving.erase(marked);
}

CPendingChanges::arrival_t CPendingChanges::OnArrived(const std::string& uniqueId, const std::string& looks,
                                                      unsigned date, unsigned uid,
                                                      const std::function<bool(int mailId)>& isCopyOf) {
    // A stored date of 0 fits every date. A match by id is enough, one by looks must pass isCopyOf
    // as well.
    const auto find = [&](const std::string& key) {
        const auto [first, last] = m_arriving.equal_range(key);
        const auto found = std::find_if(first, last, [&](const auto& entry) {
            return (entry.second->mailDate == 0 || entry.second->mailDate == date) &&
                   (key == uniqueId || isCopyOf(entry.second->mailId)); // strangers can give theirs any looks
        });
        return found == last ? m_arriving.end() : found;
    };
    auto found = find(uniqueId);
    if (found == m_arriving.end())
        found = find(looks);
    if (found == m_arriving.end())
        return {};
    // Copied first, as erase destroys the entry that found points to.
    action_ptr action = found->second;
    m_arriving.erase(found);
    TakeAwaitedMarks(*action.GetBean());
    action->folderId = m_folderId;
    action->uid = uid;
    action->mailDate = date;
    // Asked once the awaited marks are in, so that HasWish sees them, and before the action may be
    // deleted.
    const arrival_t arrival{action->mailId, action->HasWish()};
    if (arrival.hasWish) {
        action.Update();
        m_byUid.insert_or_assign(uid, action);
    } else {
        action.Delete();
    }
    return arrival;
}

} // namespace Varnu::PluginNS
