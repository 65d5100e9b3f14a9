#include "Postwerk/email/sync/action/ActionJournal.h"

#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/sync/action/PendingChanges.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;
using Action = CPendingActionBean;

namespace {

constexpr int kPatience = 60;                  // seconds, for a mail that the server has moved
constexpr int kPatienceForSent = 24 * 60 * 60; // its copy is still to come
const std::string kMovedId = "moved.";
constexpr unsigned kNoMailsDate = 1;
// Also when its upper half is cut off, as for the mail layer.
constexpr unsigned long long kNoServersNumbering = (1ULL << 33) - 1;

std::string PlaceId(int folderId, unsigned uid) {
    return std::to_string(folderId) + "." + std::to_string(uid);
}

// One that another program had moved on its way may be awaited from two places.
bool HasCome(CEMailContentBean& mail, int folderId) {
    return std::ranges::any_of(
        mail.GetLinks(), [&](const auto& link) { return link->folderId == folderId && link->GetUID() != 0; });
}

// That the mail gets the label of the target beside its place. The note names that place by a negative id, so
// that nobody takes it for a note of the mail there. It has no UID until the mail has arrived.
bool IsLabel(const Action& action) {
    return action.folderId < 0;
}

// One of the command's folders has gone since it was asked, and the mail goes from or to another.
bool IsOfAnother(const Action& action, const server_command_t& command) {
    return std::abs(action.folderId) != command.folderId ||
           (IsLabel(action) && action.targetId != command.targetId);
}

// What comes first: a mail that may have been moved already has no other UID to be named by, and its marks go
// with it.
server_command_t CommandFor(const Action& action) {
    server_command_t command;
    command.folderId = std::abs(action.folderId);
    if (IsLabel(action)) {
        command.kind = server_command_t::Label;
        command.targetId = action.targetId;
    } else if (!action.isMoving && action.read != Action::kNotSet) {
        command.kind = server_command_t::Read;
        command.isOn = action.read != 0;
    } else if (!action.isMoving && action.starred != Action::kNotSet) {
        command.kind = server_command_t::Star;
        command.isOn = action.starred != 0;
    } else if (action.targetId == Action::kForGood) {
        command.kind = server_command_t::Delete;
    } else {
        command.kind = server_command_t::Move;
        command.targetId = action.targetId;
    }
    return command;
}

int& MarkIn(Action& action, mail_flag_t mark) {
    return mark == kMailRead ? action.read : action.starred;
}

bool SetMark(CEMailContentBean& mail, mail_flag_t mark, bool isOn) {
    return mark == kMailRead ? mail.SetReaded(isOn) : mail.SetStarred(isOn);
}

void Stay(Action& action) {
    action.targetId = action.nextTargetId = action.isMoving = 0;
}

} // namespace

bool server_command_t::IsLike(const server_command_t& other) const {
    return std::tie(kind, isOn, folderId, targetId) ==
           std::tie(other.kind, other.isOn, other.folderId, other.targetId);
}

Action CActionJournal::NoteFor(CEMailContentBean& mail, const CEMailFolderLinkBean& link) {
    if (link.GetUID() != 0) {
        if (const auto noted = m_database.GetPendingAction(link.folderId, link.GetUID()); noted.IsValid())
            return *noted.GetBean();
    } else {
        Action found; // of several that go together, the one with the key
        for (const auto& noted : m_database.GetPendingActionsOfMail(mail.contentid))
            if (noted->GetDestination() == link.folderId && (noted->uid == 0 || noted->IsLeaving()) &&
                (found.recordId == 0 || (found.mailKey.empty() && !noted->mailKey.empty())))
                found = *noted.GetBean();
        if (found.recordId != 0)
            return found;
    }
    Action action;
    action.mailId = mail.contentid;
    const bool isPlace =
        mail.uniqueId.starts_with(kMovedId) || mail.uniqueId == PlaceId(link.folderId, link.GetUID());
    action.mailKey = isPlace ? LooksOfMail(mail.m_messageID, mail.m_subject, mail.serverdate) : mail.uniqueId;
    action.folderId = link.folderId;
    action.uid = link.GetUID();
    action.mailDate = action.uid ? mail.serverdate : 0;
    action.since = static_cast<int>(TimeHelper::Now());
    return action;
}

