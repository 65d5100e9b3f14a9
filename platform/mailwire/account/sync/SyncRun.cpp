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
constexpr std::size_t kBytesOfMail = 1000; // about, of its header and structure
constexpr std::size_t kReadAtOnce = 200;   // the person's commands wait meanwhile
constexpr int kFetchAttempts = 3;
constexpr int kListAttempts = 5;
constexpr auto kPauseBeforeRepeat = 2s;
constexpr auto kPauseAfterNonsense = 60s;

using Record = CMiniComPointerT<IDllJsonData>;

Record MakeRecord(const Json& value) {
    return new DllJsonData(value);
}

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

// A server may tell of a mail only in a way that can't be read, or refuse to take it apart.
Json FetchByAllMeans(Session& session, const std::string& rawFolder, uint32_t uid) {
    Fetched fetched = FetchHeaders(session, rawFolder, {uid});
    const Json record = fetched.mails[uid].ToRecord();
    if (!record.is_null() || (fetched.refusal && fetched.refusal->IsTemporaryRefusal()))
        return record;
    fetched = FetchWhole(session, rawFolder, uid);
    return fetched.refusal ? Json() : fetched.mails[uid].WholeToRecord();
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

// A new numbering is dealt with once the answer is there.
void SyncRun::FetchAhead(Session& session) {
    if (m_offered.isClosing || !m_numbering.wantsAll)
        return;
    if (FetchMissing(session) ? !IsRenumbered(session)
                              : m_numbering.buffer.ReadSome(m_offered.toFetch, kReadAtOnce))
        Continue(State::Waiting);
}

void SyncRun::Deliver(Session& session) {
    const auto isListed = [this](uint32_t uid) { return m_numbering.walk.Lists(uid); };
    Narrow(m_offered.toFetch, isListed);
    if (FetchMissing(session)) {
        if (IsRenumbered(session))
            m_numbering.isListCurrent = false;
    } else if (!m_offered.toFetch.empty()) {
        if (!m_numbering.buffer.ReadSome(m_offered.toFetch, kReadAtOnce))
            HandOverBatch();
    } else if (!m_offered.known.empty()) {
        FolderImage::Flags flags;
        for (const uint32_t uid : std::exchange(m_offered.known, {})) {
            if (isListed(uid))
                flags.emplace_hint(flags.end(), uid, m_numbering.list.GetFlags(uid));
        }
        HandOverFlags(flags);
    }
    if (m_offered.toFetch.empty() && m_offered.known.empty())
        Conclude();
    else
        Continue(State::Delivering);
}

// False when nothing is missing. While all is wanted, a fast line also brings mails of the next batches.
bool SyncRun::FetchMissing(Session& session) {
    MailBuffer& buffer = m_numbering.buffer;
    Uids uids = buffer.GetMissing(m_offered.toFetch);
    if (uids.empty())
        return false;
    const std::size_t count = std::max<std::size_t>(kBatchSize, session.GetHelping() / kBytesOfMail);
    uids.resize(std::min(uids.size(), count));
    if (m_numbering.wantsAll && !m_numbering.isWhole && m_newestCount == 0) {
        const Uids older = buffer.GetMissing(m_numbering.walk.Peek(static_cast<long>(count - uids.size())));
        uids.insert(uids.begin(), older.begin(), older.end());
    }
    m_fetching = uids;
    Fetched fetched = FetchHeaders(session, GetRawName(session), uids);
    m_fetching.clear();
    m_brokenFetches = 0;
    if (!IsRenumbered(session))
        buffer.Add(uids, std::move(fetched));
    return true;
}

void SyncRun::FetchOwed(Session& session) {
    OwedMails& owed = m_numbering.owed;
    const Uids uids = owed.Pick();
    const std::string rawName = GetRawName(session);
    MailBuffer buffer;
    if (uids.size() == 1)
        buffer.Add(uids.front(), FetchByAllMeans(session, rawName, uids.front()));
    else
        buffer.Add(uids, FetchHeaders(session, rawName, uids));
    if (IsRenumbered(session)) {
        m_numbering.isListCurrent = false;
    } else {
        Uids lacking;
        HandOver(buffer.Take(uids, lacking));
        owed.OnAnswer(uids, lacking);
        NoteHighestUid();
    }
    if (!owed.IsEmpty() && !owed.IsDue()) {
        m_numbering.isListCurrent = false; // they may be gone by the next time
        if (!std::exchange(m_hasReportedOwed, true))
            ReportError(Refused(Refusal::No, "The mail server does not hand over all mails of " + m_folder));
    }
    GiveTurnBack();
    Continue(m_state);
}

void SyncRun::HandOverBatch() {
    Uids lacking;
    HandOver(m_numbering.buffer.Take(std::exchange(m_offered.toFetch, {}), lacking));
    if (lacking.empty())
        return;
    m_numbering.owed.Add(lacking);
    m_numbering.isListCurrent = false; // most likely they are gone
}

void SyncRun::HandOver(const Json::array& mails) {
    if (mails.empty() || m_isReleased)
        return;
    m_account->GetTexts().Expect({m_folder, m_numbering.uidValidity}, mails);
    CallPolicy([&](auto& policy) { policy.DoWithHeaderList(MakeRecord(mails).Get()); });
}

// The person may have marked some since the server told them.
void SyncRun::HandOverFlags(const FolderImage::Flags& flags) {
    NoteChanges();
    Json::array records;
    for (const auto& [uid, word] : flags) {
        if (!m_numbering.changedSinceList.contains(uid))
            records.push_back(Json::object{{"uid", static_cast<int>(uid)}, {"flag", word}});
    }
    if (!records.empty())
        CallPolicy([&](auto& policy) { policy.DoWithFlagList(MakeRecord(records).Get()); });
}

void SyncRun::Conclude() {
    m_offered.isRepeated = false;
    NoteHighestUid();
    NoteImage();
    m_numbering.buffer.Drop(m_offered.batch.uids);
    GiveTurnBack();
    const bool isMoreWanted = IsMoreWanted();
    if (m_numbering.isWhole ? m_numbering.walk.CountFrom(m_numbering.lowestNew) > 0
                            : m_numbering.walk.IsAtBottom() || isMoreWanted)
        Continue(State::Offering);
    else
        Finish();
}

// A later look at the newest mails has to cover those that are owed.
void SyncRun::NoteHighestUid() {
    FolderBook& book = m_account->GetFolders();
    const uint32_t highestKnown = book.GetHighestUid(m_folder);
    const OwedMails& owed = m_numbering.owed;
    if (!m_isReleased && !m_offered.isRepeated &&
        (highestKnown == 0 || m_numbering.walk.CoversAllAbove(highestKnown)))
        book.RaiseHighestUid(m_folder, owed.IsEmpty() ? m_numbering.highestUid : owed.GetLowest() - 1);
}

void SyncRun::NoteImage() {
    FolderImage::Flags flags;
    for (const uint32_t uid : m_offered.batch.uids)
        flags.emplace_hint(flags.end(), uid,
                           m_numbering.changedSinceList.contains(uid) ? FolderImage::kUnknown
                                                                      : m_numbering.list.GetFlags(uid));
    m_numbering.image.Put(flags);
}

bool SyncRun::IsMoreWanted() {
    const FolderWalk::Batch& batch = m_offered.batch;
    const Json progress =
        Json::object{{"from", batch.from}, {"to", batch.to}, {"count", m_numbering.walk.GetCount()}};
    bool isMoreWanted = false;
    CallPolicy([&](auto& policy) { isMoreWanted = policy.IsContinue(MakeRecord(progress).Get()); });
    return m_newestCount == 0 && (isMoreWanted || m_numbering.walk.GetCovered() < m_target);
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
    if (m_numbering.isListCurrent && !isFirst &&
        book.GetReportedValidity(m_folder) == m_numbering.uidValidity)
        return;
    for (int attempt = 0; attempt < kListAttempts; ++attempt) {
        FolderList list = ReadFolderList(session, GetRawName(session));
        book.SetReportedValidity(m_folder, list.state.uidValidity);
        if (IsRenumbered(session))
            Restart(list.state.uidValidity);
        // Some servers count mails that they don't show.
        const bool isWhole = list.uids.size() + m_numbering.hiddenCount == list.state.exists;
        if (!isWhole &&
            (attempt < kListAttempts - 1 || !ConfirmUids(session, GetRawName(session), list.uids)))
            continue;
        // A folder that has become empty still knows how many mails it had.
        if (list.uids.empty() && list.state.uidNext != 0 && list.state.uidNext <= m_numbering.highestUid)
            break;
        m_numbering.hiddenCount = list.state.exists - list.uids.size();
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
        m_numbering.comparedAt = Worker::Clock::now();
    }
    m_numbering.list = std::move(list);
}

// The program has to forget the folder's mails before it gets UIDs that mean others.
void SyncRun::Restart(uint32_t uidValidity) {
    m_numbering = {};
    m_numbering.uidValidity = uidValidity;
    m_offered = {};
    m_state = State::Offering;
    TellNumbering();
}

// The policy begins at the top then.
void SyncRun::TellNumbering() {
    const Json record = Json::object{{"uidvalidity", static_cast<int>(m_numbering.uidValidity)}};
    CallPolicy([&](auto& policy) { policy.DoWithFlagList(MakeRecord(record).Get()); });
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
