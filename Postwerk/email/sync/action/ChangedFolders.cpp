// What becomes of the notes of a folder that the server has numbered anew, has lost, or that is another
// server's.
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/sync/action/ActionJournal.h"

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
    for (const int anywhereId : {Action::kAnywhere, Action::kAnywhereWithOthers})
        for (const auto& action : m_database.GetPendingActions(anywhereId))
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
