/*
 * Keeps stored mails and a journal of pending notes in step. A person's wish changes the stored
 * links and marks at once, while the note keeps the folder and UID under which the server still
 * knows the mail. GetNext() bundles like notes into one command and flags a move or label as under
 * way. The answer returns through OnDone() or OnRefused(), which read the notes again by id, since
 * a person may have changed their mind meanwhile. While isMoving is set, a further destination
 * waits in nextTargetId, and marks wait until the mail has arrived.
 */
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

// Folder 5 and UID 42 give "5.42". The dot keeps pairs such as 1 and 23 apart from 12 and 3.
std::string PlaceId(int folderId, unsigned uid) {
    return std::to_string(folderId) + "." + std::to_string(uid);
}

// One of the command's folders has gone since it was asked, and the mail goes from or to another.
bool IsOfAnother(const Action& action, const server_command_t& command) {
    // The sign of folderId plays no part here, just as in CommandFor(). The target counts for
    // labels alone: a move whose note has got another target still belongs to its command.
    return std::abs(action.folderId) != command.folderId ||
           (action.IsLabel() && action.targetId != command.targetId);
}

// What comes first: a mail that may have been moved already has no other UID to be named by, and its marks go
// with it.
server_command_t CommandFor(const Action& action) {
    server_command_t command;
    command.folderId = std::abs(action.folderId);
    if (action.IsLabel()) {
        command.kind = server_command_t::Label;
        command.targetId = action.targetId;
    } else if (!action.isMoving && action.read != Action::kNotSet) {
        // Marks go before a move that hasn't started, while the UID in the note is still good.
        // With isMoving set, both mark branches are passed over and the move itself is asked
        // again. The marks follow once OnMoved() has stored the new place.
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

// Gives a reference, so that callers can compare and replace the wish in one step. Any mark but
// kMailRead is taken for the star.
int& MarkIn(Action& action, mail_flag_t mark) {
    return mark == kMailRead ? action.read : action.starred;
}

// The result decides what follows: on false Mark() notes nothing, and OnRefused() doesn't save the
// mail.
bool SetMark(CEMailContentBean& mail, mail_flag_t mark, bool isOn) {
    return mark == kMailRead ? mail.SetReaded(isOn) : mail.SetStarred(isOn);
}

} // namespace

// Compares just the fields that CommandFor() sets. The folder names, ids and UIDs are filled in by
// GetNext() after the notes have been grouped.
bool server_command_t::IsLike(const server_command_t& other) const {
    return std::tie(kind, isOn, folderId, targetId) ==
           std::tie(other.kind, other.isOn, other.folderId, other.targetId);
}

// Looks for an existing note first, so that a second wish for the same copy changes that note and
// doesn't add a rival. A new note is only built here; the caller has to save it.
Action CActionJournal::NoteFor(CEMailContentBean& mail, const CEMailFolderLinkBean& link) {
    if (link.GetUID() != 0) {
        if (const auto noted = m_database.GetPendingAction(link.folderId, link.GetUID()); noted.IsValid())
            return *noted.GetBean();
    } else {
        // Without a UID the copy can't be looked up by place. It is matched by where its note will
        // bring it: a note counts if its destination is this folder and it is still leaving or has
        // no UID yet.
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
    // An id made from a place, or one that begins with kMovedId, changes when the mail moves, so
    // it couldn't find the mail again. The note then gets a key made from the Message-ID, subject
    // and date.
    const bool isPlace =
        mail.uniqueId.starts_with(kMovedId) || mail.uniqueId == PlaceId(link.folderId, link.GetUID());
    action.mailKey = isPlace ? LooksOfMail(mail.m_messageID, mail.m_subject, mail.serverdate) : mail.uniqueId;
    action.folderId = link.folderId;
    action.uid = link.GetUID();
    action.mailDate = action.uid ? mail.serverdate : 0;
    action.since = static_cast<int>(TimeHelper::Now());
    return action;
}

// Stores the mark, then notes it for each copy, because the server is asked by folder and UID. A
// mail that is gone or already marked so ends it before anything is noted.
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
        // The notes saved just above already hold isOn and are passed over, as are those without a
        // wish for this mark. Only one that still wants the opposite is turned round and saved.
        int& wanted = MarkIn(*noted.GetBean(), mark);
        if (wanted != Action::kNotSet && std::exchange(wanted, isOn) != isOn)
            m_database.SavePendingAction(*noted.GetBean());
    }
}