void CActionJournal::Mark(int mailId, mail_flag_t mark, bool isOn) {
    auto mail = m_database.GetEMailContent(mailId);
    if (!mail.IsValid() || !SetMark(*mail.GetBean(), mark, isOn))
        return;
    m_task.SaveFlags(mail, mark == kMailRead);
    for (const auto& link : mail->GetLinks()) {
        Action action = NoteFor(*mail.GetBean(), *link.GetBean());
        MarkIn(action, mark) = isOn;
        m_database.SavePendingAction(action);
    }
    // What is noted for a label that the mail has lost here since.
    for (const auto& noted : m_database.GetPendingActionsOfMail(mailId)) {
        int& wanted = MarkIn(*noted.GetBean(), mark);
        if (wanted != Action::kNotSet && std::exchange(wanted, isOn) != isOn)
            m_database.SavePendingAction(*noted.GetBean());
    }
}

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

bool CActionJournal::IsOnServer(int linkId) const {
    const auto link = m_database.GetEMailLink(linkId);
    return link.IsValid() && link->GetUID() != 0;
}

bool CActionJournal::IsBin(int folderId) {
    const auto folder = m_database.GetFolder(folderId);
    return folder.IsValid() && (folder->m_folderType == folder_trash || folder->m_folderType == folder_junk);
}

bool CActionJournal::IsJunk(int folderId) {
    const auto folder = m_database.GetFolder(folderId);
    return folder.IsValid() && folder->m_folderType == folder_junk;
}

// Where folders are labels, a mail leaves such a one only for the trash or spam.
bool CActionJournal::HoldsAll(int folderId) {
    const auto folder = m_database.GetFolder(folderId);
    return folder.IsValid() && folder->m_folderType == folder_allmail;
}

bool CActionJournal::IsPersonsOwn(int folderId) {
    const auto folder = m_database.GetFolder(folderId);
    return folder.IsValid() &&
           (folder->m_folderType == folder_normal || folder->m_folderType == folder_inbox);
}

