// What a folder's synchronisation reports: its numbering, its UIDs, new mails and flags.
#include "Postwerk/email/sync/writer/EMailSyncToDbLoopActionImpl.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailFilterManager.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/action/ActionDelivery.h"
#include "Postwerk/email/sync/action/ActionJournal.h"
#include "Postwerk/email/sync/action/PendingChanges.h"
#include "Postwerk/email/sync/intake/EMailDllHandlerImpl.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <algorithm>
#include <span>

namespace Varnu::PluginNS {

using namespace EMailNS;
using Writer = EMailSyncToDbLoopActionImpl;

namespace {

// When so many single mails fail in a row, the trouble is the file's.
constexpr int kFailuresInARow = 5;
constexpr int kDeleteByRule = 3; // what the filter answers

// Items that the list fails to give, or gives as null, are left out: three items with a null in
// the middle yield two records.
template <class Reader>
std::vector<Reader> ReadRecords(IDllList& list) {
    std::vector<Reader> records;
    for (int i = 0; i < list.GetCount(); ++i) {
        CMiniComPointerT<IDllJsonData> item;
        if (list.GetItem(i, item.ReceiveVoid()) && item)
            records.emplace_back(item.Get());
    }
    return records;
}

// The comparison of UIDs relies on this order, in its binary search and in its set difference.
// Sorting comes first because unique drops only neighbours: 7, 3, 7 becomes 3, 7.
void SortUnique(Writer::uid_list_t& uids) {
    std::ranges::sort(uids);
    uids.erase(std::unique(uids.begin(), uids.end()), uids.end());
}

// One list of mail records on its way into a folder.
class CHeaderBatch {
public:
    using done_t = std::function<void(const Writer::mail_list_t&, bool isWhole)>;

    CHeaderBatch(int folderId, const CMiniComPointerT<IDllList>& list, done_t done)
        : m_folderId(folderId)
        , m_list(list)
        , m_done(std::move(done)) {}

    // Up to the end, or until the person wants his turn.
    static void StoreSome(write_task_t& task, const std::shared_ptr<CHeaderBatch>& batch) {
        if (batch->StorePortion(task))
            return batch->End(task);
        // The rest goes on in a task of its own, so that urgent ones can come between. The batch
        // is shared and carries its position and results along. The context is captured instead of
        // the task, which does not last until then; if it has no services any more, the chain ends
        // without calling done.
        const auto goOn = [batch, context = task.Database().GetContext()] {
            if (const auto services = context->AppRes()) {
                write_task_t next(services);
                StoreSome(next, batch);
            }
        };
        CEMailWriteDatabaseLoop::GetInstance()->SafePost(goOn, CEMailWriteDatabaseLoop::kGoingOn);
    }

private:
    // True when that was the last one.
    bool StorePortion(write_task_t& task) {
        // Each portion comes with another task, so the pointer must be set anew before anything is
        // stored.
        m_task = &task;
        // Read once, in the first portion. Every later one starts above 0, because a portion with
        // records left is done with at least one.
        if (m_next == 0)
            m_records = ReadRecords<IEMailContent>(*m_list);
        const auto left = std::span<const IEMailContent>(m_records).subspan(m_next);
        // Of ten records, four may be stored before the person waits; m_next is then 4 and the
        // next portion takes the other six. A 0 means the transaction failed, and the same records
        // are tried one by one.
        std::size_t done = TryToStore(left);
        if (done == 0 && !left.empty())
            done = StoreSingly(left);
        m_next += done;
        return m_next == m_records.size();
    }

    static bool DoesPersonWait() { return CEMailWriteDatabaseLoop::GetInstance()->HasUrgentTask(); }

    void End(write_task_t& task) {
        TellOfNewMail(task.Database().GetContext());
        if (m_done)
            m_done(m_stored, m_isWhole);
    }

