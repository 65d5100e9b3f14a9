// What becomes of the notes of a folder that the server has numbered anew, has lost, or that is another
// server's.
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/sync/action/ActionJournal.h"
#include "Postwerk/email/sync/action/PendingChanges.h"

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;
using Action = CPendingActionBean;

namespace {

constexpr unsigned kNoMailsDate = 1;
// Also when its upper half is cut off, as for the mail layer.
constexpr unsigned long long kNoServersNumbering = (1ULL << 33) - 1;

// One that another program had moved on its way may be awaited from two places.
bool HasCome(CEMailContentBean& mail, int folderId) {
    return std::ranges::any_of(
        mail.GetLinks(), [&](const auto& link) { return link->folderId == folderId && link->GetUID() != 0; });
}

} // namespace

// Nothing can be done with it any more.
void CActionJournal::Forget(const Action& action) {
    m_database.ForgetPendingAction(action.recordId);
    const auto mail = m_database.GetEMailContent(action.mailId);
    const auto moved =
        mail.IsValid() && action.IsLeaving() ? mail->FindLink(action.GetDestination(), 0) : link_ptr();
    if (moved.IsValid())
        m_task.SyncDeleteLinksImpl({moved});
}

void CActionJournal::ForgetAllIn(int folderId) {
    EndLabelsFrom(folderId, false);
    for (const auto& action : m_database.GetPendingActions(folderId)) {
        if (action->folderId != folderId || action->uid == 0)
            continue;
        if (!GoesFromElsewhere(*action.GetBean()))
            Forget(*action.GetBean());
    }
}

// Under another UID.
void CActionJournal::AwaitAnew(Action& action) {
    const int wantedId = action.GetDestination();
    action.Stay();
    action.targetId = wantedId == action.folderId ? 0 : wantedId;
    action.uid = 0;
    action.since = static_cast<int>(TimeHelper::Now()) + kPatienceForSent; // a folder may be large
    if (!action.IsLeaving())                                               // the mail is stored anew
        action.mailId = 0;
}

void CActionJournal::OnRenumbered(int folderId) {
    EndLabelsFrom(folderId, false);
    for (const auto& noted : m_database.GetPendingActions(folderId)) {
        Action& action = *noted.GetBean();
        if (action.folderId != folderId || action.uid == 0)
            continue;
        const Action before = action;
        AwaitAnew(action);
        if (action.mailKey.empty() || !action.HasWish()) {
            Forget(before);
            continue;
        }
        if (action.targetId == Action::kForGood)
            LeaveForGood(action, CEMailContentBean::IsIdOfLabelled(action.mailKey));
        // Several mails without an id may have come in one second.
        if (action.mailDate == 0 || action.mailKey.starts_with(std::to_string(action.mailDate) + " "))
            action.mailDate = kNoMailsDate;
        m_database.SavePendingAction(action);
    }
}

int CActionJournal::ForgetUnfound(int folderId) {
    int count = 0;
    for (const auto& action : m_database.GetPendingActions(folderId)) {
        if (action->folderId != folderId || action->uid != 0 || action->mailDate == 0)
            continue;
        Forget(*action.GetBean());
        ++count;
    }
    return count;
}

void CActionJournal::OnOtherServer() {
    for (auto folder : m_database.GetFolderList()) {
        EndLabelsFrom(folder->recordid, false);
        for (const auto& noted : m_database.GetPendingActions(folder->recordid)) {
            Action& action = *noted.GetBean();
            if (action.folderId != folder->recordid || action.uid == 0)
                continue;
            AwaitAnew(action);
            action.mailDate = 0;
            if (action.mailKey.empty() || !action.HasWish())
                m_database.ForgetPendingAction(action.recordId);
            else
                m_database.SavePendingAction(action);
        }
        if (folder->m_validUID != 0) {
            folder->m_validUID = kNoServersNumbering;
            folder.Update();
        }
    }
}

// Another program may have moved or deleted them on their way. Who sent a mail has perhaps the only copy, or
// has deleted it before the server's has come.
void CActionJournal::ForgetLost(int folderId) {
    for (const auto& action : m_database.GetPendingActions(Action::kAnywhere))
        if (TimeHelper::Now() - action->since >= kPatienceForMarked)
            m_database.ForgetPendingAction(action->recordId);
    const auto folder = m_database.GetFolder(folderId);
    const bool holdsOwn =
        folder.IsValid() && (folder->m_folderType == folder_sent || folder->m_folderType == folder_drafts);
    for (const auto& action : m_database.GetPendingActions(folderId)) {
        if (action->folderId != folderId || action->uid != 0)
            continue;
        const auto mail = m_database.GetEMailContent(action->mailId);
        const auto awaited = mail.IsValid() ? mail->FindLink(action->GetDestination(), 0) : link_ptr();
        const bool isMoved = mail.IsValid() && (mail->uniqueId.starts_with(kMovedId) || mail->HasLabels() ||
                                                HasCome(*mail.GetBean(), action->GetDestination()));
        const bool isElsewhere = !awaited.IsValid() && !holdsOwn; // or gone
        if (TimeHelper::Now() - action->since < (isMoved || isElsewhere ? kPatience : kPatienceForSent))
            continue;
        m_database.ForgetPendingAction(action->recordId);
        if (isMoved && awaited.IsValid())
            m_task.SyncDeleteLinksImpl({awaited});
        LabelWhereItLies(*action.GetBean());
    }
}

