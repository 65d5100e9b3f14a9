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

constexpr std::size_t kBatchSize = 200;
constexpr std::size_t kLargeBatchSize = 1000;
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
        if (m_state == State::Created)
            Continue(State::Offering);
    });
}

void SyncRun::SetSyncCount(int count) {
    Post([this, count] { m_newestCount = count; });
}

void SyncRun::SyncToIndex(int index) {
    Post([this, index] {
        m_target = std::max(m_target, index);
        const bool mayGoOn = m_state == State::Paused || (m_state == State::Owing && !m_isClosing);
        if (mayGoOn && m_walk.GetCovered() < m_target)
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
        m_account->GetFolders().SetUidValidity(m_folder, m_uidValidity);
        if (m_isClosing)
            return Finish();
        const auto isOffered = [this](uint32_t uid) {
            return std::binary_search(m_batch.uids.begin(), m_batch.uids.end(), uid);
        };
        Narrow(toFetch, isOffered);
        m_wantsAll = toFetch == m_batch.uids;
        m_toFetch = std::move(toFetch);
        m_known = std::move(known);
        Narrow(m_known, isOffered);
        Continue(State::Delivering);
    });
}

// The writer gave up. The policy's window is empty when it gets the same batch again, so nothing is removed
// and all of it fetched. After the closing batch the window would be open, so that one is never repeated.
void SyncRun::OnNoAnswer() {
    Post([this] {
        if (m_state != State::Waiting)
            return;
        if (m_isClosing || m_isRepeated)
            return End();
        m_isRepeated = true;
        m_wantsAll = false;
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
    if (m_state == State::Paused)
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
    const Uids changed = m_account->GetFolders().GetChanged(m_folder, m_knownChanges);
    m_knownChanges += changed.size();
    m_buffer.Drop(changed);
    if (m_state == State::Waiting)
        return FetchAhead(session);
    RequireList(session);
    if (m_state == State::Delivering)
        Deliver(session);
    else if (m_owed.IsDue())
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
        m_buffer.Add(m_fetching, {});
    m_isListCurrent = false;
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
    if (m_isRepeated)
        return OfferBatch(m_batch.uids);
    if (m_walk.IsAtBottom()) {
        m_isClosing = true;
        return OfferBatch({0});
    }
    const FolderBook& book = m_account->GetFolders();
    const uint32_t highestKnown =
        book.GetUidValidity(m_folder) == m_uidValidity ? book.GetHighestUid(m_folder) : 0;
    const bool isNewest = m_newestCount > 0 && highestKnown > 0 && !m_walk.HasBegun();
    m_batch = isNewest ? m_walk.Newest(m_newestCount, highestKnown)
                       : m_walk.Next(m_wantsAll ? kLargeBatchSize : kBatchSize);
    m_highestUid = std::max(m_highestUid, m_batch.uids.back());
    OfferBatch(m_batch.uids);
    if (m_wantsAll)
        Continue(State::Waiting);
}

void SyncRun::OfferBatch(const Uids& uids) {
    m_state = State::Waiting;
    m_toFetch = uids;
    const CMiniComPointerT<IFolderSyncResponse> response = new SyncResponse(shared_from_this());
    CallPolicy(
        [&](auto& policy) { policy.DoFilter(uids.data(), static_cast<int>(uids.size()), response.Get()); });
}

// A new numbering is dealt with once the answer is there.
void SyncRun::FetchAhead(Session& session) {
    if (m_isClosing || !m_wantsAll)
        return;
    if (FetchMissing(session) ? !IsRenumbered(session) : m_buffer.ReadSome(m_toFetch, kReadAtOnce))
        Continue(State::Waiting);
}

void SyncRun::Deliver(Session& session) {
    Narrow(m_toFetch, [this](uint32_t uid) { return m_walk.Lists(uid); });
    if (FetchMissing(session)) {
        if (IsRenumbered(session))
            m_isListCurrent = false;
    } else if (!m_toFetch.empty()) {
        if (!m_buffer.ReadSome(m_toFetch, kReadAtOnce))
            HandOverBatch();
    } else if (!m_known.empty()) {
        HandOverFlags(session);
    }
    if (m_toFetch.empty() && m_known.empty())
        Conclude();
    else
        Continue(State::Delivering);
}

// False when nothing is missing. While all is wanted, a fast line also brings mails of the next batches.
bool SyncRun::FetchMissing(Session& session) {
    Uids uids = m_buffer.GetMissing(m_toFetch);
    if (uids.empty())
        return false;
    const std::size_t count = std::max(kBatchSize, session.GetHelping() / kBytesOfMail);
    uids.resize(std::min(uids.size(), count));
    if (m_wantsAll && m_newestCount == 0) {
        const Uids older = m_buffer.GetMissing(m_walk.Peek(static_cast<long>(count - uids.size())));
        uids.insert(uids.begin(), older.begin(), older.end());
    }
    m_fetching = uids;
    Fetched fetched = FetchHeaders(session, GetRawName(session), uids);
    m_fetching.clear();
    m_brokenFetches = 0;
    if (!IsRenumbered(session))
        m_buffer.Add(uids, std::move(fetched));
    return true;
}

void SyncRun::FetchOwed(Session& session) {
    const Uids uids = m_owed.Pick();
    const std::string rawName = GetRawName(session);
    MailBuffer buffer;
    if (uids.size() == 1)
        buffer.Add(uids.front(), FetchByAllMeans(session, rawName, uids.front()));
    else
        buffer.Add(uids, FetchHeaders(session, rawName, uids));
    if (IsRenumbered(session)) {
        m_isListCurrent = false;
    } else {
        Uids lacking;
        HandOver(buffer.Take(uids, lacking));
        m_owed.OnAnswer(uids, lacking);
        NoteHighestUid();
    }
    if (!m_owed.IsEmpty() && !m_owed.IsDue()) {
        m_isListCurrent = false; // they may be gone by the next time
        if (!std::exchange(m_hasReportedOwed, true))
            ReportError(Refused(Refusal::No, "The mail server does not hand over all mails of " + m_folder));
    }
    GiveTurnBack();
    Continue(m_state);
}

void SyncRun::HandOverBatch() {
    Uids lacking;
    HandOver(m_buffer.Take(std::exchange(m_toFetch, {}), lacking));
    if (lacking.empty())
        return;
    m_owed.Add(lacking);
    m_isListCurrent = false; // most likely they are gone
}

void SyncRun::HandOver(const Json::array& mails) {
    if (mails.empty() || m_isReleased)
        return;
    m_account->GetTexts().Expect({m_folder, m_uidValidity}, mails);
    CallPolicy([&](auto& policy) { policy.DoWithHeaderList(MakeRecord(mails).Get()); });
}

// A server refuses for single mails that are gone, after it has sent the others.
void SyncRun::HandOverFlags(Session& session) {
    const Fetched fetched = FetchFlags(session, GetRawName(session), m_known);
    if (IsRenumbered(session)) {
        m_isListCurrent = false;
        return;
    }
    if (fetched.refusal && fetched.refusal->IsTemporaryRefusal())
        throw Failure(*fetched.refusal);
    // The person may have marked some while the server was answering.
    Uids changed = m_account->GetFolders().GetChanged(m_folder, m_knownChanges);
    std::sort(changed.begin(), changed.end());
    Json::array flags;
    for (const auto& [uid, mail] : fetched.mails) {
        if (mail.flags && !std::binary_search(changed.begin(), changed.end(), uid))
            flags.push_back(Json::object{{"uid", static_cast<int>(uid)}, {"flag", *mail.flags}});
    }
    m_known.clear();
    CallPolicy([&](auto& policy) { policy.DoWithFlagList(MakeRecord(flags).Get()); });
}

void SyncRun::Conclude() {
    m_isRepeated = false;
    NoteHighestUid();
    m_buffer.Drop(m_batch.uids);
    GiveTurnBack();
    const bool isMoreWanted = IsMoreWanted();
    if (m_walk.IsAtBottom() || isMoreWanted)
        Continue(State::Offering);
    else
        Finish();
}

// A later look at the newest mails has to cover those that are owed.
void SyncRun::NoteHighestUid() {
    FolderBook& book = m_account->GetFolders();
    const uint32_t highestKnown = book.GetHighestUid(m_folder);
    if (!m_isReleased && !m_isRepeated && (highestKnown == 0 || m_walk.CoversAllAbove(highestKnown)))
        book.RaiseHighestUid(m_folder, m_owed.IsEmpty() ? m_highestUid : m_owed.GetLowest() - 1);
}

bool SyncRun::IsMoreWanted() {
    const Json progress =
        Json::object{{"from", m_batch.from}, {"to", m_batch.to}, {"count", m_walk.GetCount()}};
    bool isMoreWanted = false;
    CallPolicy([&](auto& policy) { isMoreWanted = policy.IsContinue(MakeRecord(progress).Get()); });
    return m_newestCount == 0 && (isMoreWanted || m_walk.GetCovered() < m_target);
}

// Nothing may be offered after the closing batch.
void SyncRun::Finish() {
    m_buffer.Clear();
    GiveTurnBack();
    if (!m_owed.IsEmpty())
        return ContinueAt(State::Owing, m_owed.GetDue());
    if (m_isReleased || m_isClosing)
        End();
    else
        m_state = State::Paused;
    m_isListCurrent = false;
    CallPolicy([&](auto& policy) { policy.OnSyncFinished(0); });
}

void SyncRun::End() {
    m_state = State::Ended;
    GiveTurnBack();
}

void SyncRun::RequireList(Session& session) {
    FolderBook& book = m_account->GetFolders();
    // Mail that came in since would be missing in an old list, and the first window is open upwards.
    const bool isFirst = m_state == State::Offering && !m_walk.HasBegun();
    if (m_isListCurrent && !isFirst && book.GetReportedValidity(m_folder) == m_uidValidity)
        return;
    for (int attempt = 0; attempt < kListAttempts; ++attempt) {
        Uids uids = ReadUids(session, GetRawName(session));
        const FolderState& folder = session.GetFolderState();
        book.SetReportedValidity(m_folder, folder.uidValidity);
        if (IsRenumbered(session))
            Restart(folder.uidValidity);
        // Some servers count mails that they don't show.
        if (uids.size() == folder.exists ||
            (attempt == kListAttempts - 1 && ConfirmUids(session, GetRawName(session), uids))) {
            m_walk.SetList(std::move(uids));
            m_owed.Keep([this](uint32_t uid) { return m_walk.Lists(uid); });
            m_isListCurrent = true;
            if (m_state == State::Offering && !m_walk.HasBegun())
                book.SetListedUidNext(GetRawName(session), folder.uidNext);
            return;
        }
    }
    throw Failure(Fault::Unreadable, "The mail server's list of the folder's mails stays incomplete");
}

// The program has to forget the folder's mails before it gets UIDs that mean others.
void SyncRun::Restart(uint32_t uidValidity) {
    m_uidValidity = uidValidity;
    m_walk.Restart();
    m_isListCurrent = false;
    m_highestUid = 0;
    m_isClosing = false;
    m_isRepeated = false;
    m_wantsAll = false;
    m_toFetch.clear();
    m_known.clear();
    m_buffer.Clear();
    m_owed = {};
    m_state = State::Offering;
    CallPolicy([&](auto& policy) {
        policy.DoWithFlagList(MakeRecord(Json::object{{"uidvalidity", static_cast<int>(uidValidity)}}).Get());
    });
}

std::string SyncRun::GetRawName(Session& session) const {
    return m_account->GetFolderNames().GetRawName(session, m_folder);
}

void SyncRun::GiveTurnBack() {
    m_account->GetSyncTurns().GiveBack(m_folder, this);
}

} // namespace Mailwire
