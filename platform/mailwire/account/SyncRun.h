#pragma once

#include "platform/mailwire/Callbacks.h"
#include "platform/mailwire/account/Account.h"
#include "platform/mailwire/account/FolderWalk.h"
#include "platform/mailwire/imap/Fetch.h"

namespace Mailwire {

// Synchronises one folder, a chain of short tasks on the account's link *work*:
//
//   offer a batch of UIDs -> (the policy answers) -> deliver its mails and flags -> offer the next one ...
//
// and at the folder's end one closing batch. While the policy wants whole batches they are large, and each
// one's mails are fetched before its answer has come, so that the program stores one while the next arrives.
// The policy is only called on that link's thread.
class SyncRun : public std::enable_shared_from_this<SyncRun> {
public:
    SyncRun(std::shared_ptr<Account> account, std::string folder, IFolderSyncPolicy* policy);

    // Any thread.
    void Start();
    void SetSyncCount(int count);
    void SyncToIndex(int index);
    void Release();
    void OnAnswer(Uids toFetch, Uids known);
    void OnNoAnswer();

private:
    enum class State {
        Created,
        Offering,   // has to offer a batch
        Waiting,    // for the policy's answer
        Delivering, // has to fetch what the policy asked for
        Paused,     // may go on further down
        Ended,
    };

    // Runs on the link's thread, where all that follows belongs.
    void Post(std::function<void()> change);
    void Continue(State state, Worker::Clock::time_point due = {});
    void Step(Session& session);
    void OnFailure(const Result& result);
    bool StepsAround(const Result& unreadable);
    void CallPolicy(const std::function<void(IFolderSyncPolicy&)>& call);

    void Offer();
    void OfferBatch(const Uids& uids);
    void FetchAhead(Session& session);
    void Deliver(Session& session);
    void FetchMails(Session& session);
    void HandOverMails();
    void HandOverFlags(Session& session);
    void Conclude();
    bool IsMoreWanted();
    void Finish();
    void End();

    void OpenFolder(Session& session);
    void ReadList(Session& session);
    void CheckUidValidity(Session& session);
    std::string GetRawName() const;
    void GiveTurnBack();

    const std::shared_ptr<Account> m_account;
    const std::string m_folder;
    const CMiniComPointerT<IFolderSyncPolicy> m_policy;
    std::atomic<bool> m_isReleased = false;

    State m_state = State::Created;
    bool m_isStepQueued = false;
    int m_newestCount = 0; // 0: the whole folder
    int m_target = 0;      // mails to cover whatever the policy says
    uint32_t m_uidValidity = 0;

    FolderWalk m_walk;
    bool m_isListCurrent = false;
    uint32_t m_highestUid = 0; // that this walk has offered

    FolderWalk::Batch m_batch;
    bool m_isClosing = false;  // the closing batch is offered
    bool m_isRepeated = false; // the batch is offered for the second time
    bool m_wantsAll = false;   // the last answer asked for its whole batch

    Uids m_toFetch; // before the answer: all that it may ask for
    Uids m_known;
    Uids m_fetching;                 // right now
    MailRecords m_mails;             // fetched, not handed over yet
    bool m_fetchesSingly = false;    // a reply to a whole batch was unreadable
    std::set<uint32_t> m_unreadable; // mails that caused it
};

} // namespace Mailwire
