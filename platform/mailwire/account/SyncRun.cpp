#include "platform/mailwire/account/SyncRun.h"

#include "DllUIWrapper/helper/GuardedCall.h"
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
constexpr std::size_t kLongestFetch = 200; // the person's commands wait for one
constexpr int kListAttempts = 5;
constexpr auto kPauseBeforeRepeat = 2s;
constexpr auto kPauseAfterNonsense = 60s;

using Record = CMiniComPointerT<IDllJsonData>;

Record MakeRecord(const Json& value) {
    return new DllJsonData(value);
}

class Response : public CBaseMiniComImplT<Response, IFolderSyncResponse> {
public:
    explicit Response(std::shared_ptr<SyncRun> run) : m_run(std::move(run)) {}
    ~Response() override {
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

Uids First(const Uids& uids) {
    return Uids(uids.begin(), uids.begin() + std::min(uids.size(), kLongestFetch));
}

// A server refuses a command for single mails that are gone or damaged, after it has sent the others.
void AllowRefusal(const std::function<void()>& fetch) {
    try {
        fetch();
    } catch (const Failure& failure) {
        if (failure.GetResult().code != 0)
            throw;
    }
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
        if (m_state == State::Paused && m_walk.GetCovered() < m_target)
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
        const auto isWanted = [&](uint32_t uid) {
            return std::binary_search(toFetch.begin(), toFetch.end(), uid);
        };
        Narrow(toFetch, isOffered);
        m_wantsAll = toFetch == m_batch.uids;
        Narrow(m_toFetch, isWanted);
        std::erase_if(m_mails, [&](const auto& mail) { return !isWanted(mail.first); });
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
        Continue(State::Offering, Worker::Clock::now() + kPauseBeforeRepeat);
    });
}

void SyncRun::Post(std::function<void()> change) {
    m_account->GetWork().Post([self = shared_from_this(), change = std::move(change)] { change(); });
}

void SyncRun::Continue(State state, Worker::Clock::time_point due) {
    m_state = state;
    if (std::exchange(m_isStepQueued, true))
        return;
    Link::Task task;
    task.run = [self = shared_from_this()](Session& session) { self->Step(session); };
    task.onFailure = [self = shared_from_this()](const Result& result) { self->OnFailure(result); };
    task.priority = Link::Priority::Sync;
    task.isPatient = true;
    m_account->GetWork().Run(std::move(task), due);
}

void SyncRun::Step(Session& session) {
    m_isStepQueued = false;
    m_fetching.clear();
    if (m_isReleased || m_state == State::Ended)
        return End();
    const auto retry = [weak = weak_from_this()] {
        if (const auto self = weak.lock())
            self->Continue(self->m_state);
    };
    if (!m_account->GetSyncTurns().Take(m_folder, this, retry))
        return;
    if (m_state == State::Waiting)
        return FetchAhead(session);
    OpenFolder(session);
    if (m_state == State::Offering)
        Offer();
    else
        Deliver(session);
}

void SyncRun::OnFailure(const Result& result) {
    m_isStepQueued = false;
    if (m_isReleased)
        return End();
    if (StepsAround(result))
        return Continue(m_state);
    if (result.code != static_cast<int>(Fault::Stopped))
        CallPolicy([&](auto& policy) { policy.DoWhenError(MakeErrorCode(result).Get()); });
    if (result.code == 0) // refused: the folder is gone
        return End();
    m_isListCurrent = false;
    GiveTurnBack();
    const bool isUnreadable = result.code == static_cast<int>(Fault::Unreadable);
    Continue(m_state, Worker::Clock::now() + (isUnreadable ? kPauseAfterNonsense : 0s));
}

// One mail whose structure can't be read spoils the reply for all: they are fetched one by one then, and that
// one as a whole. What can't even be read so is left out.
bool SyncRun::StepsAround(const Result& result) {
    if (result.code != static_cast<int>(Fault::Unreadable) || m_fetching.empty())
        return false;
    if (m_fetching.size() > 1)
        m_fetchesSingly = true;
    else if (!m_unreadable.insert(m_fetching.front()).second)
        std::erase(m_toFetch, m_fetching.front());
    return true;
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
    m_mails.clear();
    const CMiniComPointerT<IFolderSyncResponse> response = new Response(shared_from_this());
    CallPolicy(
        [&](auto& policy) { policy.DoFilter(uids.data(), static_cast<int>(uids.size()), response.Get()); });
}

// A new numbering is noticed once the answer is there.
void SyncRun::FetchAhead(Session& session) {
    session.Open(GetRawName());
    if (session.GetUidValidity() != m_uidValidity)
        return;
    FetchMails(session);
    if (!m_toFetch.empty())
        Continue(State::Waiting);
}