    // When one of them was refused, the others are stored all the same. Gives the number that is done with.
    std::size_t StoreSingly(std::span<const IEMailContent> records) {
        std::size_t done = 0;
        // At least one record is tried even while the person waits, otherwise the batch could post
        // itself forever without moving on.
        do {
            const bool isStored = TryToStore(records.subspan(done++, 1)) != 0;
            m_isWhole = m_isWhole && isStored;
            m_failures = isStored ? 0 : m_failures + 1;
            // Giving up reports all records as done with, which ends the batch. What was left is
            // not stored, and m_isWhole is already false by then.
            if (m_failures == kFailuresInARow)
                return records.size();
        } while (done < records.size() && !DoesPersonWait());
        return done;
    }

    // Old mail that is fetched late is no news.
    void TellOfNewMail(const boost::shared_ptr<CEMailContext>& context) const {
        std::vector<int> unreadIds;
        bool isNews = false;
        for (const auto& mail : m_stored) {
            if (mail->IsReaded())
                continue;
            unreadIds.push_back(mail->contentid);
            // One newer mail is enough for the whole list: with a previous priority of 100, unread
            // mails of 50 and 120 are both announced, but 50 alone is not.
            isNews = isNews || mail->display_priority > m_previousPriority;
        }
        if (isNews && m_isInbox)
            UILoop::Post([context, unreadIds] {
                G::GlobalNotificationManager()->onNewEMailArrived.Fire(context, unreadIds);
            });
    }

    // In one transaction, which ends early when the person waits. Gives the number that is done with, 0 when
    // one was refused.
    std::size_t TryToStore(std::span<const IEMailContent> records) try {
        // Intake and list belong to this attempt alone. The mails join m_stored only after the
        // commit, so a failed attempt leaves nothing behind that would be announced later.
        CEMailDllHandlerImpl intake(m_task->Database(), m_folderId);
        Writer::mail_list_t mails;
        std::size_t done = 0;
        m_task->Commit([&] {
            auto folder = m_task->Database().GetFolder(m_folderId);
            if (!folder.IsValid()) { // it was deleted while its mails were under way
                done = records.size();
                return;
            }
            // The first record is taken whether or not the person waits, as a result of 0 is kept
            // for a transaction that failed.
            while (done < records.size() && (done == 0 || !DoesPersonWait())) {
                const IEMailContent& record = records[done++];
                // A mail that a rule takes away is stored, but it is neither counted as unseen
                // here nor announced.
                if (const auto mail = intake.Store(record); mail.IsValid() && !FollowRule(record))
                    mails.push_back(mail.GetBean());
            }
            intake.Finish();
            UpdateFolders(folder, mails, intake.HasMetKnownMail());
        });
        // Only after the commit, so nothing is announced that was rolled back.
        intake.Announce();
        m_stored.insert(m_stored.end(), mails.begin(), mails.end());
        return done;
    } catch (const std::exception&) {
        LogCaughtException();
        return 0;
    }

    // What a rule wants with a mail is done like what the person does: here at once, and then at the server.
    bool FollowRule(const IEMailContent& record) {
        int action = 0, targetId = 0;
        if (!m_task->Services().FilterManager()->DoFilter(boost::make_shared<IEMailContent>(record),
                                                          {action, targetId}))
            return false;
        // The journal works with link ids, so the mail must have been stored in the folder first.
        // Without a link the rule is not applied and the mail is treated like any other.
        const auto link = m_task->Database().QueryEMailLinkItemByFolderAndUID(m_folderId, record.GetUID());
        if (!link.IsValid())
            return false;
        CActionJournal journal(*m_task);
        // Any action other than kDeleteByRule is taken as a move to the target folder.
        action == kDeleteByRule ? journal.Delete(link->recordId) : journal.Move(link->recordId, targetId);
        m_task->AfterCommit([delivery = m_task->Services().ActionDelivery()] { delivery->CarryOut(); });
        return true;
    }

