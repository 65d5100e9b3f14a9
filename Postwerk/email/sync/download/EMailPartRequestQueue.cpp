/*
 * Brings attachments and invitations from the server into the store, one download at a time. A
 * push that passes the checks ends in __RawPush, which joins it with a request that waits or runs
 * for the same key, or queues a new one. __RunNext moves the front request to m_running and asks
 * the server for it. The result returns by way of the UI loop: an attachment ends its turn when
 * the store has answered, an invitation as soon as it is handed over. __RunNextTask tells the
 * outcome and starts the next one.
 */
#include "Postwerk/email/sync/download/EMailPartRequestQueue.h"

#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/mail/MeetingSummary.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/email/sync/Retry.h"
#include "Postwerk/email/sync/download/EMailAttachmentMonitor.h"
#include "Postwerk/email/sync/download/PartDownloadCallback.h"
#include "Postwerk/email/sync/download/RecentKeys.h"
#include "Postwerk/email/sync/download/ServerPart.h"
#include "Postwerk/email/sync/writer/Outcome.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <boost/make_shared.hpp>

#include <list>
#include <unordered_map>

namespace Varnu::PluginNS {
namespace {

using bytes_t = boost::shared_ptr<std::string>;

struct PartRequestItem_t {
    EMailNS::CEMailContentPartBean row;
    bool isInvitation = false;
    int folderId = 0;
    int priority = 0;
    CPartDownloadCallback display;
    bool isOutdated = false; // as another folder's copy counts by now

