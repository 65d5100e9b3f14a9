#pragma once

#include "platform/mailwire/Callbacks.h"
#include "platform/mailwire/account/Account.h"
#include "platform/mailwire/account/sync/FolderImage.h"
#include "platform/mailwire/account/sync/FolderWalk.h"
#include "platform/mailwire/account/sync/MailBuffer.h"
#include "platform/mailwire/account/sync/OwedMails.h"

#include <set>

namespace Mailwire {

// Synchronises one folder, a chain of short tasks on the account's link *work*:
//
//   offer a batch of UIDs -> (the policy answers) -> deliver its mails and flags -> offer the next one ...
//
// and at the folder's end one closing batch. From then on each further Start compares: it tells what has
// changed, is gone or has come in since, and costs one exchange when nothing has.
//
// What a batch promises: it names every mail that the server lists between its lowest UID and the batch
// before (the first one: and all above, or up to the next UID that was told), so the program may remove what
// it has there beyond that. The list is as long as the server counts it, and no other synchronisation of the
// folder comes between the list and the answer to the first batch. After the closing batch the window is open
// again: nothing is offered before the program has been told the numbering, which makes it begin at the top.
//
// While the policy wants whole batches they are large, and each one's mails are fetched before its answer has
// come, so that the program stores one while the next arrives. It is not finished while the server withholds
// a mail that it lists. The policy is only called on that link's thread.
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
        Delivering, // has to hand over what the policy asked for
        Owing,      // would be finished, but for mails that have not come
        Paused,     // may go on further down
        Whole,      // may compare
        Asking,     // has to find out whether anything has changed
        Comparing,  // has to find out what
        Ended,
    };

    // What belongs to one numbering of the folder. It begins empty when the server numbers the mails anew.
    struct Numbering {
        uint32_t uidValidity = 0;

        FolderList list;
        bool isListCurrent = false;
        std::size_t hiddenCount = 0;         // of mails that the server counts and doesn't show
        std::set<uint32_t> changedSinceList; // by the person
        FolderWalk walk;
        uint32_t highestUid = 0; // that this walk has offered
        bool wantsAll = false;   // the last answer asked for its whole batch
        bool wantsNothing = false;
        MailBuffer buffer;
        OwedMails owed;
        std::map<uint32_t, std::size_t> unreadable; // of those: what has to be read whole, with its size

        // What the next comparison begins with.
        FolderImage image;
        FolderState compared;       // the folder as it was then
        FolderImage::Flags deleted; // of mails that were marked as deleted then
        Uids arrived;               // by the program, which knows them already
        Worker::Clock::time_point comparedAt;
        bool isWhole = false;   // the program has all of it
        uint32_t lowestNew = 0; // of the mails that have come in since
        bool needsList = false; // the server's account of the changes doesn't add up
        unsigned session = 0;   // on which the program's mails have last been found to be the server's
        std::pair<uint32_t, int> newest; // that the program was given: its UID and when it came in
    };

    // The batch that the program decides on, until all that its answer asked for is handed over.
    struct Offered {
        FolderWalk::Batch batch;
        bool isClosing = false;
        bool isRepeated = false;
        Uids toFetch; // before the answer: all that it may ask for
        Uids known;
        FolderImage::Flags told; // with the mails that were handed over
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
    long GetBatchSize() const;
    void OfferBatch();
    void FetchAhead(Session& session);
    void Deliver(Session& session);
    bool FetchMissing(Session& session);
    void FetchOwed(Session& session);
    void FetchOwedHeaders(Session& session, const Uids& uids, MailBuffer& buffer);
    Uids ChooseWhole(std::size_t bytes, Uids& uids);
    void HandOverBatch();
    // Marks are told as they were when the mail was read, which may be later than the list.
    void HandOver(const json11::Json::array& mails, std::map<uint32_t, std::vector<RawPart>> wholeMails = {});
    void HandOverFlags(const FolderImage::Flags& flags);
    void Conclude();
    void NoteHighestUid();
    void NoteImage();
    bool IsMoreWanted();
    void Finish();
    void End();

    void Ask(Session& session);
    bool HasGoneBack(Session& session, const FolderState& now, bool isToldWithOthers);
    void Compare(Session& session);
    bool CompareChanges(Session& session);
    bool CompareMarks(Session& session);
    void CompareList(Session& session);
    // `there`: at least those that have arrived and are still there.
    void TellNews(FolderImage::News news, const FolderState& now, const Uids& there);

    void RequireList(Session& session);
    void TakeList(FolderList list);
    bool IsRenumbered(const Session& session) const {
        return session.GetUidValidity() != m_numbering.uidValidity;
    }
    void Restart(const FolderState& now);
    void TellNumbering(uint32_t uidNext);
    void NoteChanges();
    std::string GetRawName(Session& session) const;
    void GiveTurnBack();

    const std::shared_ptr<Account> m_account;
    const std::string m_folder;
    const CMiniComPointerT<IFolderSyncPolicy> m_policy;
    std::atomic<bool> m_isReleased = false;

    State m_state = State::Created;
    Numbering m_numbering;
    Offered m_offered;
    int m_newestCount = 0; // 0: the whole folder
    int m_target = 0;      // mails to cover whatever the policy says

    bool m_isAskedAgain = false; // to start, while it was busy
    bool m_isStepQueued = false;
    unsigned m_turnOfTimer = 0; // tells a timer whether it still counts
    int m_refusals = 0;         // of steps in a row
    bool m_isGone = false;      // the folder
    Uids m_fetching;            // right now
    int m_brokenFetches = 0;    // in a row
    bool m_hasReportedOwed = false;
    std::size_t m_knownChanges = 0; // of the person's, which the numbering has heard of
};

} // namespace Mailwire
