// How the mails and flags that the program has asked for reach it.
#include "platform/mailwire/account/sync/SyncRun.h"
#include "platform/mailwire/imap/Mails.h"
#include "platform/mailwire/record/DllJsonData.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <utility>

namespace Mailwire {

namespace {

using json11::Json;

constexpr std::size_t kFewest = 200;       // mails in one exchange, unless fewer are missing
constexpr std::size_t kBytesOfMail = 1000; // about, of its header and structure
constexpr std::size_t kReadAtOnce = 200;   // the person's commands wait meanwhile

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
    Uids uids = owed.Pick();
    MailBuffer buffer;
    FetchOwedHeaders(session, uids, buffer);
    std::map<uint32_t, std::vector<RawPart>> wholeMails;
    if (const Uids whole = ChooseWhole(session.GetHelping(), uids); !whole.empty()) {
        Fetched fetched = FetchWhole(session, GetRawName(session), whole);
        for (const uint32_t uid : whole) {
            const FetchedMail mail = fetched.refusal ? FetchedMail() : std::move(fetched.mails[uid]);
            m_numbering.unreadable.erase(uid);
            buffer.Add(uid, mail.WholeToRecord());
            wholeMails[uid] = ReadParts(mail.section.value_or(""));
        }
    }
    if (IsRenumbered(session)) {
        m_numbering.isListCurrent = false;
    } else {
        Uids lacking;
        HandOver(buffer.Take(uids, lacking), std::move(wholeMails));
        owed.OnAnswer(uids, lacking);
        m_numbering.image.Put(std::exchange(m_offered.told, {}));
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

// A server may tell of a mail only in a way that can't be read, or refuse to take it apart.
void SyncRun::FetchOwedHeaders(Session& session, const Uids& uids, MailBuffer& buffer) {
    Uids unknown = uids;
    std::erase_if(unknown, [&](uint32_t uid) { return m_numbering.unreadable.contains(uid); });
    if (unknown.empty())
        return;
    Fetched fetched = FetchHeaders(session, GetRawName(session), unknown, true);
    const bool isBusy = fetched.refusal && fetched.refusal->isTemporaryRefusal;
    for (const uint32_t uid : unknown) {
        const FetchedMail& mail = fetched.mails[uid];
        Json record = mail.ToRecord();
        if (record.is_null() && !isBusy && (mail.section || uids.size() == 1))
            m_numbering.unreadable[uid] = mail.size;
        else
            buffer.Add(uid, std::move(record));
    }
}

// The newest that fit into one exchange, and one in any case. The others wait.
Uids SyncRun::ChooseWhole(std::size_t bytes, Uids& uids) {
    Uids chosen, others;
    for (const uint32_t uid : uids | std::views::reverse) {
        const auto found = m_numbering.unreadable.find(uid);
        if (found == m_numbering.unreadable.end())
            continue;
        const std::size_t size = found->second;
        (chosen.empty() || size <= bytes ? chosen : others).push_back(uid);
        bytes -= std::min(bytes, size);
    }
    std::ranges::reverse(chosen);
    std::ranges::reverse(others);
    m_numbering.owed.PutBack(others);
    std::erase_if(uids, [&](uint32_t uid) { return std::ranges::binary_search(others, uid); });
    return chosen;
}

void SyncRun::HandOverBatch() {
    Uids lacking;
    HandOver(m_numbering.buffer.Take(std::exchange(m_offered.toFetch, {}), lacking));
    if (lacking.empty())
        return;
    m_numbering.owed.Add(lacking);
    m_numbering.isListCurrent = false; // most likely they are gone
}

void SyncRun::HandOver(const Json::array& mails, std::map<uint32_t, std::vector<RawPart>> wholeMails) {
    if (mails.empty() || m_isReleased)
        return;
    TextStock& texts = m_account->GetTexts();
    const TextStock::Shelf shelf{m_folder, m_numbering.uidValidity};
    texts.Expect(shelf, mails);
    for (auto& [uid, parts] : wholeMails)
        texts.PutExpected(shelf, uid, std::move(parts));
    for (const Json& mail : mails) {
        const auto uid = static_cast<uint32_t>(mail["uid"].int_value());
        m_offered.told[uid] = mail["flag"].int_value();
        m_numbering.newest = std::max(m_numbering.newest, {uid, mail["serverdate"].int_value()});
    }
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
    FolderImage::Flags flags = std::exchange(m_offered.told, {});
    for (const uint32_t uid : m_offered.batch.uids)
        flags.emplace(uid, m_numbering.list.GetFlags(uid));
    for (const uint32_t uid : m_numbering.changedSinceList)
        if (const auto changed = flags.find(uid); changed != flags.end())
            changed->second = FolderImage::kUnknown;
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