void CActionJournal::Move(int linkId, int toFolderId) {
    const link_list links = GetMeantLinks(linkId, toFolderId);
    bool isNoted = false;
    for (const link_ptr& link : links) {
        auto mail = link->GetEMail();
        if (link->folderId == toFolderId)
            continue;
        if (mail->HasLabels() && link->GetUID() != 0 && !IsBin(toFolderId) && HoldsAll(link->folderId)) {
            if (!mail->HasLinkTo(toFolderId))
                AddLabel(mail, toFolderId, link->folderId, link->GetUID());
            continue;
        }
        Action action = NoteFor(*mail.GetBean(), *link.GetBean());
        if (IsLabel(action) && IsBin(toFolderId)) {
            EndLabel(action);
            continue;
        }
        if (std::exchange(isNoted, true)) // by the first of them the mail is known again
            action.mailKey.clear();
        const bool comesBack = IsBin(link->folderId) && !IsBin(toFolderId);
        const bool canStay = comesBack && !action.isMoving && !IsBin(action.folderId);
        if (canStay && IsPersonsOwn(toFolderId) && IsLeavingFrom(toFolderId, *mail.GetBean()))
            toFolderId = action.folderId; // it keeps this label, too
        if (action.isMoving) {
            action.nextTargetId = toFolderId == action.targetId ? 0 : toFolderId;
        } else {
            action.targetId = toFolderId == action.folderId ? 0 : toFolderId;
            action.nextTargetId = 0;
        }
        m_database.SavePendingAction(action);
        PlaceIn(mail, link, toFolderId, action.IsLeaving() ? 0 : action.uid);
        if (!action.IsLeaving())
            LookAgain(action);
        if (canStay)
            KeepOtherLabels(mail);
        else if (comesBack)
            PutOtherLabelsBack(mail, toFolderId);
    }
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
        if (!other.mailKey.empty() || other.isMoving || !other.IsLeaving() || IsLabel(other))
            continue;
        BringBack(mail, other);
        Stay(other);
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
        if (!other.mailKey.empty() || !other.IsLeaving() || IsLabel(other))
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
        if (!IsLabel(label) || label.uid != 0)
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

// To delete a mail from a label only takes the label off.
void CActionJournal::LeaveForGood(Action& action, bool hasLabels) {
    const int trashId = hasLabels && !IsBin(action.folderId) ? m_database.GetTrashFolderId() : 0;
    action.targetId = trashId ? trashId : Action::kForGood;
    action.nextTargetId = trashId ? Action::kForGood : 0;
}

void CActionJournal::Delete(int linkId) {
    const link_list links = GetMeantLinks(linkId, Action::kForGood);
    bool isNoted = false;
    for (const link_ptr& link : links) {
        const auto mail = link->GetEMail();
        Action action = NoteFor(*mail.GetBean(), *link.GetBean());
        if (IsLabel(action)) {
            EndLabel(action);
            continue;
        }
        if (std::exchange(isNoted, true)) // by the first of them the mail is known again
            action.mailKey.clear();
        if (action.isMoving)
            action.nextTargetId = Action::kForGood;
        else
            LeaveForGood(action, mail->HasLabels());
        action.read = action.starred = Action::kNotSet;
        m_database.SavePendingAction(action);
    }
    m_task.SyncDeleteLinksImpl(links);
}

// A mail that only its place tells from others gets an id of its own while it has none.
void CActionJournal::PlaceIn(mail_ptr& mail, link_ptr link, int folderId, unsigned uid) {
    const int formerId = link->folderId;
    const std::string formerPlace = PlaceId(formerId, link->GetUID());
    if (formerId == folderId) {
        link->emailUID = static_cast<int>(uid);
        link.Update();
    } else if (uid == 0 && mail->HasLabels() && mail->HasLinkTo(folderId)) {
        return m_task.SyncDeleteLinksImpl({link});
    } else {
        mail->MoveLocalLink(link, folderId, uid);
        if (IsJunk(folderId))
            m_task.PutInvitationsInJunk(mail->contentid);
        else if (IsBin(formerId) && !IsBin(folderId)) // from Junk perhaps by way of the trash
            m_task.TakeInvitationsFromJunk(mail->contentid, IsJunk(formerId));
        if (!mail->IsReaded()) {
            m_task.SyncUpdateUnseenFolderInfo(formerId);
            m_task.SyncUpdateUnseenFolderInfo(folderId);
        }
    }
    if (mail->uniqueId == formerPlace || mail->uniqueId.starts_with(kMovedId)) {
        mail->uniqueId = uid ? PlaceId(folderId, uid) : kMovedId + UUIDHelper::RandomOne();
        mail.Update();
    }
}

server_command_t CActionJournal::GetNext(int mostMails, int afterId, int sample) {
    constexpr int kSampled = 1000, kStride = 617;
    for (;;) {
        auto actions =
            m_database.GetNextPendingActions(sample ? std::max(mostMails, kSampled) : mostMails, afterId);
        if (actions.empty())
            return {};
        server_command_t command = CommandFor(*actions.front().GetBean());
        std::erase_if(actions,
                      [&](const auto& action) { return !CommandFor(*action.GetBean()).IsLike(command); });
        const auto count = std::min<std::ptrdiff_t>(std::ssize(actions), mostMails);
        const auto first = actions.begin() + sample * kStride % (std::ssize(actions) - count + 1);
        for (const auto& action : std::ranges::subrange(first, first + count)) {
            command.actionIds.push_back(action->recordId);
            command.uids.push_back(action->uid);
            command.hasWaited |= TimeHelper::Now() - action->since > kPatience;
            const bool isLabel = command.kind == server_command_t::Label;
            if ((isLabel || command.kind == server_command_t::Move) && !action->isMoving) {
                if (!isLabel && action->mailKey.empty())
                    LeadTheOthers(*action.GetBean());
                action->isMoving = 1;
                m_database.SavePendingAction(*action.GetBean());
            }
            // It goes with another of its labels, or is there already.
            command.sureMails +=
                !isLabel && (action->mailKey.empty() || (CEMailContentBean::IsIdOfLabelled(action->mailKey) &&
                                                         HoldsAll(command.targetId)));
        }
        const auto folder = m_database.GetFolder(command.folderId);
        const auto target = m_database.GetFolder(command.targetId);
        if (!folder.IsValid()) { // its mails have gone with it
            ForgetAllIn(command.folderId);
        } else if (command.targetId != 0 && !target.IsValid()) {
            OnRefused(command);
        } else {
            command.folder = folder->m_folderName;
            command.target = target.IsValid() ? target->m_folderName : "";
            return command;
        }
    }
}

// A server may change the date or the Message-ID of one that is the same. A key without a blank is an id of
// another kind.
bool CActionJournal::HasOther(const server_command_t& command, const mail_records& mails) const {
    std::map<unsigned, const IEMailContent*> byUid;
    for (const auto& mail : mails)
        byUid[mail->GetUID()] = mail.get();
    return std::ranges::any_of(m_database.GetPendingActions(command.actionIds), [&](const auto& action) {
        const auto found = byUid.find(action->uid);
        const auto header = found == byUid.end() ? nullptr : found->second->GetHeader();
        const unsigned date = header ? found->second->GetInternalDate() : 0;
        return date != 0 && action->mailDate != 0 && action->mailDate != date &&
               action->mailKey.find(' ') != std::string::npos &&
               !action->mailKey.starts_with(header->GetMessageId() + " ");
    });
}

bool CActionJournal::GoesOnElsewhere(const server_command_t& command) {
    const auto actions = m_database.GetPendingActions(command.actionIds);
    const auto moved = std::ranges::count_if(
        actions, [&](const auto& action) { return IsOfAnother(*action.GetBean(), command); });
    const int sure = m_database.GetFolder(command.folderId).IsValid() ? 0 : command.sureMails;
    return moved + sure == std::ssize(command.actionIds);
}

void CActionJournal::OnDone(const server_command_t& command, const new_uids_t& newUids) {
    for (const auto& noted : m_database.GetPendingActions(command.actionIds)) {
        Action& action = *noted.GetBean();
        if (IsOfAnother(action, command))
            continue;
        if (command.kind == server_command_t::Delete) {
            m_database.ForgetPendingAction(action.recordId);
        } else if (command.kind == server_command_t::Label || command.kind == server_command_t::Move) {
            const auto found = newUids.find(action.uid);
            const unsigned newUid = found == newUids.end() ? 0 : found->second;
            command.kind == server_command_t::Move ? OnMoved(action, newUid) : OnLabelled(action, newUid);
        } else {
            int& mark = MarkIn(action, command.kind == server_command_t::Read ? kMailRead : kMailStarred);
            if (mark == command.isOn) // otherwise the person has changed it back meanwhile
                mark = Action::kNotSet;
            m_database.SavePendingAction(action);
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

void CActionJournal::OnMoved(Action& action, unsigned newUid) {
    if (action.mailKey.empty())
        return m_database.ForgetPendingAction(action.recordId);
    if (IsJunk(action.folderId) && !IsBin(action.targetId))
        m_task.FetchInvitations();
    action.folderId = action.targetId;
    const int nextId = action.nextTargetId;
    Stay(action);
    action.targetId = nextId == action.folderId ? 0 : nextId;
    if (nextId == Action::kForGood)
        LeaveForGood(action, CEMailContentBean::IsIdOfLabelled(action.mailKey));
    action.uid = newUid ? newUid : FindUid(action);
    action.mailDate = 0;
    action.since = static_cast<int>(TimeHelper::Now());
    if (action.uid != 0) { // a synchronisation may have been faster than the answer
        const auto here = m_database.QueryEMailLinkItemByFolderAndUID(action.folderId, action.uid);
        auto mail = m_database.GetEMailContent(action.mailId);
        const auto waiting = mail.IsValid() ? mail->FindLink(action.folderId, 0) : link_ptr();
        if (here.IsValid() && (waiting.IsValid() || action.IsLeaving()))
            m_task.SyncDeleteLinksImpl({waiting.IsValid() ? waiting : here});
        else if (waiting.IsValid())
            PlaceIn(mail, waiting, action.folderId, action.uid);
    }
    m_database.SavePendingAction(action);
    if (!action.IsLeaving())
        LabelWhereItLies(action);
}

// 0 while a mail is awaited there.
unsigned CActionJournal::FindUid(const Action& action) {
    unsigned uid = 0;
    for (const auto& link : m_database.GetEMailLinkList(action.mailId)) {
        if (link->folderId == action.folderId && link->GetUID() == 0)
            return 0;
        if (link->folderId == action.folderId)
            uid = link->GetUID();
    }
    const auto copy = m_database.GetEMailByUniqueIdAndFolder(action.folderId, action.mailKey);
    return uid || !copy.IsValid() ? uid : copy->GetUID();
}

void CActionJournal::OnRefused(const server_command_t& command) {
    for (const auto& noted : m_database.GetPendingActions(command.actionIds)) {
        Action& action = *noted.GetBean();
        if (IsOfAnother(action, command))
            continue;
        auto mail = m_database.GetEMailContent(action.mailId);
        if (command.kind == server_command_t::Delete) {
            m_database.ForgetPendingAction(action.recordId);
        } else if (command.kind == server_command_t::Label) {
            EndLabel(action);
        } else if (command.kind == server_command_t::Move) {
            if (mail.IsValid())
                BringBack(mail, action);
            Stay(action);
            m_database.SavePendingAction(action);
        } else {
            const mail_flag_t mark = command.kind == server_command_t::Read ? kMailRead : kMailStarred;
            if (std::exchange(MarkIn(action, mark), Action::kNotSet) == command.isOn && mail.IsValid() &&
                SetMark(*mail.GetBean(), mark, !command.isOn))
                m_task.SaveFlags(mail, mark == kMailRead);
            m_database.SavePendingAction(action);
        }
    }
}

// While a mail was on its way from there, nothing that the server told of its old place was kept.
void CActionJournal::LookAgain(const Action& action) {
    const auto folder = m_database.GetFolder(action.folderId);
    if (folder.IsValid() && action.uid != 0)
        m_task.AfterCommit([context = m_database.GetContext(), name = folder->m_folderName,
                            uid = action.uid] { IEMailOneSolution::Of(context)->TellAgain(name, {uid}); });
}

void CActionJournal::BringBack(mail_ptr& mail, const Action& action) {
    LookAgain(action);
    const link_ptr moved = mail->FindLink(action.GetDestination(), 0);
    if (moved.IsValid())
        return PlaceIn(mail, moved, action.folderId, action.uid);
    // One of several labels that went together.
    if (!mail->FindLink(action.folderId, action.uid).IsValid())
        mail->AddLink(m_database.CreateFolderLinkItem(mail->contentid, action.folderId, action.uid));
    CountUnread(mail, action.folderId);
}

void CActionJournal::CountUnread(const mail_ptr& mail, int folderId) {
    m_task.SyncUpdateUnseenFolderInfo(folderId);
    if (auto sender = m_database.GetPureEMailAddress(mail->fromaddressId); sender.IsValid()) {
        sender->m_unseencount = m_database.GetUnseenCountForFrom(sender->addressid);
        sender.Update();
    }
}

// Of the mails that lie in the folder, and when it is gone, also of those that are on their way there.
void CActionJournal::EndLabelsFrom(int folderId, bool isGone) {
    for (const auto& label : m_database.GetPendingActions(-folderId))
        if (label->folderId == -folderId && (isGone || label->uid != 0))
            EndLabel(*label.GetBean());
}

// Nothing can be done with it any more.
void CActionJournal::Forget(const Action& action) {
    m_database.ForgetPendingAction(action.recordId);
    const auto mail = m_database.GetEMailContent(action.mailId);
    const auto moved =
        mail.IsValid() && action.IsLeaving() ? mail->FindLink(action.GetDestination(), 0) : link_ptr();
    if (moved.IsValid())
        m_task.SyncDeleteLinksImpl({moved});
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
            if (!other->mailKey.empty() || !other->IsLeaving() || IsLabel(*other.GetBean()))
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
    Stay(action);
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
        if (IsLabel(*action.GetBean()) && action->GetDestination() != folderId) {
            action->targetId = action->GetDestination(); // the person has moved it on from there meanwhile
            action->nextTargetId = action->isMoving = 0;
            m_database.SavePendingAction(*action.GetBean());
        } else if (action->folderId == folderId || IsLabel(*action.GetBean())) {
            m_database.ForgetPendingAction(action->recordId);
        } else if (mail.IsValid()) {
            BringBack(mail, *action.GetBean());
            Stay(*action.GetBean());
            m_database.SavePendingAction(*action.GetBean());
        }
    }
    m_task.SyncDeleteLinksImpl(m_database.GetLinksWithoutUid(folderId));
}

} // namespace Varnu::PluginNS