void CActionJournal::FollowMarked(const server_command_t& command, const std::vector<unsigned>& goneUids) {
    if (command.kind != server_command_t::Read && command.kind != server_command_t::Star)
        return;
    int Action::*const mark = command.kind == server_command_t::Read ? &Action::read : &Action::starred;
    const auto awaited = m_database.GetPendingActions(Action::kAnywhere);
    if (goneUids.empty() && awaited.empty())
        return;
    for (const auto& noted : m_database.GetPendingActions(command.actionIds)) {
        const Action& action = *noted.GetBean();
        if (action.folderId != command.folderId || action.*mark != command.isOn)
            continue;
        const bool isLabelled = CEMailContentBean::IsIdOfLabelled(action.mailKey);
        // By that it leaves the folder of those with a star.
        const bool losesStar = isLabelled && command.kind == server_command_t::Star && !command.isOn;
        if (!losesStar && std::ranges::find(goneUids, action.uid) != goneUids.end())
            MarkElsewhere(action, mark);
        else if (isLabelled) // so it is marked in all folders
            for (const auto& other : awaited)
                if (other->mailKey == action.mailKey) {
                    (*other.GetBean()).*mark = Action::kNotSet;
                    other->HasWish() ? m_database.SavePendingAction(*other.GetBean())
                                     : m_database.ForgetPendingAction(other->recordId);
                }
    }
}

// Where folders are labels, one of the others for which the server has taken the mark is enough.
bool CActionJournal::IsMarkedElsewhere(const Action& marked, int Action::*mark) {
    auto mail = m_database.GetEMailContent(marked.mailId);
    return mail.IsValid() && mail->HasLabels() &&
           std::ranges::any_of(mail->GetLinks(), [&](const auto& link) {
               const auto noted = m_database.GetPendingAction(link->folderId, link->GetUID());
               return link->GetUID() != 0 && link->folderId != marked.folderId &&
                      (!noted.IsValid() || (*noted.GetBean()).*mark == Action::kNotSet);
           });
}

// Only of a mail with an id it is sure which one it is.
void CActionJournal::MarkElsewhere(const Action& marked, int Action::*mark) {
    if (marked.mailKey.empty() || marked.mailDate == 0 ||
        marked.mailKey.starts_with(std::to_string(marked.mailDate) + " "))
        return;
    const auto since = marked.since - kPatience; // the other folder may have told of it first
    for (const auto& copy : m_database.GetEMailsByKey(marked.mailKey, marked.mailDate, since)) {
        const bool isIt = copy->uniqueId == marked.mailKey || copy->m_messageID == marked.mailKey ||
                          LooksOfMail(copy->m_messageID, copy->m_subject, copy->serverdate) == marked.mailKey;
        if (isIt && copy->contentid != marked.mailId)
            return Mark(copy->contentid, mark == &Action::read ? kMailRead : kMailStarred, marked.*mark != 0);
    }
    Action awaited = marked;
    awaited.recordId = 0;
    awaited.folderId = Action::kAnywhere;
    awaited.uid = 0;
    awaited.read = awaited.starred = Action::kNotSet;
    awaited.Stay();
    for (const auto& other : m_database.GetPendingActionsOfMail(marked.mailId))
        if (other->folderId == Action::kAnywhere)
            awaited = *other.GetBean();
    if (awaited.*mark == Action::kNotSet && IsMarkedElsewhere(marked, mark))
        return;
    awaited.*mark = marked.*mark;
    awaited.since = static_cast<int>(TimeHelper::Now());
    m_database.SavePendingAction(awaited);
}

void CActionJournal::OnFolderGone(int folderId) {
    EndLabelsFrom(folderId, true);
    ForgetAllIn(folderId);
    for (const auto& action : m_database.GetPendingActions(folderId)) {
        auto mail = m_database.GetEMailContent(action->mailId);
        if (action->IsLabel() && action->GetDestination() != folderId) {
            action->targetId = action->GetDestination(); // the person has moved it on from there meanwhile
            action->nextTargetId = action->isMoving = 0;
            m_database.SavePendingAction(*action.GetBean());
        } else if (action->folderId == folderId || action->IsLabel()) {
            m_database.ForgetPendingAction(action->recordId);
        } else if (mail.IsValid()) {
            BringBack(mail, *action.GetBean());
            action->Stay();
            m_database.SavePendingAction(*action.GetBean());
        }
    }
    m_task.SyncDeleteLinksImpl(m_database.GetLinksWithoutUid(folderId));
}

} // namespace Varnu::PluginNS
