// How a synchronisation that has brought the whole folder finds out what has changed since.
#include "platform/mailwire/account/sync/SyncRun.h"
#include "platform/mailwire/record/DllJsonData.h"

#include <algorithm>
#include <iterator>

namespace Mailwire {

namespace {

using json11::Json;

// Where a server doesn't count the changes, only a list tells of a star. The longer it is, the rarer.
std::chrono::milliseconds PauseBetweenLists(std::size_t mailCount) {
    return std::chrono::milliseconds(10 * mailCount);
}

} // namespace

void SyncRun::Ask(Session& session) {
    const std::string rawName = GetRawName(session);
    const Numbering& known = m_numbering;
    FolderStatus now;
    if (const auto told = m_account->GetFolders().TakeStatus(rawName))
        now = *told;
    else if (session.IsOpen(rawName))
        now = {session.Reopen(rawName), std::nullopt};
    else
        now = ReadStatus(session, rawName);
    const bool isListDue = now.state.modSeq == 0 &&
                           (m_account->GetFolders().TakeNews(rawName) ||
                            (now.unseen && *now.unseen != known.image.CountUnseen()) ||
                            Worker::Clock::now() >= known.comparedAt + PauseBetweenLists(now.state.exists));
    if (now.state == known.compared && !isListDue && known.image.GetUnknown().empty())
        Finish();
    else
        Continue(State::Comparing);
}

void SyncRun::Compare(Session& session) {
    if (m_numbering.compared.modSeq == 0 || std::exchange(m_numbering.needsList, false))
        return CompareList(session);
    m_numbering.needsList = !CompareChanges(session);
    if (m_numbering.needsList)
        Continue(State::Comparing);
}

// False when that is not the whole truth: mails are gone, or the server doesn't count the changes any more.
bool SyncRun::CompareChanges(Session& session) {
    const FolderState& known = m_numbering.compared;
    session.ForgetFolder();
    m_numbering.changedSinceList.clear();
    const Fetched fetched =
        FetchChanges(session, GetRawName(session), known.modSeq, m_numbering.image.GetUnknown());
    const FolderState now = session.GetFolderState();
    FolderImage::Flags changes;
    for (const auto& [uid, mail] : fetched.mails) {
        if (mail.flags)
            changes.emplace_hint(changes.end(), uid, *mail.flags);
    }
    const FolderImage::News news = m_numbering.image.Compare(changes);
    if (fetched.refusal || IsRenumbered(session) || now.modSeq == 0 ||
        now.exists != known.exists + news.fresh.size())
        return false;
    Uids uids;
    std::ranges::set_union(m_numbering.image.GetUids(), news.fresh, std::back_inserter(uids));
    m_numbering.walk.SetList(std::move(uids));
    m_numbering.list.PutFlags(changes); // the program may know a new mail that was moved here
    m_numbering.isListCurrent = true;
    TellNews(news, now);
    return true;
}

void SyncRun::CompareList(Session& session) {
    m_numbering.isListCurrent = false;
    RequireList(session);
    if (m_state == State::Comparing)
        TellNews(m_numbering.image.Compare(m_numbering.list), m_numbering.list.state);
    else // it is numbered anew
        Continue(m_state);
}

void SyncRun::TellNews(const FolderImage::News& news, const FolderState& now) {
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
    TellNumbering();
    Offer();
}

} // namespace Mailwire
