// How a synchronisation that has brought the whole folder finds out what has changed since.
#include "platform/mailwire/account/sync/SyncRun.h"
#include "platform/mailwire/record/DllJsonData.h"

#include <algorithm>
#include <iterator>

namespace Mailwire {

namespace {

using json11::Json;
using namespace std::chrono_literals;

// Where a server doesn't count the changes, only a search tells of a star. The longer its answer, the rarer.
// A folder that is asked for by itself is on the screen, and may not stay behind for long.
std::chrono::milliseconds PauseBetweenSearches(std::size_t mailCount, std::size_t unseenCount, bool isShown) {
    const std::size_t fewer = std::min(unseenCount, mailCount - std::min(unseenCount, mailCount));
    if (!isShown)
        return 10ms * mailCount;
    return std::clamp<std::chrono::milliseconds>(10ms * fewer, 10s, 30s);
}

} // namespace

void SyncRun::Ask(Session& session) {
    const std::string rawName = GetRawName(session);
    const Numbering& known = m_numbering;
    FolderStatus now;
    const auto told = m_account->GetFolders().TakeStatus(rawName); // with all other folders'
    if (told)
        now = *told;
    else if (session.IsOpen(rawName))
        now = {session.Reopen(rawName), std::nullopt};
    else
        now = ReadStatus(session, rawName);
    if (HasGoneBack(session, now.state, told.has_value())) {
        Restart(now.state);
        return Continue(m_state);
    }
    const auto isUnseen = [](const auto& mail) { return (mail.second & 1) == 0; };
    const std::size_t unseenCount =
        known.image.CountUnseen() + std::ranges::count_if(known.deleted, isUnseen);
    const auto pause = PauseBetweenSearches(now.state.exists, unseenCount, !told);
    const bool isSearchDue = now.state.modSeq == 0 && (m_account->GetFolders().TakeNews(rawName) ||
                                                       (now.unseen && *now.unseen != unseenCount) ||
                                                       Worker::Clock::now() >= known.comparedAt + pause);
    m_numbering.arrived = Union(known.arrived, m_account->GetFolders().TakeArrived(m_folder));
    if (now.state == known.compared && !isSearchDue && known.image.GetUnknown().empty() &&
        known.arrived.empty())
        return Finish();
    // Without the next UID, as many mails needn't be the same ones.
    m_numbering.needsList =
        known.compared.modSeq == 0 && (now.state != known.compared || now.state.uidNext == 0);
    Continue(State::Comparing);
}

// A server that was restored from a backup gives the UIDs of lost mails to new ones. That can't happen while
// a connection lasts. After it the newest mail tells, of the inbox and of what is asked for by itself.
bool SyncRun::HasGoneBack(Session& session, const FolderState& now, bool isToldWithOthers) {
    if (session.GetNumber() == m_numbering.session || now.uidValidity != m_numbering.uidValidity)
        return false;
    bool hasGoneBack = now.uidNext != 0 && now.uidNext < m_numbering.compared.uidNext;
    if (!hasGoneBack && isToldWithOthers && m_folder != "INBOX")
        return false;
    if (const auto [uid, date] = m_numbering.newest; !hasGoneBack && uid != 0) {
        const Fetched fetched = FetchIdentities(session, GetRawName(session), {uid});
        const auto mail = fetched.mails.find(uid);
        hasGoneBack = mail != fetched.mails.end() && mail->second.date != 0 && mail->second.date != date;
    }
    m_numbering.session = session.GetNumber();
    return hasGoneBack;
}

void SyncRun::Compare(Session& session) {
    if (std::exchange(m_numbering.needsList, false))
        return CompareList(session);
    m_numbering.needsList =
        !(m_numbering.compared.modSeq == 0 ? CompareMarks(session) : CompareChanges(session));
    if (m_numbering.needsList)
        Continue(State::Comparing);
}

// False when that is not the whole truth: mails are gone or marked as deleted, or the server doesn't count
// the changes any more.
bool SyncRun::CompareChanges(Session& session) {
    const FolderState& known = m_numbering.compared;
    session.ForgetFolder();
    m_numbering.changedSinceList.clear();
    const Fetched fetched = FetchChanges(session, GetRawName(session), known.modSeq,
                                         Union(m_numbering.image.GetUnknown(), m_numbering.arrived));
    const FolderState now = session.GetFolderState();
    FolderImage::Flags changes;
    Uids there;
    bool isDeleted = false;
    for (const auto& [uid, mail] : fetched.mails) {
        isDeleted |= mail.isDeleted;
        there.push_back(uid);
        if (mail.flags)
            changes.emplace_hint(changes.end(), uid, *mail.flags);
    }
    const FolderImage::News news = m_numbering.image.Compare(changes);
    if (fetched.refusal || isDeleted || IsRenumbered(session) || now.modSeq == 0 ||
        now.exists != known.exists + news.fresh.size())
        return false;
    m_numbering.walk.SetList(Union(m_numbering.image.GetUids(), news.fresh));
    m_numbering.list.PutFlags(changes); // the program may know a new mail that was moved here
    m_numbering.isListCurrent = true;
    TellNews(news, now, there);
    return true;
}

// False when mails have come or gone meanwhile, or another program has marked some as deleted.
bool SyncRun::CompareMarks(Session& session) {
    const FolderImage& known = m_numbering.image;
    m_numbering.changedSinceList.clear();
    const FolderList list = ReadMarks(session, GetRawName(session), known.GetUids(),
                                      2 * known.CountUnseen() < m_numbering.compared.exists);
    if (list.state != m_numbering.compared || list.GetDeletedFlags() != m_numbering.deleted)
        return false;
    TellNews(known.Compare(list), list.state, list.uids);
    return true;
}

void SyncRun::CompareList(Session& session) {
    m_numbering.isListCurrent = false;
    RequireList(session);
    if (m_state != State::Comparing) // it is numbered anew
        return Continue(m_state);
    m_numbering.deleted = m_numbering.list.GetDeletedFlags();
    TellNews(m_numbering.image.Compare(m_numbering.list), m_numbering.list.state, m_numbering.list.uids);
}

void SyncRun::TellNews(FolderImage::News news, const FolderState& now, const Uids& there) {
    Uids lost; // another program was faster than this comparison
    std::ranges::set_difference(std::exchange(m_numbering.arrived, {}), there, std::back_inserter(lost));
    news.gone = Union(news.gone, lost);
    m_numbering.compared = now;
    m_numbering.comparedAt = Worker::Clock::now();
    if (!news.gone.empty()) {
        Json::array uids;
        for (const uint32_t uid : news.gone)
            uids.push_back(static_cast<int>(uid));
        const Json record =
            Json::object{{"uidvalidity", static_cast<int>(m_numbering.uidValidity)}, {"gone", uids}};
        CallPolicy([&](auto& policy) { policy.DoWithFlagList(DllJsonData::Make(record).Get()); });
        m_numbering.image.Remove(news.gone);
    }
    m_numbering.image.Put(news.flags);
    HandOverFlags(news.flags);
    if (news.fresh.empty())
        return Finish();
    m_numbering.lowestNew = news.fresh.front();
    m_numbering.walk.Restart();
    TellNumbering(now.uidNext);
    Offer();
}

} // namespace Mailwire
