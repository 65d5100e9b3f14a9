#include "platform/mailwire/account/sync/SyncRun.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "platform/mailwire/imap/Folders.h"
#include "platform/mailwire/imap/Mails.h"
#include "platform/mailwire/record/DllJsonData.h"

#include <algorithm>
#include <utility>

namespace Mailwire {

namespace {

using json11::Json;
using namespace std::chrono_literals;

constexpr long kBatchSize = 200;
constexpr long kLargeBatchSize = 1000;
constexpr int kFetchAttempts = 3;
constexpr int kListAttempts = 5;
constexpr auto kPauseBeforeRepeat = 2s;
constexpr auto kPauseAfterNonsense = 60s;

class SyncResponse : public CBaseMiniComImplT<SyncResponse, IFolderSyncResponse> {
public:
    explicit SyncResponse(std::shared_ptr<SyncRun> run) : m_run(std::move(run)) {}
    ~SyncResponse() override {
        if (!m_isAnswered)
            m_run->OnNoAnswer();
    }

    void Answer(const unsigned* toFetch, int toFetchCount, const unsigned* known, int knownCount) override {
        if (!m_isAnswered.exchange(true))
            m_run->OnAnswer(Uids(toFetch, toFetch + (toFetch ? toFetchCount : 0)),
                            Uids(known, known + (known ? knownCount : 0)));
    }

private:
    const std::shared_ptr<SyncRun> m_run;
    std::atomic<bool> m_isAnswered = false;
};

// Keeps the UIDs that fit, in ascending order.
void Narrow(Uids& uids, const std::function<bool(uint32_t)>& fits) {
    std::sort(uids.begin(), uids.end());
    std::erase_if(uids, [&](uint32_t uid) { return !fits(uid); });
}

} // namespace

SyncRun::SyncRun(std::shared_ptr<Account> account, std::string folder, IFolderSyncPolicy* policy)
    : m_account(std::move(account))
    , m_folder(std::move(folder))
    , m_policy(policy) {}

void SyncRun::Start() {
    Post([this] {
        if (m_state == State::Created || m_state == State::Ended) {
            m_numbering = {};
            m_offered = {};
            m_isGone = false;
            Continue(State::Offering);
        } else if (m_numbering.isWhole && (m_state == State::Whole || m_state == State::Owing)) {
            Continue(State::Asking);
        } else {
            m_isAskedAgain = true; // what it reads now may be older than the reason to ask
        }
    });
}

void SyncRun::SetSyncCount(int count) {
    Post([this, count] { m_newestCount = count; });
}

void SyncRun::SyncToIndex(int index) {
    Post([this, index] {
        m_target = std::max(m_target, index);
        const bool mayGoOn = m_state == State::Paused || (m_state == State::Owing && !m_numbering.isWhole);
        if (mayGoOn && m_numbering.walk.GetCovered() < m_target)
            Continue(State::Offering);
    });
}

void SyncRun::Release() {
    m_isReleased = true;
}

void SyncRun::OnAnswer(Uids toFetch, Uids known) {
    Post([this, toFetch = std::move(toFetch), known = std::move(known)]() mutable {
        if (m_state != State::Waiting)
            return;
        // Only now the program has forgotten the mails of an older numbering.
        m_account->GetFolders().SetUidValidity(m_folder, m_numbering.uidValidity);
        if (m_offered.isClosing)
            return Finish();
        const auto isOffered = [this](uint32_t uid) {
            return std::ranges::binary_search(m_offered.batch.uids, uid);
        };
        Narrow(toFetch, isOffered);
        Narrow(known, isOffered);
        m_numbering.wantsAll = toFetch == m_offered.batch.uids;
        m_numbering.wantsNothing = toFetch.empty();
        m_offered.toFetch = std::move(toFetch);
        m_offered.known = std::move(known);
        Continue(State::Delivering);
    });
}

// The writer gave up. The policy's window is empty when it gets the same batch again, so nothing is removed
// and all of it fetched. After the closing batch the window would be open, so that one is never repeated.
void SyncRun::OnNoAnswer() {
    Post([this] {
        if (m_state != State::Waiting)
            return;
        if (m_offered.isClosing || m_offered.isRepeated)
            return End();
        m_offered.isRepeated = true;
        m_numbering.wantsAll = false;
        GiveTurnBack();
        ContinueAt(State::Offering, Worker::Clock::now() + kPauseBeforeRepeat);
    });
}

void SyncRun::Post(std::function<void()> change) {
    m_account->GetWork().Post([self = shared_from_this(), change = std::move(change)] { change(); });
}

void SyncRun::Continue(State state) {
    m_state = state;
    ++m_turnOfTimer;
    if (std::exchange(m_isStepQueued, true))
        return;
    Link::Task task;
    task.run = [self = shared_from_this()](Session& session) { self->Step(session); };
    task.onFailure = [self = shared_from_this()](const Result& result) { self->OnFailure(result); };
    task.priority = Link::Priority::Sync;
    task.isPatient = true;
    m_account->GetWork().Run(std::move(task));
}

void SyncRun::ContinueAt(State state, Worker::Clock::time_point due) {
    m_state = state;
    m_account->GetWork().Post(
        [weak = weak_from_this(), turn = ++m_turnOfTimer] {
            if (const auto self = weak.lock(); self && self->m_turnOfTimer == turn)
                self->Continue(self->m_state);
        },
        due);
}

void SyncRun::Step(Session& session) {
    m_isStepQueued = false;
    m_fetching.clear();
    if (m_isReleased || m_state == State::Ended)
        return End();
    if (m_state == State::Paused || m_state == State::Whole)
        return;
    const auto retry = [weak = weak_from_this()] {
        if (const auto self = weak.lock())
            self->Continue(self->m_state);
    };
    if (!m_account->GetSyncTurns().Take(m_folder, this, retry))
        return;
    try {
        Advance(session);
        m_refusals = 0;
    } catch (const Failure& failure) {
        const Result& result = failure.GetResult();
        if (result.code == 0) // not every server tells a folder that is gone from one that is busy
            m_isGone = result.response == static_cast<int>(Refusal::Layer) ||
                       !CanBeOpened(session, GetRawName(session));
        throw;
    }
}

void SyncRun::Advance(Session& session) {
    NoteChanges();
    if (m_state == State::Waiting)
        return FetchAhead(session);
    if (m_state == State::Asking)
        return Ask(session);
    if (m_state == State::Comparing)
        return Compare(session);
    RequireList(session);
    if (m_state == State::Delivering)
        Deliver(session);
    else if (m_numbering.owed.IsDue())
        FetchOwed(session);
    else if (m_state == State::Offering)
        Offer();
    else
        Finish();
}

void SyncRun::OnFailure(const Result& result) {
    m_isStepQueued = false;
    if (m_isReleased)
        return End();
    const bool isRefusal = result.code == 0;
    if (result.code != static_cast<int>(Fault::Stopped) && (!isRefusal || m_refusals == 0 || m_isGone))
        ReportError(result);
    if (m_isGone)
        return End();
    // Some servers hang up at a damaged mail, which must not keep the others away.
    if (!isRefusal && !m_fetching.empty() && ++m_brokenFetches >= kFetchAttempts)
        m_numbering.buffer.Add(m_fetching, {});
    m_numbering.isListCurrent = false;
    GiveTurnBack();
    const bool isNonsense = result.code == static_cast<int>(Fault::Unreadable) && m_fetching.empty();
    const auto pause = isRefusal ? PauseAfterRefusals(m_refusals++) : isNonsense ? kPauseAfterNonsense : 0s;
    ContinueAt(m_state, Worker::Clock::now() + pause);
}

void SyncRun::ReportError(const Result& result) {
    CallPolicy([&](auto& policy) { policy.DoWhenError(MakeErrorCode(result).Get()); });
}

// After its release a run may call the policy no more.
void SyncRun::CallPolicy(const std::function<void(IFolderSyncPolicy&)>& call) {
    if (!m_isReleased)
        Varnu::GuardedCall([&] { call(*m_policy); });
}

void SyncRun::Offer() {
    if (m_offered.isRepeated)
        return OfferBatch();
    m_offered = {};
    FolderWalk& walk = m_numbering.walk;
    if (walk.IsAtBottom()) {
        m_offered.isClosing = true;
        m_offered.batch.uids = {0};
        return OfferBatch();
    }
    const FolderBook& book = m_account->GetFolders();
    const uint32_t highestKnown =
        book.GetUidValidity(m_folder) == m_numbering.uidValidity ? book.GetHighestUid(m_folder) : 0;
    const bool isNewest = m_newestCount > 0 && highestKnown > 0 && !walk.HasBegun();
    m_offered.batch = isNewest ? walk.Newest(m_newestCount, highestKnown) : walk.Next(GetBatchSize());
    m_numbering.highestUid = std::max(m_numbering.highestUid, m_offered.batch.uids.back());
    OfferBatch();
    if (m_numbering.wantsAll)
        Continue(State::Waiting);
}

// A first answer is wanted soon, and one of new and known mails makes work on both sides.
long SyncRun::GetBatchSize() const {
    if (m_numbering.isWhole)
        return std::min(kLargeBatchSize, m_numbering.walk.CountFrom(m_numbering.lowestNew));
    return m_numbering.wantsAll || m_numbering.wantsNothing ? kLargeBatchSize : kBatchSize;
}

void SyncRun::OfferBatch() {
    m_state = State::Waiting;
    const Uids& uids = m_offered.batch.uids;
    m_offered.toFetch = uids;
    const CMiniComPointerT<IFolderSyncResponse> response = new SyncResponse(shared_from_this());
    CallPolicy(
        [&](auto& policy) { policy.DoFilter(uids.data(), static_cast<int>(uids.size()), response.Get()); });
}

void SyncRun::Finish() {
    m_numbering.isWhole = m_numbering.isWhole || m_offered.isClosing;
    m_offered = {};
    m_numbering.buffer.Clear();
    GiveTurnBack();
    if (!m_numbering.owed.IsEmpty())
        return ContinueAt(State::Owing, m_numbering.owed.GetDue());
    if (m_isReleased)
        return End();
    m_state = m_numbering.isWhole ? State::Whole : State::Paused;
    m_numbering.isListCurrent = false;
    CallPolicy([&](auto& policy) { policy.OnSyncFinished(0); });
    if (std::exchange(m_isAskedAgain, false) && m_numbering.isWhole)
        Continue(State::Asking);
}

void SyncRun::End() {
    m_state = State::Ended;
    GiveTurnBack();
}

void SyncRun::RequireList(Session& session) {
    FolderBook& book = m_account->GetFolders();
    // Mail that came in since would be missing in an old list, and the first window is open upwards.
    const bool isFirst = m_state == State::Offering && !m_numbering.walk.HasBegun() && !m_numbering.isWhole;
    if (isFirst)
        m_numbering.session = session.GetNumber();
    if (m_numbering.isListCurrent && !isFirst &&
        book.GetReportedValidity(m_folder) == m_numbering.uidValidity)
        return;
    for (int attempt = 0; attempt < kListAttempts; ++attempt) {
        FolderList list = ReadFolderList(session, GetRawName(session));
        book.SetReportedValidity(m_folder, list.state.uidValidity);
        if (IsRenumbered(session))
            Restart(list.state);
        // Some servers count mails that they don't show.
        const Uids all = Union(list.uids, list.deleted);
        const bool isWhole = all.size() + m_numbering.hiddenCount == list.state.exists;
        if (!isWhole && (attempt < kListAttempts - 1 || !ConfirmUids(session, GetRawName(session), all)))
            continue;
        // A folder that has become empty still knows how many mails it had.
        if (all.empty() && list.state.uidNext != 0 && list.state.uidNext <= m_numbering.highestUid)
            break;
        m_numbering.hiddenCount = list.state.exists - all.size();
        if (isFirst)
            book.SetListedUidNext(GetRawName(session), list.state.uidNext);
        return TakeList(std::move(list));
    }
    throw Failure(Fault::Unreadable, "The mail server's list of the folder's mails stays incomplete");
}

void SyncRun::TakeList(FolderList list) {
    m_numbering.walk.SetList(list.uids);
    m_numbering.owed.Keep([this](uint32_t uid) { return m_numbering.walk.Lists(uid); });
    m_numbering.isListCurrent = true;
    m_numbering.changedSinceList.clear();
    if (m_state == State::Offering && !m_numbering.walk.HasBegun()) {
        m_numbering.compared = list.state;
        m_numbering.deleted = list.GetDeletedFlags();
        m_numbering.comparedAt = Worker::Clock::now();
    }
    m_numbering.list = std::move(list);
}

// The program has to forget the folder's mails before it gets UIDs that mean others.
void SyncRun::Restart(const FolderState& now) {
    m_numbering = {};
    m_numbering.uidValidity = now.uidValidity;
    m_offered = {};
    m_state = State::Offering;
    TellNumbering(now.uidNext);
}

// The policy begins at the top then.
void SyncRun::TellNumbering(uint32_t uidNext) {
    const Json record = Json::object{{"uidvalidity", static_cast<int>(m_numbering.uidValidity)},
                                     {"uidnext", static_cast<int>(uidNext)}};
    CallPolicy([&](auto& policy) { policy.DoWithFlagList(DllJsonData::Make(record).Get()); });
}

// What was read of these mails is out of date.
void SyncRun::NoteChanges() {
    const Uids changed = m_account->GetFolders().GetChanged(m_folder, m_knownChanges);
    m_knownChanges += changed.size();
    m_numbering.buffer.Drop(changed);
    m_numbering.image.Doubt(changed);
    m_numbering.changedSinceList.insert(changed.begin(), changed.end());
}

std::string SyncRun::GetRawName(Session& session) const {
    return m_account->GetFolderNames().GetRawName(session, m_folder);
}

void SyncRun::GiveTurnBack() {
    m_account->GetSyncTurns().GiveBack(m_folder, this);
}

} // namespace Mailwire
