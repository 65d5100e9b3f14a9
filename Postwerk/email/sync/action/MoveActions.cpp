// Moving and deleting. The store is changed at once, and CActionDelivery tells the server.
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/sync/action/ActionTexts.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/sync/connection/EMailLogic.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/sync/writer/Outcome.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/ProcessingForm.h"

#include <algorithm>

namespace Varnu::PluginNS {

namespace {

using EMailNS::id_set_t;

// Ten mails still count as few: their window closes 100 ms after the outcome, that of eleven mails
// after 2000 ms.
constexpr std::size_t kFewMails = 10;
constexpr int kShortShowing = 100, kLongShowing = 2000; // milliseconds

// A small window shows the text as well. Gives what closes it, also when it is dropped, and says when the
// store could not be changed.
IEMailSyncToDbLoopAction::result_t ShowWork(const action_texts_t& texts, std::size_t mailCount) {
    UI::EMailActionMessagePanel::DisplayEMailActionError(LangUtils::GetMText(texts.start));
    // Held weakly, so that this code doesn't keep the window alive: if it is gone before the
    // delayed close runs, lock() gives null and nothing happens.
    const boost::weak_ptr<CProcessingForm> window =
        IProcessingFormAction::ShowMsg(LangUtils::GetMText(texts.start));
    const auto close = [window] {
        if (const auto form = window.lock())
            form->Close();
    };
    // Only the pointer to the failure text is copied, which stays valid because it points to a
    // string literal. The delay is settled here, from the number of mails known at the start.
    const auto end = [close, failure = texts.failure,
                      delay = mailCount <= kFewMails ? kShortShowing : kLongShowing](bool isDone) {
        // Posted for success and failure alike, so the window goes away in both cases; only a
        // failure adds a text.
        UILoop::DelayPost(close, delay);
        if (!isDone)
            UI::EMailActionMessagePanel::DisplayEMailActionError(LangUtils::GetMText(failure));
    };
    return [outcome = COutcome::For(end)](bool isDone) { outcome->Tell(isDone); };
}

// Archive has its own search in FindLinksToArchive. Move and Delete share one and differ where the
// seen folder holds no copy of a mail: Move then turns to the other folders, Delete leaves the
// mail alone.
enum class Purpose { Move, Archive, Delete };

using store_t = EMailNS::IEMailDatabaseReadManager;

// Whether a mail that is seen in the folder lies there: that of the starred ones shows all folders' mails.
bool IsPlace(CEMailFolderMapping& folders, int folderId) {
    // 0 stands for no folder at all, so it is no place either.
    return folderId > 0 && folders.GetFolderType(folderId) != folder_starred;
}

// Archived, a mail leaves the folder in which it is seen, but where folders are labels only the inbox: it
// keeps the others, of which trash and spam are none. Of a conversation that is seen without its folder, the
// first of these kinds is meant that it has.
id_set_t FindLinksToArchive(store_t& store, CEMailFolderMapping& folders, const id_set_t& mailIds,
                            int folderId) {
    // The order is the priority: the map below sorts by these values and its first entry wins.
    // Reordering them changes which copies are archived.
    enum kind_t { Seen, InInbox, Filed, ThrownAway };
    const bool isPlace = IsPlace(folders, folderId);
    std::map<int, std::pair<int, bool>> mails; // the conversation, and whether the mail has labels
    for (const auto& mail : store.GetEMailContentList(mailIds))
        mails[mail->contentid] = {mail->groupid, mail->HasLabels()};
    const auto links = store.GetEMailLinkListByEmailIdList(mailIds);
    // Gathered in a pass of its own, because the links of a mail may come in any order and the
    // loop below must already know whether one of them is in Sent or Drafts.
    id_set_t ownIds; // sent mail and drafts, which nobody has filed
    for (const auto& link : links)
        if (const int type = folders.GetFolderType(link->folderId);
            type == folder_sent || type == folder_drafts)
            ownIds.insert(link->emailRecordId);
    std::map<int, std::map<kind_t, id_set_t>> byConversation;
    for (const auto& link : links) {
        const auto [groupId, hasLabels] = mails[link->emailRecordId];
        const int type = folders.GetFolderType(link->folderId);
        // Trash and spam don't count as labels even for a mail that has labels, so a mail seen
        // there can be taken out of them by archiving.
        const bool isBin = IsBinType(type), isLabel = hasLabels && !isBin;
        // This creates the conversation's entry even if no branch below adds a kind, which is why
        // emptiness is checked before begin() is used.
        auto& copies = byConversation[groupId];
        // A labelled mail seen in one of its labels fails this test, so only its copy in the inbox
        // can still be meant. With a place given, the later branches for bins and filed mail are
        // closed, and copies in folders other than this one and the inbox are ignored.
        if (isPlace && link->folderId == folderId && !isLabel)
            copies[Seen].insert(link->recordId);
        else if (type == folder_inbox)
            copies[InInbox].insert(link->recordId);
        else if (!isPlace && isBin)
            copies[ThrownAway].insert(link->recordId);
        else if (!isPlace && type == folder_normal && !isLabel)
            copies[Filed].insert(link->recordId);
        else if (!isPlace && !ownIds.contains(link->emailRecordId))
            copies[Filed]; // archived already, it stays, and so does what was thrown away
    }
    // Without a folder, a conversation with link 5 in the inbox and link 9 in the trash yields
    // {5}, as InInbox sorts before ThrownAway. If its other mail lies in the archive instead,
    // Filed exists as an empty set, comes first, and link 9 stays where it is.
    id_set_t meant;
    for (auto& [groupId, copies] : byConversation)
        if (!copies.empty())
            meant.merge(copies.begin()->second);
    return meant;
}

// The copies that a person means who sees the mails in this folder, which may be none.
id_set_t FindMeantLinks(store_t& store, CEMailFolderMapping& folders, const id_set_t& mailIds, int folderId,
                        Purpose purpose) {
    if (purpose == Purpose::Archive)
        return FindLinksToArchive(store, folders, mailIds, folderId);
    const int sentId = folders.GetFolderId(folder_sent);
    // Grouped by mail, since the fallback to other folders is decided for each mail by itself: one
    // may have a copy in the seen folder while the next has none.
    std::map<int, std::vector<std::pair<int, int>>> byMail; // folder and link
    for (const auto& link : store.GetEMailLinkListByEmailIdList(mailIds))
        byMail[link->emailRecordId].emplace_back(link->folderId, link->recordId);
    id_set_t meant;
    for (const auto& [mailId, links] : byMail) {
        // Growth of the set tells whether a copy was found. That works because a link belongs to
        // one mail, so its id can't have been inserted for an earlier one.
        const auto take = [&](const auto& isWanted) {
            const std::size_t size = meant.size();
            for (const auto& [placeId, linkId] : links)
                if (isWanted(placeId))
                    meant.insert(linkId);
            return meant.size() > size;
        };
        // The order of the conditions matters: the copy in the seen folder is taken first, and
        // only if there is none does the purpose decide. A deletion stops there with nothing, so
        // it never reaches copies that the person doesn't see.
        if (IsPlace(folders, folderId) &&
            (take([&](int id) { return id == folderId; }) || purpose == Purpose::Delete))
            continue;
        // Say a mail has link 11 in Sent, 12 in folder 7 and 13 in folder 8. Seen in 7, it gives
        // 12; seen without a folder, 12 and 13. Link 11 is taken only when the mail has no copy
        // outside Sent.
        if (!take([&](int id) { return id != sentId; }))
            take([](int) { return true; });
    }
    return meant;
}

using find_t = std::function<id_set_t(CApplicationResource&)>;
using change_t = std::function<void(IEMailSyncToDbLoopAction&, const id_set_t& linkIds)>;

// Looks for them on the write loop, too.
void ChangeLinks(const boost::shared_ptr<CEMailContext>& context, const find_t& find,
                 const change_t& change) {
    const auto work = [=] {
        // If the services are gone, neither function is called. A `done` held by the change is
        // then dropped with the task, and its outcome still closes the window.
        if (const auto services = context->AppRes())
            change(*services->EMailSyncToDbLoop(), find(*services));
    };
    EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePost(work,
                                                              EMailNS::CEMailWriteDatabaseLoop::kUrgent);
}

void ChangeMeantLinks(const boost::shared_ptr<CEMailContext>& context,
                      const CEMailActionManager::mail_ids_t& mailIds, int folderId, Purpose purpose,
                      const change_t& change) {
    // The ids are copied, because the caller's list may be gone when the task runs; as a set they
    // also lose duplicates. The search reads through the write manager here, while CanBeArchived,
    // which isn't posted to the write loop, uses the other one.
    const auto find = [=, ids = id_set_t(mailIds.begin(), mailIds.end())](CApplicationResource& services) {
        return FindMeantLinks(*services.EMailDatabaseWriteManager(), *services.EMailFolderMapping(), ids,
                              folderId, purpose);
    };
    ChangeLinks(context, find, change);
}

void Move(CApplicationResource& services, const CEMailActionManager::mail_ids_t& mailIds, int fromFolderId,
          const CEMailFolder& target, Purpose purpose) {
    const action_texts_t& texts = target.GetFolderType() == folder_trash ? kTrashTexts : kMoveTexts;
    // ShowWork runs while the capture is built, so the window appears before the task is posted.
    // The target's id is copied, as the reference to the folder may not outlive this call.
    ChangeMeantLinks(services.GetContext(), mailIds, fromFolderId, purpose,
                     [toId = target.GetRecordId(),
                      done = ShowWork(texts, mailIds.size())](auto& writer, const id_set_t& linkIds) {
                         writer.AsyncMoveLinks(linkIds, toId, done);
                     });
}

} // namespace

void CEMailActionManager::MoveToTrash(int fromFolderId, const mail_ids_t& mailIds) {
    MoveToTypedFolder(folder_trash, fromFolderId, mailIds);
}

// In a folder mostly the first of them tells, and there may be tens of thousands.
bool CEMailActionManager::CanBeArchived(int fromFolderId, const mail_ids_t& mailIds) const {
    // With an empty list `services` is null, and the condition below ends before front() is called
    // or the lambda uses the pointer.
    const auto services = mailIds.empty() ? nullptr : GetContext()->AppRes();
    const auto isAnyMeant = [&](const id_set_t& ids) {
        return !FindLinksToArchive(*services->EMailDatabaseManager(), *services->EMailFolderMapping(), ids,
                                   fromFolderId)
                    .empty();
    };
    // The first mail is tried alone only when a folder is given. Without one, the list must be
    // judged as a whole: an archived mail can keep a thrown away one of its conversation from
    // being meant, which a look at one mail would miss.
    return services && services->EMailFolderMapping()->GetFolderType(fromFolderId) != folder_allmail &&
           ((fromFolderId > 0 && isAnyMeant({mailIds.front()})) ||
            isAnyMeant({mailIds.begin(), mailIds.end()}));
}

// A mailbox may have had no need of the folder so far.
void CEMailActionManager::MoveToTypedFolder(int folderType, int fromFolderId, const mail_ids_t& mailIds) {
    // Mails that already lie in a folder of this type end here, before a window is shown or a
    // folder is asked for.
    const auto services = GetContext()->AppRes();
    if (!services || services->EMailFolderMapping()->GetFolderType(fromFolderId) == folderType)
        return;
    const auto purpose = folderType == folder_allmail ? Purpose::Archive : Purpose::Move;
    // The answer may come later, so the list of ids is copied and the services are asked for
    // again. A missing target covers both an account that is gone and a folder that could not be
    // had.
    services->EMailFolderSyncManager()->RequireSystemFolder(
        folderType, [=, context = GetContext()](int folderId) {
            const auto later = context->AppRes();
            const auto target = later ? later->EMailFolderManager()->GetFolderByRecordId(folderId) : nullptr;
            if (target)
                Move(*later, mailIds, fromFolderId, *target, purpose);
            else
                UI::EMailActionMessagePanel::DisplayEMailActionError(LangUtils::GetMText(kMoveTexts.failure));
        });
}

// The purpose is Move even if the target is the archive, so the copy in the source folder is taken
// also when it is a label. RemoveLabel depends on that.
void CEMailActionManager::MoveToFolder(int fromFolderId, const mail_ids_t& mailIds, int toFolderId) {
    const auto services = GetContext()->AppRes();
    if (const auto target =
            services ? services->EMailFolderManager()->GetFolderByRecordId(toFolderId) : nullptr)
        Move(*services, mailIds, fromFolderId, *target, Purpose::Move);
}

bool CEMailActionManager::IsLabel(const CEMailContentBeanID& mailId, int folderId) const {
    const auto services = GetContext()->AppRes();
    const int allMailId = services ? services->EMailFolderMapping()->GetFolderId(folder_allmail) : 0;
    // The id is 0 without services too, so `services` can be used below unchecked. The archive
    // folder itself is no label: to take a mail out of it leads RemoveLabel to the trash.
    if (allMailId == 0 || allMailId == folderId)
        return false;
    const auto mail = services->EMailInfoManager()->GetEMail(mailId);
    return mail && mail->HasLabels();
}

// A label is removed by moving its copy to the archive. MoveToTypedFolder wouldn't do here: it
// would search for copies to archive, which of a labelled mail are only those in the inbox or a
// bin.
void CEMailActionManager::RemoveLabel(const CEMailContentBeanID& mailId, int folderId) {
    if (IsLabel(mailId, folderId))
        MoveToFolder(folderId, {mailId},
                     GetContext()->AppRes()->EMailFolderMapping()->GetFolderId(folder_allmail));
    else
        MoveToTrash(folderId, {mailId});
}

void CEMailActionManager::MoveToFolder(const link_ids_t& linkIds, int toFolderId) {
    const auto services = GetContext()->AppRes();
    const auto target = services ? services->EMailFolderManager()->GetFolderByRecordId(toFolderId) : nullptr;
    // Checked before ShowWork, so that no window opens for a move that won't take place. The links
    // already name the copies, so there is no search for the meant ones.
    if (!target || linkIds.empty())
        return;
    const action_texts_t& texts = target->GetFolderType() == folder_trash ? kTrashTexts : kMoveTexts;
    services->EMailSyncToDbLoop()->AsyncMoveLinks({linkIds.begin(), linkIds.end()}, toFolderId,
                                                  ShowWork(texts, linkIds.size()));
}

void CEMailActionManager::DeleteOneEMail(const CEMailContentBeanID& mailId, int folderId) {
    DeleteEMailList({mailId}, folderId);
}

void CEMailActionManager::DeleteEMailList(const mail_ids_t& mailIds, int folderId) {
    // Without this check an empty list would still open the progress window and post a task.
    if (!mailIds.empty())
        ChangeMeantLinks(
            GetContext(), mailIds, folderId, Purpose::Delete,
            [done = ShowWork(kDeleteTexts, mailIds.size())](auto& writer, const id_set_t& linkIds) {
                writer.AsyncDeleteLinks(linkIds, done);
            });
}

void CEMailActionManager::DeleteAllIn(int folderId, unsigned endUid) {
    const auto find = [=](CApplicationResource& services) {
        const auto store = services.EMailDatabaseWriteManager();
        id_set_t mailIds;
        // The range starts at 1, so copies with UID 0, which still await their number from the
        // server, aren't matched by it.
        if (endUid == 0)
            mailIds = store->GetEMailIdsInFolder(folderId);
        else
            for (const auto& link : store->QueryEMailFolderLinkList(folderId, 1, endUid))
                mailIds.insert(link->emailRecordId);
        // The mails found may lie in other folders as well; the purpose limits the result to their
        // copies in this one. For the folder of starred mails, which is no place, it is instead
        // all copies outside Sent, or those in Sent if there are no others.
        return FindMeantLinks(*store, *services.EMailFolderMapping(), mailIds, folderId, Purpose::Delete);
    };
    // How many mails there are is known only once the search has run, so one more than kFewMails,
    // 11, is given to get the long showing time.
    ChangeLinks(GetContext(), find,
                [done = ShowWork(kDeleteTexts, kFewMails + 1)](auto& writer, const id_set_t& linkIds) {
                    writer.AsyncDeleteLinks(linkIds, done);
                });
}

void CEMailActionManager::DeleteFolder(int folderId) {
    const auto services = GetContext()->AppRes();
    const auto folder = services ? services->EMailFolderManager()->GetFolderByRecordId(folderId) : nullptr;
    if (!folder)
        return;
    // Copied, because the folder object may be gone when the server answers, and the name is
    // needed both for the request and for the error text.
    const std::string name = folder->GetFolderName();
    // Unlike a move, this asks the server first and changes the store only after it has agreed;
    // after a refusal the folder stays in the store and the person sees the error.
    services->EMailLogic()->DeleteFolder(name, [=, context = GetContext()](const auto& result) {
        // Only the success flag is taken from the result into the posted task, which gets the
        // services afresh.
        PostToAccount(context, [=, isDeleted = result->IsSuccess()](CApplicationResource& later) {
            if (!isDeleted)
                return CAppActions::Table().showError(
                    AnyFormatString(LangUtils::GetMText("Delete Folder Failed:%1%"),
                                    CCodecConvertHelper::Utf8ToUnicode(name)));
            later.EMailSyncToDbLoop()->ASyncDeleteFolder(folderId);
            context->UINotifyManager()->onFolderChanged.Fire(folderId, FolderDeleted);
        });
    });
}

} // namespace Varnu::PluginNS