// False also for a mail that was placed in the folder here while its move there is unanswered,
// since such a link has UID 0.
bool CActionJournal::IsOnServer(int linkId) const {
    const auto link = m_database.GetEMailLink(linkId);
    return link.IsValid() && link->GetUID() != 0;
}

bool CActionJournal::IsBin(int folderId) {
    const auto folder = m_database.GetFolder(folderId);
    return folder.IsValid() && IsBinType(folder->m_folderType);
}

// A folder that no longer exists counts as an ordinary one, so callers needn't check for it.
int CActionJournal::KindOf(int folderId) {
    const auto folder = m_database.GetFolder(folderId);
    return folder.IsValid() ? folder->GetKind() : folder_normal;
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

// Changes the note first and then the stored link of each copy that is meant. The note's folderId
// stays the place on the server, so moves made before the server was asked melt into one: from 5
// to 7 and on to 8 is sent as 5 to 8.
void CActionJournal::Move(int linkId, int toFolderId) {
    const link_list links = GetMeantLinks(linkId, toFolderId);
    bool isNoted = false;
    for (const link_ptr& link : links) {
        auto mail = link->GetEMail();
        if (link->folderId == toFolderId)
            continue;
        // A mail on the server in the folder that holds all doesn't leave it for an ordinary
        // folder. It gets a further label there, and its link stays.
        if (mail->HasLabels() && link->GetUID() != 0 && !IsBin(toFolderId) && HoldsAll(link->folderId)) {
            if (!mail->HasLinkTo(toFolderId))
                AddLabel(mail, toFolderId, link->folderId, link->GetUID());
            continue;
        }
        Action action = NoteFor(*mail.GetBean(), *link.GetBean());
        // What is noted is only a label to be added, and that has no sense for a mail going to the
        // bin. The note is ended, not turned into a move.
        if (action.IsLabel() && IsBin(toFolderId)) {
            EndLabel(action);
            continue;
        }
        // Just one note keeps the key. An empty key marks the others as going along with it:
        // GetNext() counts them as sure, and OnMoved() forgets them on arrival.
        if (std::exchange(isNoted, true)) // by the first of them the mail is known again
            action.mailKey.clear();
        const bool comesBack = IsBin(link->folderId) && !IsBin(toFolderId);
        // The server hasn't been asked yet and still has the mail outside the bin, so nothing
        // needs to be fetched back. With folder 5 noted and the bin as target, a move back to 5
        // leaves no move to send.
        const bool canStay = comesBack && !action.isMoving && !IsBin(action.folderId);
        if (canStay && IsPersonsOwn(toFolderId) && IsLeavingFrom(toFolderId, *mail.GetBean()))
            toFolderId = action.folderId; // it keeps this label, too
        // A move under way can't be redirected. Going from 5 to 7, a wish for 9 is kept as
        // nextTargetId 9, and a wish for 7 again clears it to 0. Before the server is asked,
        // targetId itself is replaced, and 0 means that the mail stays.
        if (action.isMoving) {
            action.nextTargetId = toFolderId == action.targetId ? 0 : toFolderId;
        } else {
            action.targetId = toFolderId == action.folderId ? 0 : toFolderId;
            action.nextTargetId = 0;
        }
        m_database.SavePendingAction(action);
        // A leaving mail gets UID 0, because its UID in the new folder isn't known until the
        // server has answered. One that stays gets its old UID back.
        PlaceIn(mail, link, toFolderId, action.IsLeaving() ? 0 : action.uid);
        if (!action.IsLeaving())
            LookAgain(action);
        if (canStay)
            KeepOtherLabels(mail);
        else if (comesBack)
            PutOtherLabelsBack(mail, toFolderId);
    }
}

// Notes the deletion for each copy and removes the links only after the loop, since the notes are
// made from them. A label that was still to be added is just ended.
void CActionJournal::Delete(int linkId) {
    const link_list links = GetMeantLinks(linkId, Action::kForGood);
    bool isNoted = false;
    for (const link_ptr& link : links) {
        const auto mail = link->GetEMail();
        Action action = NoteFor(*mail.GetBean(), *link.GetBean());
        if (action.IsLabel()) {
            EndLabel(action);
            continue;
        }
        if (std::exchange(isNoted, true)) // by the first of them the mail is known again
            action.mailKey.clear();
        // A mail on its way can't be deleted under its old UID. The wish waits in nextTargetId,
        // and OnMoved() turns it into a deletion from the new folder.
        if (action.isMoving)
            action.nextTargetId = Action::kForGood;
        else
            LeaveForGood(action, mail->HasLabels());
        // Marks on a mail that is to be deleted would only cost commands, and CommandFor() would
        // send them before the deletion.
        action.read = action.starred = Action::kNotSet;
        m_database.SavePendingAction(action);
    }
    m_task.SyncDeleteLinksImpl(links);
}

// A mail that only its place tells from others gets an id of its own while it has none.
void CActionJournal::PlaceIn(mail_ptr& mail, link_ptr link, int folderId, unsigned uid) {
    const int formerId = link->folderId;
    // Taken before the link changes, as the comparison at the end needs the old place.
    const std::string formerPlace = PlaceId(formerId, link->GetUID());
    if (formerId == folderId) {
        link->emailUID = static_cast<int>(uid);
        // Where the mail already has a link to that folder, this one is dropped, so that two don't
        // stand for the same label. BringBack() creates it again if the server refuses.
        link.Update();
    } else if (uid == 0 && mail->HasLabels() && mail->HasLinkTo(folderId)) {
        return m_task.SyncDeleteLinksImpl({link});
    } else {
        mail->MoveLocalLink(link, folderId, uid);
        const int formerKind = KindOf(formerId), kind = KindOf(folderId);
        if (kind == folder_junk)
            m_task.PutInvitationsInJunk(mail->contentid);
        else if (IsBinType(formerKind) && !IsBinType(kind)) // from Junk perhaps by way of the trash
            m_task.TakeInvitationsFromJunk(mail->contentid, formerKind == folder_junk);
        if (formerKind == folder_junk && !IsBinType(kind))
            m_task.JoinConversation(mail->contentid);
        // A read mail changes no unread count. For an unread one both folders are counted anew, as
        // it leaves one and enters the other.
        if (!mail->IsReaded()) {
            m_task.SyncUpdateUnseenFolderInfo(formerId);
            m_task.SyncUpdateUnseenFolderInfo(folderId);
        }
    }
    // Only an id that came from a place is replaced. "5.42" becomes kMovedId and a random part
    // while the UID in folder 7 is unknown, and "7.310" once that UID is 310. Any other id stays
    // as it is.
    if (mail->uniqueId == formerPlace || mail->uniqueId.starts_with(kMovedId)) {
        mail->uniqueId = uid ? PlaceId(folderId, uid) : kMovedId + UUIDHelper::RandomOne();
        mail.Update();
    }
}

// The first note behind afterId decides the command, and the others fetched with it join only if
// they are alike. If a folder is gone, its notes are dealt with here and the search starts again,
// so a command that is returned names existing folders. An empty journal gives kind None.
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
        // Moves the window by a stride, so that samples start at different places. With 1000 like
        // notes and 10 mails, the divisor is 991: sample 1 starts at 617 and sample 2 at 1234 %
        // 991 = 243. Sample 0 starts at the front. The rest is at most size minus count, so the
        // window can't run past the end.
        const auto first = actions.begin() + sample * kStride % (std::ssize(actions) - count + 1);
        for (const auto& action : std::ranges::subrange(first, first + count)) {
            command.actionIds.push_back(action->recordId);
            command.uids.push_back(action->uid);
            // One note older than kPatience is enough to set this for the whole command.
            command.hasWaited |= TimeHelper::Now() - action->since > kPatience;
            const bool isLabel = command.kind == server_command_t::Label;
            if ((isLabel || command.kind == server_command_t::Move) && !action->isMoving) {
                if (!isLabel && action->mailKey.empty())
                    LeadTheOthers(*action.GetBean());
                // Saved before the command is handed out. From then on Move() and Delete() leave
                // targetId alone, and a repeated GetNext() still gives the move, since the mail
                // may already have gone.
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
            // Read, Star and Delete have targetId 0 and skip this. For a missing target, the same
            // undoing is used as for a refusal by the server.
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
    // Compares by UID what the server sent with what was noted. A mail counts as another only if
    // both dates are known and differ, the key has a blank, and it doesn't begin with the server's
    // Message-ID. A UID that the server didn't return proves nothing and is passed over.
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
    // The sure mails were counted when the command was made and matter only if its folder is gone.
    // Of 5 mails, 3 whose notes name another folder and 2 sure ones make 5, which gives true.
    // While the folder exists the 2 count as 0, and 3 isn't enough.
    const int sure = m_database.GetFolder(command.folderId).IsValid() ? 0 : command.sureMails;
    return moved + sure == std::ssize(command.actionIds);
}

// Notes that now belong to another folder are left for a later command. For the rest, only what
// this command asked is settled, so wishes that came meanwhile stay noted.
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
            // Asked to mark as read, with the person having chosen unread since, the note holds 0
            // against isOn 1. It is kept, and the next command sends the 0.
            if (mark == command.isOn) // otherwise the person has changed it back meanwhile
                mark = Action::kNotSet;
            m_database.SavePendingAction(action);
        }
    }
}