    // Counting a large folder for each batch would take longer than storing it, so new mails are just added.
    void UpdateFolders(BeanPointerT<CEMailFolderBean>& folder, const Writer::mail_list_t& mails,
                       bool recounts) {
        const auto before = std::pair(folder->display_priority, folder->m_nUnSeenCount);
        // Beside a date in the future, all mail that comes would count as old.
        const auto latest = static_cast<unsigned long long>(TimeHelper::Now() + 1) << 32;
        // The time lies in the upper 32 bits. If Now gives 1000, the limit is 1001 shifted up, and
        // a mail of 1000 is below it whatever its lower bits are. A folder whose mark lies beyond
        // the limit starts again from 0.
        if (folder->display_priority > latest)
            folder->display_priority = 0;
        // Taken before the loop raises the folder's priority, and only while nothing of this batch
        // is stored. Later portions would otherwise measure their mails against those of earlier
        // ones.
        if (m_stored.empty())
            m_previousPriority = folder->display_priority;
        m_isInbox = folder->m_folderType == folder_inbox;
        for (const auto& mail : mails) {
            if (mail->display_priority < latest)
                folder->display_priority = std::max(folder->display_priority, mail->display_priority);
            // Adding is right only for mails that were not counted before. Once the intake has met
            // a known one, the folders are counted anew. Otherwise an unread mail adds 1 and a
            // read one 0.
            if (recounts)
                m_task->RecountFoldersOf(*mail);
            else
                folder->m_nUnSeenCount += !mail->IsReaded();
        }
        if (std::pair(folder->display_priority, folder->m_nUnSeenCount) != before)
            folder.Update();
    }

