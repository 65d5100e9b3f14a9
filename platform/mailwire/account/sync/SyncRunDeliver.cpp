// How the mails and flags that the program has asked for reach it.
#include "platform/mailwire/account/sync/SyncRun.h"
#include "platform/mailwire/imap/Mails.h"
#include "platform/mailwire/record/DllJsonData.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace Mailwire {

namespace {

using json11::Json;

constexpr std::size_t kFewest = 200;       // mails in one exchange, unless fewer are missing
constexpr std::size_t kBytesOfMail = 1000; // about, of its header and structure
constexpr std::size_t kReadAtOnce = 200;   // the person's commands wait meanwhile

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
    std::erase_if(m_offered.toFetch, std::not_fn(isListed));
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
    const std::size_t count = std::max(kFewest, session.GetHelping() / kBytesOfMail);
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
    CallPolicy([&](auto& policy) { policy.DoWithHeaderList(DllJsonData::Make(mails).Get()); });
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
        CallPolicy([&](auto& policy) { policy.DoWithFlagList(DllJsonData::Make(records).Get()); });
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
    CallPolicy([&](auto& policy) { isMoreWanted = policy.IsContinue(DllJsonData::Make(progress).Get()); });
    return m_newestCount == 0 && (isMoreWanted || m_numbering.walk.GetCovered() < m_target);
}

} // namespace Mailwire
