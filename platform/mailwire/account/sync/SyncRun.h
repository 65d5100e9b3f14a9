#pragma once

#include "platform/mailwire/Callbacks.h"
#include "platform/mailwire/account/Account.h"
#include "platform/mailwire/account/sync/FolderWalk.h"
#include "platform/mailwire/account/sync/MailBuffer.h"
#include "platform/mailwire/account/sync/OwedMails.h"

namespace Mailwire {

// Synchronises one folder, a chain of short tasks on the account's link *work*:
//
//   offer a batch of UIDs -> (the policy answers) -> deliver its mails and flags -> offer the next one ...
//
// and at the folder's end one closing batch. While the policy wants whole batches they are large, and each
// one's mails are fetched before its answer has come, so that the program stores one while the next arrives.
// It is not finished while the server withholds a mail that it lists.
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
        Owing,      // would be finished, but for mails that have not come
        Paused,     // may go on further down
        Ended,
    };

    // Runs on the link's thread, where all that follows belongs.
    void Post(std::function<void()> change);
    void Continue(State state);
    void ContinueAt(State state, Worker::Clock::time_point due); // unless something else goes on before
    void Step(Session& session);
    void Advance(Session& session);
    void OnFailure(const Result& result);
    void ReportError(const Result& result);
    void CallPolicy(const std::function<void(IFolderSyncPolicy&)>& call);

    void Offer();
    void OfferBatch(const Uids& uids);
    void FetchAhead(Session& session);
    void Deliver(Session& session);
    bool FetchMissing(Session& session);
    void FetchOwed(Session& session);
    void HandOverBatch();
    void HandOver(const json11::Json::array& mails);
    void HandOverFlags(Session& session);
    void Conclude();
    void NoteHighestUid();
    bool IsMoreWanted();
    void Finish();
    void End();

    void RequireList(Session& session);
    bool IsRenumbered(const Session& session) const { return session.GetUidValidity() != m_uidValidity; }
    void Restart(uint32_t uidValidity);
    std::string GetRawName(Session& session) const;
    void GiveTurnBack();

    const std::shared_ptr<Account> m_account;
    const std::string m_folder;
    const CMiniComPointerT<IFolderSyncPolicy> m_policy;
    std::atomic<bool> m_isReleased = false;

    State m_state = State::Created;
    bool m_isStepQueued = false;
    unsigned m_turnOfTimer = 0; // tells a timer whether it still counts
    int m_refusals = 0;         // of steps in a row
    bool m_isGone = false;      // the folder
    int m_newestCount = 0;      // 0: the whole folder
    int m_target = 0;           // mails to cover whatever the policy says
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
    MailBuffer m_buffer;
    std::size_t m_knownChanges = 0; // of the folder's, which the buffer has been cleared of
    Uids m_fetching;                // right now
    int m_brokenFetches = 0;        // in a row
    OwedMails m_owed;
    bool m_hasReportedOwed = false;
};

} // namespace Mailwire