void SyncRun::Deliver(Session& session) {
    Narrow(m_toFetch, [this](uint32_t uid) { return m_walk.Lists(uid); });
    if (!m_toFetch.empty() || !m_mails.empty()) {
        FetchMails(session);
        if (m_toFetch.empty() || m_mails.size() >= kLargeBatchSize)
            HandOverMails();
    } else if (!m_known.empty()) {
        HandOverFlags(session);
    }
    if (m_toFetch.empty() && m_known.empty())
        Conclude();
    else
        Continue(State::Delivering);
}

void SyncRun::FetchMails(Session& session) {
    const auto fetch = [&](const Uids& some) {
        m_fetching = some;
        AllowRefusal([&] {
            if (some.size() == 1 && m_unreadable.contains(some.front()))
                FetchMailWhole(session, some.front(), m_mails);
            else
                Mailwire::FetchMails(session, some, m_mails);
        });
        m_fetching.clear();
    };
    const Uids uids = First(m_toFetch);
    Uids missing = uids;
    std::erase_if(missing, [this](uint32_t uid) { return m_mails.contains(uid); });
    if (m_fetchesSingly) {
        for (const uint32_t uid : missing)
            fetch({uid});
    } else if (!missing.empty()) {
        fetch(missing);
    }
    m_toFetch.erase(m_toFetch.begin(), m_toFetch.begin() + uids.size());
}

void SyncRun::HandOverMails() {
    Json::array mails;
    for (auto& [uid, mail] : m_mails)
        mails.push_back(std::move(mail));
    m_mails.clear();
    if (!mails.empty())
        CallPolicy([&](auto& policy) { policy.DoWithHeaderList(MakeRecord(mails).Get()); });
}

void SyncRun::HandOverFlags(Session& session) {
    const Uids uids = First(m_known);
    Json::array flags;
    AllowRefusal([&] { FetchFlags(session, uids, flags); });
    m_known.erase(m_known.begin(), m_known.begin() + uids.size());
    CallPolicy([&](auto& policy) { policy.DoWithFlagList(MakeRecord(flags).Get()); });
}

void SyncRun::Conclude() {
    FolderBook& book = m_account->GetFolders();
    const uint32_t highestKnown = book.GetHighestUid(m_folder);
    if (highestKnown == 0 || m_walk.CoversAllAbove(highestKnown))
        book.RaiseHighestUid(m_folder, m_highestUid);
    m_isRepeated = false;
    m_fetchesSingly = false;
    m_unreadable.clear();
    GiveTurnBack();
    const bool isMoreWanted = IsMoreWanted();
    if (m_walk.IsAtBottom() || isMoreWanted)
        Continue(State::Offering);
    else
        Finish();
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

void SyncRun::OpenFolder(Session& session) {
    // Mail that came in since would be missing in an old list, and the first window is open upwards.
    if (m_state == State::Offering && !m_walk.HasBegun())
        m_isListCurrent = false;
    if (m_isListCurrent) {
        session.Open(GetRawName());
        CheckUidValidity(session);
    }
    if (!m_isListCurrent)
        ReadList(session);
}

void SyncRun::ReadList(Session& session) {
    for (int attempt = 0; attempt < kListAttempts; ++attempt) {
        const FolderState folder = session.Reopen(GetRawName());
        CheckUidValidity(session);
        Uids uids = ReadUids(session);
        if (uids.size() == folder.exists) {
            m_walk.SetList(std::move(uids));
            m_isListCurrent = true;
            m_account->GetFolders().SetListedUidNext(m_folder, folder.uidNext);
            return;
        }
    }
    throw Failure(Fault::Unreadable, "The mail server's list of the folder's mails stays incomplete");
}

// The program has to forget the folder's mails before it gets UIDs that mean others.
void SyncRun::CheckUidValidity(Session& session) {
    const uint32_t validity = session.GetUidValidity();
    if (validity == m_uidValidity)
        return;
    m_uidValidity = validity;
    m_walk.Restart();
    m_isListCurrent = false;
    m_highestUid = 0;
    m_isRepeated = false;
    m_wantsAll = false;
    m_toFetch.clear();
    m_known.clear();
    m_mails.clear();
    m_state = State::Offering;
    CallPolicy([&](auto& policy) {
        policy.DoWithFlagList(MakeRecord(Json::object{{"uidvalidity", static_cast<int>(validity)}}).Get());
    });
}

std::string SyncRun::GetRawName() const {
    return m_account->GetFolders().GetRawName(m_folder);
}

void SyncRun::GiveTurnBack() {
    m_account->GetSyncTurns().GiveBack(m_folder, this);
}

} // namespace Mailwire