// Makes the place reached the note's new starting point and the waiting wish its target. From 5 to
// 7 with 9 waiting becomes 7 to 9; with nothing waiting, targetId is 0 and the mail rests in 7.
void CActionJournal::OnMoved(Action& action, unsigned newUid) {
    if (action.mailKey.empty())
        return m_database.ForgetPendingAction(action.recordId);
    // Has to come before folderId is overwritten, since it compares the old folder with the new
    // one.
    if (KindOf(action.folderId) == folder_junk && !IsBinType(KindOf(action.targetId)))
        m_task.FetchInvitations();
    action.folderId = action.targetId;
    const int nextId = action.nextTargetId;
    action.Stay();
    action.targetId = nextId == action.folderId ? 0 : nextId;
    if (nextId == Action::kForGood)
        LeaveForGood(action, CEMailContentBean::IsIdOfLabelled(action.mailKey));
    action.uid = newUid ? newUid : FindUid(action);
    // The date belonged to the copy in the old folder. With 0, HasOther() doesn't compare it, and
    // the time of waiting starts anew below.
    action.mailDate = 0;
    action.since = static_cast<int>(TimeHelper::Now());
    if (action.uid != 0) { // a synchronisation may have been faster than the answer
        const auto here = m_database.QueryEMailLinkItemByFolderAndUID(action.folderId, action.uid);
        auto mail = m_database.GetEMailContent(action.mailId);
        const auto waiting = mail.IsValid() ? mail->FindLink(action.folderId, 0) : link_ptr();
        // Two links would show the mail twice, so the waiting one goes and the synchronised one
        // stays. If none waits but the mail is to leave again, the person has already moved it on,
        // and the synchronised link goes. With only a waiting link, that one gets the UID.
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
    // A link with UID 0 in the folder means that the mail is still to come, and overrides other
    // links there. Otherwise the UID of the mail's own link is taken, and failing that, the one of
    // a copy with the same key.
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
            // BringBack() looks for the mail at the note's destination, so it runs before Stay()
            // changes the note. A mail that is no longer stored has only its note settled.
            if (mail.IsValid())
                BringBack(mail, action);
            action.Stay();
            m_database.SavePendingAction(action);
        } else {
            const mail_flag_t mark = command.kind == server_command_t::Read ? kMailRead : kMailStarred;
            // The stored mark is turned back only if the note still wants what was refused. If the
            // person has changed it back meanwhile, the mail already shows what the server has,
            // and clearing the note is enough.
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
    // Runs after the commit, when this journal and the note may be gone, so the context, name and
    // UID are captured by value. Without a UID there is nothing to ask for.
    if (folder.IsValid() && action.uid != 0)
        m_task.AfterCommit([context = m_database.GetContext(), name = folder->m_folderName,
                            uid = action.uid] { IEMailOneSolution::Of(context)->TellAgain(name, {uid}); });
}

// Normally the link waiting at the destination is put back under its old UID. PlaceIn() may have
// dropped it because the mail was there already; then a link is created, unless one with that UID
// exists.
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

// Counts the sender's unread mails anew as well. A sender who isn't stored is skipped.
void CActionJournal::CountUnread(const mail_ptr& mail, int folderId) {
    m_task.SyncUpdateUnseenFolderInfo(folderId);
    if (auto sender = m_database.GetPureEMailAddress(mail->fromaddressId); sender.IsValid()) {
        sender->m_unseencount = m_database.GetUnseenCountForFrom(sender->addressid);
        sender.Update();
    }
}

} // namespace Varnu::PluginNS
