// Where the server's folders are labels: a mail has several at once, and loses them together.
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/sync/action/ActionJournal.h"

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;
using Action = CPendingActionBean;

// Thrown away or marked as spam, a mail loses all its labels at the server. What is on its way already comes
// first: if the person thinks better of it, the others stay as they are. One that lies there already has
// none, unless it was taken out elsewhere, and then it shall stay where it is now.
CActionJournal::link_list CActionJournal::GetMeantLinks(int linkId, int toFolderId) {
    const auto link = m_database.GetEMailLink(linkId);
    const auto mail = link.IsValid() ? link->GetEMail() : mail_ptr();
    if (!mail.IsValid())
        return {};
    if (!mail->HasLabels() || IsBin(link->folderId) || (toFolderId != Action::kForGood && !IsBin(toFolderId)))
        return {link};
    link_list links = mail->GetLinks();
    std::ranges::stable_partition(links, [](const auto& each) { return each->GetUID() == 0; });
    return links;
}

bool CActionJournal::IsLeavingFrom(int folderId, const CEMailContentBean& mail) {
    return std::ranges::any_of(m_database.GetPendingActionsOfMail(mail.contentid), [&](const auto& noted) {
        return noted->folderId == folderId && noted->mailKey.empty() && noted->IsLeaving() &&
               !noted->isMoving;
    });
}

// The person has thought better of it, and the server shall not take them off after all.
void CActionJournal::KeepOtherLabels(mail_ptr& mail) {
    for (const auto& noted : m_database.GetPendingActionsOfMail(mail->contentid)) {
        Action& other = *noted.GetBean();
        if (!other.mailKey.empty() || other.isMoving || !other.IsLeaving() || other.IsLabel())
            continue;
        BringBack(mail, other);
        other.Stay();
        other.mailKey = mail->uniqueId;
        m_database.SavePendingAction(other);
    }
}

// With the first label that a mail leaves for the trash or spam, the server takes off all. So it is that
// one's note by which the mail is known again, and goes on to where the person has put it since.
void CActionJournal::LeadTheOthers(Action& first) {
    for (const auto& noted : m_database.GetPendingActionsOfMail(first.mailId)) {
        Action& other = *noted.GetBean();
        const int wantedId = other.GetDestination();
        if (other.mailKey.empty() || !other.IsLeaving() || IsBin(other.folderId) ||
            (other.isMoving && IsBin(other.targetId)) || (wantedId != Action::kForGood && !IsBin(wantedId)))
            continue;
        first.mailKey = std::exchange(other.mailKey, {});
        first.nextTargetId = wantedId == first.targetId ? 0 : wantedId;
        first.read = other.read;
        first.starred = other.starred;
        return other.uid == 0 || other.isMoving
                   ? m_database.ForgetPendingAction(other.recordId) // it won't come there any more
                   : m_database.SavePendingAction(other);
    }
}

// The server takes them off when it throws the mail away, and that can't be stopped any more. Folders that
// show all mails, or the starred ones, get theirs back by themselves.
void CActionJournal::PutOtherLabelsBack(mail_ptr& mail, int folderId) {
    for (const auto& noted : m_database.GetPendingActionsOfMail(mail->contentid)) {
        const Action& other = *noted.GetBean();
        if (!other.mailKey.empty() || !other.IsLeaving() || other.IsLabel())
            continue;
        const bool isThere = mail->HasLinkTo(other.folderId);
        if (!isThere && IsPersonsOwn(other.folderId))
            AddLabel(mail, other.folderId, folderId);
        else if (!isThere)
            BringBack(mail, other);
        if (!other.isMoving)
            m_database.ForgetPendingAction(other.recordId);
    }
}

// To delete a mail from a label only takes the label off.
void CActionJournal::LeaveForGood(Action& action, bool hasLabels) {
    const int trashId = hasLabels && !IsBin(action.folderId) ? m_database.GetTrashFolderId() : 0;
    action.targetId = trashId ? trashId : Action::kForGood;
    action.nextTargetId = trashId ? Action::kForGood : 0;
}