    bool IsSame(const std::string& key) const { return row.m_key == key; }
    // Tells whether a request with the number `other` goes in front of this one. Equality counts,
    // which puts the newest of equals first.
    bool bCanInsert(int other) const { return other <= priority; }
    // What comes by itself is not told of, which would move what is being read.
    void Join(int other) {
        // The smaller number wins, so a request only becomes more urgent: 10 joined by 1 becomes
        // 1, and a later 10 leaves it at 1.
        priority = std::min(priority, other);
        if (priority <= CEMailPartRequestQueue::kUserPriority && !isInvitation &&
            row.m_inline != EMailNS::kInText)
            display.Show();
    }
};

// A key that waits is in both m_waiting and m_places, and leaves both when it becomes m_running.
// Callbacks hold the queue weakly, so a result that comes after its end is dropped.
class CEMailPartRequestQueueImpl : public CEMailPartRequestQueue,
                                   public boost::enable_shared_from_this<CEMailPartRequestQueueImpl> {
public:
    using CEMailPartRequestQueue::CEMailPartRequestQueue;

    void Push(int mailId, int folderId, const std::string& partId) override {
        __Push(mailId, folderId, partId, kBackgroundPriority);
    }
    // Takes the row as given, without asking whether the part is missing. It passes no display
    // name, as Join shows no progress for invitations.
    void Push(int folderId, unsigned int, const EMailNS::CEMailAttachmentPartBean& row) override {
        if (!m_stopped && row.beantype == EMailNS::kCalendarPart)
            __RawPush(folderId, row, {}, kBackgroundPriority);
    }
    void PriorityPush(int mailId, const std::string& partId, int priority) override {
        __Push(mailId, 0, partId, priority);
    }

    // Queues those parts of the mail for which Delete returns true. A download that is running
    // can't be exchanged midway: it is marked, and __RunNextTask fetches it once more when its
    // result is in.
    void FetchAgain(int mailId) override {
        const auto services = m_stopped ? nullptr : GetContext()->AppRes();
        const auto mail = services ? services->EMailInfoManager()->GetEMail(mailId) : nullptr;
        if (!mail)
            return;
        if (m_running && m_running->row.contentid == mailId)
            m_running->isOutdated = true;
        email_part_list_t parts;
        mail->GetAllPartList(parts);
        for (const auto& part : parts)
            if (services->EMailAttachmentSystemManager()->Delete(part->GetLocalPath())) {
                // While the key is remembered, __RawPush would announce the deleted file as
                // downloaded instead of fetching it.
                m_recent.Remove(part->GetPrimaryKey());
                __Push(mailId, 0, part->GetPartId(), kBackgroundPriority);
            }
    }

    // That looks at all invitations, so whoever asks in the meantime gets one more search after it.
    void FetchMissingMeetings() override {
        const auto services = m_stopped ? nullptr : GetContext()->AppRes();
        // An assignment, not a comparison: during a search it notes that another must follow and
        // returns, otherwise it clears the note and goes on.
        if (!services || (m_mustSearchAgain = m_isSearching))
            return;
        m_isSearching = true;
        // The callback below holds `ended` without calling it, so its life is tied to the callback
        // and not to whether there were parts to push.
        const auto ended = COutcome::For(
            [self = weak_from_this()](bool) { UILoop::Post(BindWeak(self, &Self::__EndSearch)); });
        services->EMailSyncToDbLoop()->ASyncFindMissingMeetings(
            [ended, context = GetContext()](const auto& parts) {
                PostToAccount(context, [parts](CApplicationResource& later) {
                    for (const auto& part : parts)
                        later.EMailPartRequestQueue()->Push(0, 0, *part);
                });
            });
    }

    // List and map are emptied together, as the map holds iterators into the list. m_running stays
    // set: __OnDownlaodResult still reads its row when a download ends after this, and
    // __RunNextTask then starts nothing more.
    void Stop() override {
        m_stopped = true;
        m_waiting.clear();
        m_places.clear();
        m_retry.Cancel();
    }

private:
    using Self = CEMailPartRequestQueueImpl;
    static constexpr std::size_t kRemembered = 10;

    // m_isSearching is cleared first; otherwise FetchMissingMeetings would see a search under way
    // and only set the note again.
    void __EndSearch() {
        m_isSearching = false;
        if (std::exchange(m_mustSearchAgain, false))
            FetchMissingMeetings();
    }

    // Queues a part only when the mail and the part are known and the part is missing. One that is
    // already here is neither fetched nor announced.
    void __Push(int mailId, int folderId, const std::string& partId, int priority) {
        if (m_stopped)
            return;
        const auto mail = GetContext()->AppRes()->EMailInfoManager()->GetEMail(mailId);
        const auto part = mail ? mail->GetEMailPartById(partId) : nullptr;
        if (EMailNS::CEMailAttachmentPartBean row;
            part && part->GetRawBeanInfo(row) && __IsMissing(*part, row))
            __RawPush(folderId, row, part->GetFileName(), priority);
    }

    // An invitation is read again when the calendar doesn't know its meeting.
    bool __IsMissing(CEMailAttachmentPartInfo& part, const EMailNS::CEMailAttachmentPartBean& row) const {
        if (row.beantype != EMailNS::kCalendarPart)
            return part.IsEmpty();
        // Without a meeting id, localpath decides: with kNoMeeting in it the invitation is left
        // alone, with anything else it is fetched again.
        if (row.meetingid.empty())
            return row.localpath != EMailNS::kNoMeeting;
        return !GetContext()->AppRes()->MeetingManager<IMeetingSummaries>()->GetMeetingSummary(row.meetingid);
    }

    // Treats a key by where it is found. Waiting, it moves to its new place; just downloaded, it
    // is announced again; running, it only takes on the new priority; otherwise it is queued and
    // announced as pushed. A known request keeps the row, folder and name of its first push.
    void __RawPush(int folderId, const EMailNS::CEMailAttachmentPartBean& row, const std::string& displayName,
                   int priority) {
        const bool isInvitation = row.beantype == EMailNS::kCalendarPart;
        if (const auto known = m_places.find(row.m_key); known != m_places.end()) {
            // The request is moved out and its node erased before __Insert replaces the iterator
            // in m_places, as that iterator is needed for both steps.
            PartRequestItem_t request = std::move(*known->second);
            m_waiting.erase(known->second);
            request.Join(priority);
            __Insert(std::move(request));
        } else if (!isInvitation && m_recent.Contains(row.m_key)) {
            // Reached when the part still counts as empty although its download has just ended.
            // Whoever asks gets the signal without a second download.
            __Announce(&CEMailUINotifyManager::onAttachmentDownloaded, row);
        } else if (m_running && m_running->IsSame(row.m_key)) {
            m_running->Join(priority);
        } else {
            PartRequestItem_t request{row, isInvitation, folderId, priority,
                                      CPartDownloadCallback(displayName)};
            // Joining with its own priority leaves the number as it is, but shows the progress at
            // once when the person has asked for an attachment.
            request.Join(priority);
            __Insert(std::move(request));
            __Announce(&CEMailUINotifyManager::onAttachmentRequestPushed, row);
            __RunNext();
        }
    }

    // Puts the request before the first one whose number is not smaller. With 1, 10, 10 waiting, a
    // new 10 becomes the second and a new 1 the first.
    void __Insert(PartRequestItem_t request) {
        const auto place = std::ranges::find_if(
            m_waiting, [&](const auto& other) { return other.bCanInsert(request.priority); });
        // Copied beforehand, as the next line moves the request away.
        const std::string key = request.row.m_key;
        m_places[key] = m_waiting.insert(place, std::move(request));
    }

    // Posted instead of fired, so that listeners run after the queue has finished its current step
    // and may push again. The ids are copied because the request may be gone by then.
    template <class Signal>
    void __Announce(Signal signal, const EMailNS::CEMailContentPartBean& row) const {
        UILoop::Post([context = GetContext(), signal, mailId = row.contentid, partId = row.m_partId] {
            if (const auto hub = context->UINotifyManager())
                (hub.get()->*signal).Fire(mailId, partId);
        });
    }

    // Shows the error at once but leaves the monitor to a later turn of the loop, so that
    // __TellFailure sees what has been pushed in between.
    void __Fail(const PartRequestItem_t& request) {
        request.display.OnError();
        UILoop::Post(BindWeak(weak_from_this(), &Self::__TellFailure, request.row.m_key));
    }

    // Unless somebody has asked for it again.
    void __TellFailure(const std::string& key) {
        const auto services = GetContext()->AppRes();
        const bool isExpected = (m_running && m_running->IsSame(key)) || m_places.contains(key);
        if (services && !isExpected)
            services->EMailAttachmentMonitor()->OnDownloadFailed(key);
    }

    // Loops because a part that isn't found on the server fails on the spot and leaves m_running
    // empty. The first one that is found ends the loop.
    void __RunNext() {
        while (!m_running && !m_waiting.empty()) {
            m_running = std::move(m_waiting.front());
            m_waiting.pop_front();
            // The list node is gone, so its iterator must go too. From here on, a push for this
            // key meets m_running instead.
            m_places.erase(m_running->row.m_key);
            if (const auto part = FindOnServer(*GetContext(), m_running->row, m_running->folderId))
                __RequestPart(*part);
            else
                __Fail(*std::exchange(m_running, std::nullopt));
        }
    }

    void __RequestPart(const downloadPartInfo_t& part) {
        const auto self = weak_from_this();
        IEMailOneSolution::Of(GetContext())
            ->DownloadPart(
                part, [self](int bytes) { UILoop::Post(BindWeak(self, &Self::__OnProgress, bytes)); },
                [self](int code, const bytes_t& bytes) {
                    UILoop::Post(BindWeak(self, &Self::__OnDownlaodResult, code, bytes));
                });
    }

    // The count comes without a key; with one download at a time it is put down to m_running.
    void __OnProgress(int bytes) {
        if (m_running && !m_stopped)
            m_running->display.OnProgress(bytes, m_running->row.m_len);
    }

    // An attachment has arrived only when it is stored.
    void __OnDownlaodResult(int code, const bytes_t& bytes) {
        const auto services = GetContext()->AppRes();
        if (code != 0 || !services)
            return __RunNextTask(false);
        const auto& row = m_running->row;
        if (m_running->isInvitation) {
            // The turn ends without waiting for the store, so success means here that the
            // invitation has arrived, not that it is saved.
            services->EMailSyncToDbLoop()->ASyncCalendarSaved(row.contentid, row.m_key, bytes);
            m_retry.OnSuccess();
            return __RunNextTask(true);
        }
        // m_running stays set until the store answers, which keeps the next download from starting
        // before.
        services->EMailSyncToDbLoop()->ASyncAttachmentSaved(
            row.contentid, row.m_key, bytes, [self = weak_from_this()](bool stored) {
                UILoop::Post(BindWeak(self, &Self::__RunNextTask, stored));
            });
    }

    // Ends the turn of m_running, which must be set unless the queue is stopped. It is emptied
    // first, so that __RunNext can go on and FetchAgain doesn't mark the same request again.
    void __RunNextTask(bool success) {
        if (m_stopped)
            return;
        PartRequestItem_t ended = *std::exchange(m_running, std::nullopt);
        if (std::exchange(ended.isOutdated, false)) {
            // Goes back with its priority and display, but without the mark. It is queued before
            // FetchAgain, so that a push for the same part joins it instead of making a second
            // request. Neither success nor failure is told for the outdated copy.
            __Insert(ended);
            FetchAgain(ended.row.contentid); // it may just have been stored
            return __RunNext();
        }
        if (success) {
            m_recent.Add(ended.row.m_key);
            ended.display.OnFinish();
            if (!ended.isInvitation)
                __Announce(&CEMailUINotifyManager::onAttachmentDownloaded, ended.row);
        } else {
            __Fail(ended);
            // A search is scheduled, not this one request, so it also covers other invitations
            // that have failed by then.
            if (ended.isInvitation) // nobody is there to ask for it again
                m_retry.Schedule([this] { FetchMissingMeetings(); });
        }
        __RunNext();
    }

    // A list keeps the iterators in m_places valid while other requests come and go.
    std::list<PartRequestItem_t> m_waiting; // in the order in which they will run
    std::unordered_map<std::string, std::list<PartRequestItem_t>::iterator> m_places; // by key
    std::optional<PartRequestItem_t> m_running;
    bool m_stopped = false;
    bool m_isSearching = false; // for missing meetings
    bool m_mustSearchAgain = false;
    CRecentKeys m_recent{kRemembered};
    CRetry m_retry;
};

} // namespace

// weak_from_this needs an object under shared ownership; otherwise the weak pointers would be
// empty and the callbacks would reach nobody.
boost::shared_ptr<CEMailPartRequestQueue>
CEMailPartRequestQueue::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailPartRequestQueueImpl>(context);
}

} // namespace Varnu::PluginNS