    const int m_folderId;
    const CMiniComPointerT<IDllList> m_list;
    const done_t m_done;
    write_task_t* m_task = nullptr; // the present one
    std::vector<IEMailContent> m_records;
    // The first record that is not done with; refused ones are passed over too.
    std::size_t m_next = 0;
    int m_failures = 0; // in a row
    bool m_isWhole = true;
    Writer::mail_list_t m_stored;
    // The folder's highest priority before this batch; only what lies above it is news.
    unsigned long long m_previousPriority = 0;
    bool m_isInbox = false;
};

} // namespace

// A stored numbering of 0 means there is none to compare with. With 7 stored and 9 reported, the
// folder's links are deleted, 9 is stored and done gets true; with 0 stored, 9 is just taken over
// and done gets false.
void Writer::AsyncFolderValidity(int folderId, unsigned validity, std::function<void(bool)> done) {
    __SafePost([=](write_task_t& task) {
        auto folder = task.Database().GetFolder(folderId);
        const bool isRenumbered =
            folder.IsValid() && folder->m_validUID != 0 && folder->m_validUID != validity;
        if (isRenumbered) {
            CActionJournal(task).OnRenumbered(folderId);
            task.SyncDeleteLinksImpl(task.Database().QueryEMailFolderLinkList(folderId, 0, 0));
            folder->syncAll = 0;
        }
        if (folder.IsValid() && std::exchange(folder->m_validUID, validity) != validity)
            folder.Update();
        task.AfterCommit(done, isRenumbered);
    });
}

// With 3, 5, 8, 9 at the server, 9 about to leave and 3, 4, 5 stored, the link of 4 is deleted and
// 8 is to be fetched. The second list that done gets is what was stored before, so it still has
// the 4.
void Writer::AsyncEMailHeader(int folderId, unsigned minUid, unsigned maxUid, const uid_list_t& serverUids,
                              std::function<void(const uid_list_t&, const uid_list_t&)> done) {
    // Compared with an empty list, every link in the range would count as stale and be deleted. It
    // returns without calling done.
    if (serverUids.empty())
        return;
    uid_list_t listed = serverUids;
    SortUnique(listed);
    __SafePost([=](write_task_t& task) {
        uid_list_t onServer = listed, local, toFetch;
        const CPendingChanges pending(task.Database(), folderId);
        // A mail that is leaving must not be fetched again, though the server still lists it.
        // Erasing keeps the order that the binary search needs.
        std::erase_if(onServer, [&](unsigned uid) { return pending.IsLeaving(uid); });
        BeanListT<CEMailFolderLinkBean> stale;
        for (const auto& link : task.Database().QueryEMailFolderLinkList(folderId, minUid, maxUid)) {
            local.push_back(link->GetUID());
            if (!std::ranges::binary_search(onServer, link->GetUID()))
                stale.push_back(link);
        }
        task.SyncDeleteLinksImpl(stale);
        if (minUid == 0) // the folder's end: what the batches have added up is counted once
            task.SyncUpdateUnseenFolderInfo(folderId);
        SortUnique(local);
        std::ranges::set_difference(onServer, local, std::back_inserter(toFetch));
        task.AfterCommit(done, std::move(toFetch), std::move(local));
    });
}

void Writer::AsyncMailsGone(int folderId, unsigned validity, const uid_list_t& uids, result_t done) {
    const auto remove = [=](write_task_t& task) {
        const auto folder = task.Database().GetFolder(folderId);
        // UIDs mean something only within their numbering. Under another one they could belong to
        // different mails, so nothing is deleted then.
        if (!folder.IsValid() || folder->m_validUID != validity)
            return;
        BeanListT<CEMailFolderLinkBean> links;
        for (const unsigned uid : uids) {
            if (const auto link = task.Database().QueryEMailLinkItemByFolderAndUID(folderId, uid);
                link.IsValid())
                links.push_back(link);
        }
        task.SyncDeleteLinksImpl(links);
    };
    __PostWithResult(remove, std::move(done), kOrdinary);
}

void Writer::AsyncFolderCompared(int folderId) {
    __SafePost([=](write_task_t& task) { CActionJournal(task).ForgetLost(folderId); });
}

void Writer::AsyncFolderWhole(int folderId, std::function<void(int)> done) {
    __SafePost([=](write_task_t& task) {
        const auto folder = task.Database().GetFolder(folderId);
        const bool isAwaitedAnew = folder.IsValid() && folder->m_validUID == 0;
        // The journal's call is made now, inside the task; only done waits for the commit. A
        // folder without a numbering gives 0 and leaves the journal untouched.
        task.AfterCommit(done, isAwaitedAnew ? 0 : CActionJournal(task).ForgetUnfound(folderId));
    });
}

void Writer::AsyncEMailHeaderContent(int folderId, CMiniComPointerT<IDllList> headers,
                                     std::function<void(const mail_list_t&, bool)> done) {
    // The shared batch outlives this first task, as its later portions hold it too. Each portion
    // opens its own transactions.
    __SafePostEx(kOrdinary, [batch = std::make_shared<CHeaderBatch>(folderId, headers, done)](
                                write_task_t& task) { CHeaderBatch::StoreSome(task, batch); });
}

void Writer::ASyncEMailFlags(int folderId, CMiniComPointerT<IDllList> flags,
                             std::function<void(id_list_t)> done) {
    if (!flags)
        return;
    __SafePost([=](write_task_t& task) {
        id_list_t changedIds;
        const CPendingChanges pending(task.Database(), folderId);
        for (const IEMailFlagMap& record : ReadRecords<IEMailFlagMap>(*flags)) {
            auto mail = task.Database().GetEMailContentByFolderAndUID(folderId, record.GetUID());
            // Must be read first, because following the server's flags changes this same bean.
            const bool wasRead = mail.IsValid() && mail->IsReaded();
            // Changes that are still pending are laid over the server's flags before they are
            // followed, so an older state there does not undo what the person has just done. Only
            // mails that really changed are saved and reported.
            if (mail.IsValid() &&
                FollowServerFlags(task.Database(), *mail.GetBean(),
                                  pending.Keep(record.GetUID(), record.GetFlag()), folderId)) {
                task.SaveFlags(mail, mail->IsReaded() != wasRead);
                changedIds.push_back(mail->contentid);
            }
        }
        task.AfterCommit(done, std::move(changedIds));
    });
}

} // namespace Varnu::PluginNS