// A mail outlives a label that is deleted, and goes from another of its places to where the person has put
// it.
bool CActionJournal::GoesFromElsewhere(Action& action) {
    const int wantedId = action.GetDestination();
    if (!action.IsLeaving() || !CEMailContentBean::IsIdOfLabelled(action.mailKey))
        return false;
    const auto goFrom = [&](int folderId, unsigned uid, int targetId) {
        action.folderId = folderId;
        action.uid = uid;
        action.targetId = targetId;
        action.nextTargetId = wantedId == targetId ? 0 : wantedId;
        action.isMoving = 0;
        m_database.SavePendingAction(action);
        return true;
    };
    if (wantedId == Action::kForGood || IsBin(wantedId)) {
        for (const auto& other : m_database.GetPendingActionsOfMail(action.mailId)) {
            if (!other->mailKey.empty() || !other->IsLeaving() || other->IsLabel())
                continue;
            m_database.ForgetPendingAction(other->recordId);
            return goFrom(other->folderId, other->uid, other->targetId);
        }
        return false;
    }
    const auto mail = m_database.GetEMailContent(action.mailId);
    if (!mail.IsValid() || !mail->FindLink(wantedId, 0).IsValid())
        return false;
    for (const auto& link : mail->GetLinks()) {
        if (link->GetUID() == 0 || link->folderId == action.folderId || IsBin(link->folderId))
            continue;
        action.mailKey.clear();
        action.read = action.starred = Action::kNotSet; // noted for that place, too
        return goFrom(-link->folderId, link->GetUID(), wantedId);
    }
    return false;
}

void CActionJournal::AddLabel(mail_ptr& mail, int labelId, int placeId, unsigned uid) {
    mail->AddLink(m_database.CreateFolderLinkItem(mail->contentid, labelId, 0));
    CountUnread(mail, labelId);
    Action label;
    label.mailId = mail->contentid;
    label.folderId = -placeId;
    label.uid = uid;
    label.targetId = labelId;
    label.since = static_cast<int>(TimeHelper::Now());
    m_database.SavePendingAction(label);
}

void CActionJournal::LabelWhereItLies(const Action& mail) {
    for (const auto& noted : m_database.GetPendingActionsOfMail(mail.mailId)) {
        Action& label = *noted.GetBean();
        if (!label.IsLabel() || label.uid != 0)
            continue;
        if (mail.uid == 0) {
            EndLabel(label);
        } else {
            label.folderId = -mail.folderId;
            label.uid = mail.uid;
            m_database.SavePendingAction(label);
        }
    }
}

void CActionJournal::OnLabelled(Action& label, unsigned newUid) {
    const auto mail = m_database.GetEMailContent(label.mailId);
    if (label.nextTargetId == 0 || !mail.IsValid())
        return EndLabel(label, newUid);
    label.mailKey = mail->uniqueId; // the person has moved it on from there meanwhile
    OnMoved(label, newUid);
}

// Without a UID a synchronisation brings the label, if the server has it.
void CActionJournal::EndLabel(const Action& label, unsigned uid) {
    m_database.ForgetPendingAction(label.recordId);
    auto mail = m_database.GetEMailContent(label.mailId);
    const auto awaited = mail.IsValid() ? mail->FindLink(label.GetDestination(), 0) : link_ptr();
    if (!awaited.IsValid())
        return;
    if (uid != 0 && !m_database.QueryEMailLinkItemByFolderAndUID(label.targetId, uid).IsValid())
        PlaceIn(mail, awaited, label.targetId, uid);
    else
        m_task.SyncDeleteLinksImpl({awaited});
}

// Of the mails that lie in the folder, and when it is gone, also of those that are on their way there.
void CActionJournal::EndLabelsFrom(int folderId, bool isGone) {
    for (const auto& label : m_database.GetPendingActions(-folderId))
        if (label->folderId == -folderId && (isGone || label->uid != 0))
            EndLabel(*label.GetBean());
}

} // namespace Varnu::PluginNS
