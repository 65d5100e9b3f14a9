#include "Postwerk/email/sync/intake/ConversationIntake.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"

#include <boost/algorithm/string/classification.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <boost/algorithm/string/split.hpp>

#include <algorithm>
#include <map>
#include <ranges>
#include <utility>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

auto SummaryOf(const CEMailGroupReadBean& group) {
    return std::tuple(group.m_latestEMailId, group.display_priority, group.m_date, group.m_readed,
                      group.m_starred, group.m_num);
}

// Before the message ids that mail in folders of others knows. No id holds it.
const std::string kWithOthers = "\n";

// Stands for what a mail names that came after its own answers. No id holds it, either.
std::string WithSubject(const std::string& reference, const std::string& subject) {
    return reference + "\n" + subject;
}

// Without "Re:", "AW:", "RE :" and the like, in whatever language, also after the name of a mailing list.
std::string PlainSubject(const std::string& title) {
    constexpr std::size_t kLongestMark = 16;
    const std::string plain = boost::replace_all_copy(title, "\uff1a", ":");
    std::string_view subject = plain;
    std::string lists;
    for (;;) {
        subject.remove_prefix(std::min(subject.find_first_not_of(' '), subject.size()));
        const bool isList = subject.starts_with('[');
        const std::size_t end = subject.find(isList ? ']' : ':');
        if (end == subject.npos || (!isList && (end > kLongestMark || subject.find(' ') + 1 < end)))
            return AsciiText::Lower(lists.append(subject));
        if (isList)
            lists += subject.substr(0, end + 1);
        subject.remove_prefix(end + 1);
    }
}

// Whether all mail there was written by the person.
bool HoldsWritten(CEMailDatabaseManager& database, int folderId) {
    const auto folder = database.GetFolder(folderId);
    return folder.IsValid() && (folder->m_folderType == folder_sent || folder->m_folderType == folder_drafts);
}

bool IsWritten(CEMailDatabaseManager& database, CEMailContentBean& mail) {
    return std::ranges::any_of(mail.GetLinks(),
                               [&](const auto& link) { return HoldsWritten(database, link->folderId); });
}

void SetLatest(CEMailGroupReadBean& group, const CEMailContentBean& mail) {
    group.m_latestEMailId = mail.contentid;
    group.display_priority = mail.display_priority;
    group.m_date = static_cast<int>(mail.serverdate);
}

} // namespace

bool IsOfKind(CEMailDatabaseManager& database, int folderId, int kind) {
    const auto folder = database.GetFolder(folderId);
    return folder.IsValid() && folder->GetKind() == kind;
}

bool IsOfOthers(CEMailDatabaseManager& database, int folderId) {
    const auto folder = database.GetFolder(folderId);
    return folder.IsValid() && folder->IsOfOthers();
}

bool LiesOnlyWithOthers(CEMailDatabaseManager& database, CEMailContentBean& mail) {
    const auto& links = mail.GetLinks();
    return !links.empty() &&
           std::ranges::all_of(links, [&](const auto& link) { return IsOfOthers(database, link->folderId); });
}

void RecomputeConversation(CEMailDatabaseManager& database, int groupId, LatestMail latest) {
    auto group = database.QueryEMailGroupById(groupId);
    if (!group.IsValid())
        return;
    const auto mails = database.GetEMailListByGroupId(groupId);
    if (mails.empty())
        return group.Delete();

    const auto before = SummaryOf(*group.GetBean());
    group->m_num = static_cast<int>(mails.size());
    group->m_readed = std::ranges::all_of(mails, [](const auto& mail) { return mail->IsReaded(); });
    group->m_starred = std::ranges::any_of(mails, [](const auto& mail) { return mail->IsStarred(); });
    const auto isLatest = [&](const auto& mail) { return mail->contentid == group->m_latestEMailId; };
    if (latest == LatestMail::Choose || std::ranges::none_of(mails, isLatest)) {
        const auto newest =
            std::ranges::max_element(mails, {}, [](const auto& mail) { return mail->display_priority; });
        if ((*newest)->display_priority > 0)
            SetLatest(*group.GetBean(), *newest->GetBean());
        else if (latest == LatestMail::Choose)
            SetLatest(*group.GetBean(), CEMailContentBean());
        else
            group->m_latestEMailId = 0;
    }
    if (SummaryOf(*group.GetBean()) != before)
        group.Update();
}

CConversationIntake::CConversationIntake(CEMailDatabaseManager& database, int folderId)
    : m_database(database)
    , m_isOfOthers(IsOfOthers(database, folderId))
    , m_isWritten(HoldsWritten(database, folderId))
    , m_hasOthers(std::ranges::any_of(database.GetFolderList(),
                                      [](const auto& folder) { return folder->IsOfOthers(); })) {}

int CConversationIntake::FindByThreadId(const std::string& threadId, int localId) {
    const group_ptr_t group = m_database.GetOrCreateGroupByThreadId(threadId, localId);
    if (group->m_latestEMailId == 0) // a new row, which counts a mail that it hasn't
        __UpdateGroupInfo(group->groupid);
    return group->groupid;
}

int CConversationIntake::__FixGroupIdByRefs(const std::vector<std::string>& references, unsigned date,
                                            const std::string& subject) {
    const std::string ownId = references.empty() ? "" : references.back();
    std::set<std::string> unowned; // what will lead to this conversation
    std::vector<owned_t> owned = FindOwned(references, date, unowned);
    const std::vector<owned_t> doubtful = TakeDoubtful(ownId, date, owned, unowned);
    const std::set<int> groupIds = FindJoined(ownId, owned);
    std::set<std::string> talks;
    for (const int groupId : groupIds)
        talks.insert(TiesOf(groupId).GetTalk());
    int targetId = groupIds.empty() ? __CreateNewGroupBean() : MergeAll(groupIds, unowned);
    if (const auto known = m_beginnings.find(targetId); known != m_beginnings.end() && !m_isOfOthers)
        if (date < known->second.date)
            known->second = {date, m_isWritten && references.size() > 1, known->second.isShared};
    TiesOf(targetId).Add(ownId, references, {.date = date, .isAnswer = !m_isWritten}, PlainSubject(subject));
    m_doubted.erase(targetId);
    m_toReadAgain.merge(std::exchange(m_doubted, {}));

    const std::string talk = TiesOf(targetId).GetTalk();
    if (!talk.empty())
        targetId = JoinTalk(targetId, references, doubtful, unowned);
    LeadTo(targetId, unowned);
    // An earlier mail has shown another subject than the one by which they were joined.
    if (talks.size() > (talks.contains(talk) ? 1 : 0) && TiesOf(targetId).hasLate)
        m_toReadAgain.insert(targetId);
    return targetId;
}

// The conversations that the message ids lead to. `unowned` gets those that lead nowhere yet.
std::vector<CConversationIntake::owned_t>
CConversationIntake::FindOwned(const std::vector<std::string>& references, unsigned date,
                               std::set<std::string>& unowned) {
    std::vector<owned_t> owned, beyond; // by mail here, and by mail on the other side
    const std::string side = GetSide(), otherSide = m_isOfOthers ? "" : kWithOthers;
    for (const std::string& reference : references) {
        if (reference.empty())
            continue;
        if (const int owner = FindTied(side, reference, references.back(), date))
            owned.emplace_back(reference, owner);
        else
            unowned.insert(side + reference);
        if (const int owner = m_hasOthers ? FindTied(otherSide, reference, references.back(), date) : 0)
            beyond.emplace_back(reference, owner);
    }
    if (m_isOfOthers)
        std::erase_if(beyond, [&](const owned_t& known) {
            const beginning_t& beginning = BeginningOf(known.second);
            return beginning.date != kNever && !beginning.isAnswer && !beginning.isShared;
        });
    else if (m_hasOthers)
        ChooseSide(references, date, owned, beyond);
    owned.insert(owned.end(), beyond.begin(), beyond.end());
    return owned;
}

// Anybody could send a mail with the id of another one, to make one of two conversations. One that came after
// its own answers belongs to what has known its id before, whatever it names: only that stays in `owned`.
// Gives all that it has named, or nothing for any other mail.
std::vector<CConversationIntake::owned_t> CConversationIntake::TakeDoubtful(const std::string& ownId,
                                                                            unsigned date,
                                                                            std::vector<owned_t>& owned,
                                                                            std::set<std::string>& unowned) {
    const auto known = std::ranges::find(owned, ownId, &owned_t::first);
    if (m_isWritten || known == owned.end() || !TiesOf(known->second).IsLate(ownId, date))
        return {};
    std::erase_if(unowned, [&](const std::string& reference) { return reference != GetSide() + ownId; });
    return std::exchange(owned, {*known});
}

// Honest mail may come after its answers, too, or get a new date on a new server. So what such a mail names
// counts among conversations of the same subject.
int CConversationIntake::JoinTalk(int groupId, const std::vector<std::string>& references,
                                  const std::vector<owned_t>& doubtful, std::set<std::string>& unowned) {
    const std::string talk = TiesOf(groupId).GetTalk();
    std::set<int> alike{groupId};
    for (const auto& [reference, other] : doubtful)
        if (TiesOf(other).GetTalk() == talk)
            alike.insert(other);
    for (const std::string& reference : references) {
        if (reference.empty())
            continue;
        const std::string tie = WithSubject(GetSide() + reference, talk);
        if (const int owner = FindOwner(tie))
            alike.insert(owner);
        else if (!doubtful.empty() && reference != references.back())
            unowned.insert(tie);
    }
    return MergeAll(alike, unowned);
}

void CConversationIntake::LeadTo(int groupId, const std::set<std::string>& references) {
    for (const std::string& reference : references) {
        int& owner = m_owners[reference];
        if (owner == 0) {
            m_database.CreateEMailRefId(reference, groupId);
        } else if (owner != groupId) { // nothing else ties the mail to that one
            auto known = m_database.GetOrCreateEMailRefId(reference, groupId);
            known->groupid = groupId;
            known.Update();
        }
        owner = groupId;
    }
}

int CConversationIntake::StartWith(const std::string& messageId) {
    return __FixGroupIdByRefs(FindOwner(messageId) ? std::vector<std::string>() : std::vector{messageId}, 0,
                              "");
}

void CConversationIntake::Rejoin(int mailId) {
    const auto mail = m_database.GetEMailContent(mailId);
    const auto group = mail.IsValid() ? m_database.QueryEMailGroupById(mail->groupid) : group_ptr_t();
    if (group.IsValid() && group->m_num == 1)
        m_toReadAgain.insert(group->groupid);
}

std::string CConversationIntake::GetSide() const {
    return m_isOfOthers ? kWithOthers : "";
}

int CConversationIntake::FindOwner(const std::string& reference) {
    const auto [owner, isNew] = m_owners.try_emplace(reference, 0);
    if (isNew) {
        if (const auto row = m_database.GetEMailByRefId(reference); row.IsValid())
            owner->second = row->groupid;
    }
    return owner->second;
}

// The conversation that the message id ties a mail of this id and date to.
int CConversationIntake::FindTied(const std::string& side, const std::string& reference,
                                  const std::string& ownId, unsigned date) {
    const int owner = FindOwner(side + reference);
    if (owner == 0)
        return 0;
    CConversationTies& ties = TiesOf(owner);
    if (ties.FindMissing(reference))
        return owner;
    const auto known = ties.stored.find(reference);
    if (known == ties.stored.end())
        return 0;
    CConversationTies::mail_t& mail = known->second;
    if (mail.isAnswer && mail.date > date) {
        // The person's own may have been filed after a machine's answer came.
        if (mail.id == 0 || !IsWritten(m_database, *m_database.GetEMailContent(mail.id).GetBean())) {
            m_doubted.insert(owner);
            return 0;
        }
        mail.isAnswer = false;
    }
    if (reference != ownId) // an answer shows that it is older
        mail.date = std::min(mail.date, date);
    return owner;
}

CConversationTies& CConversationIntake::TiesOf(int groupId) {
    const auto [entry, isNew] = m_ties.try_emplace(groupId);
    if (!isNew)
        return entry->second;
    CConversationTies& ties = entry->second;
    auto mails = m_database.GetEMailListByGroupId(groupId); // the latest first
    for (auto& mail : mails | std::views::reverse) {
        const std::string& all = mail->m_references;
        std::vector<std::string> references{all.substr(all.rfind(';') + 1)};
        if (!ties.stored.contains(references.front())) // as it mostly is; there may be a thousand
            boost::split(references, all, boost::is_any_of(";"));
        const bool isAnswer =
            !ties.IsLate(mail->m_messageID, mail->serverdate) || !IsWritten(m_database, *mail.GetBean());
        ties.Add(mail->m_messageID, references, {mail->serverdate, isAnswer, mail->contentid},
                 PlainSubject(mail->m_subject));
    }
    return ties;
}

// Those that a mail shows to be one: what names it, and the first of what it names. A stranger could name
// mails of many conversations, which would then be thrown away with his. What the person has written belongs
// to the last, which it answers.
std::set<int> CConversationIntake::FindJoined(const std::string& ownId, const std::vector<owned_t>& owned) {
    std::set<int> joined;
    const owned_t* first = nullptr;
    const auto isStored = [&](const owned_t& known) {
        return TiesOf(known.second).stored.contains(known.first);
    };
    for (const owned_t& known : owned) {
        if (known.first == ownId)
            joined.insert(known.second);
        else if (!first || ((m_isWritten || !isStored(*first)) && isStored(known)))
            first = &known;
    }
    if (first)
        joined.insert(first->second);
    return joined;
}

// An answer goes to what folders of others hold unless it names a conversation of the person's own that began
// before it. All else is the person's own, and takes an answer along that was read before it.
void CConversationIntake::ChooseSide(const std::vector<std::string>& references, unsigned date,
                                     const std::vector<owned_t>& owned, std::vector<owned_t>& beyond) {
    const auto isLater = [&](const owned_t& known) { return BeginsAfter(known.second, date); };
    const bool isAnswer = m_isWritten && references.size() > 1;
    if (isAnswer && (beyond.empty() || std::ranges::all_of(owned, isLater)))
        return;
    beyond.clear();
    std::set<int> groupIds;
    for (const owned_t& known : owned)
        if (!isAnswer && groupIds.insert(known.second).second && isLater(known))
            PartFromOthers(known.second);
}

CConversationIntake::beginning_t& CConversationIntake::BeginningOf(int groupId) {
    const auto [entry, isNew] = m_beginnings.try_emplace(groupId);
    beginning_t& beginning = entry->second;
    if (!isNew)
        return beginning;
    auto mails = m_database.GetEMailListByGroupId(groupId); // the latest first
    for (auto& mail : mails | std::views::reverse) {
        if (LiesOnlyWithOthers(m_database, *mail.GetBean()))
            continue;
        beginning.date = mail->serverdate;
        beginning.isAnswer = !mail->m_references.empty() && IsWritten(m_database, *mail.GetBean());
        break;
    }
    beginning.isShared = std::ranges::any_of(m_database.GetRefIdList(groupId), [](const auto& known) {
        return known->refid.starts_with(kWithOthers);
    });
    return beginning;
}

bool CConversationIntake::BeginsAfter(int groupId, unsigned date) {
    const unsigned begins = BeginningOf(groupId).date;
    return begins != kNever && begins > date;
}

// A mail that is read late may show that the person had answered one of their own.
void CConversationIntake::PartFromOthers(int groupId) {
    if (!std::exchange(BeginningOf(groupId).isShared, false))
        return; // as mostly, while a long conversation is read from its end
    auto mails = m_database.GetEMailListByGroupId(groupId);
    std::erase_if(mails, [&](auto& mail) { return !LiesOnlyWithOthers(m_database, *mail.GetBean()); });
    if (mails.empty())
        return;
    const int newId = __CreateNewGroupBean();
    for (auto& mail : mails) {
        mail->groupid = newId;
        mail.Update();
    }
    for (auto& known : m_database.GetRefIdList(groupId)) {
        if (!known->refid.starts_with(kWithOthers))
            continue;
        m_owners[known->refid] = known->groupid = newId;
        known.Update();
    }
    m_ties.erase(groupId);
    m_ties.erase(newId);
    __UpdateGroupInfo(groupId);
    __UpdateGroupInfo(newId);
}

int CConversationIntake::__CreateNewGroupBean() {
    const group_ptr_t group = m_database.CreateEMailGroup();
    group->m_num = 0; // Add counts its first mail
    m_held[group->groupid] = group;
    m_ties[group->groupid] = {};
    return group->groupid;
}

// Into the oldest.
int CConversationIntake::MergeAll(const std::set<int>& groupIds, std::set<std::string>& unowned) {
    const int targetId = *groupIds.begin();
    for (const int groupId : groupIds)
        if (groupId != targetId)
            Merge(groupId, targetId, unowned);
    return targetId;
}

void CConversationIntake::Merge(int groupId, int targetId, std::set<std::string>& unowned) {
    for (const auto& reference : m_database.GetRefIdList(groupId)) {
        unowned.insert(reference->refid);
        m_owners[reference->refid] = 0; // it goes with its conversation
    }
    TiesOf(targetId).Join(TiesOf(groupId));
    m_ties.erase(groupId);
    if (m_toReadAgain.erase(groupId))
        m_toReadAgain.insert(targetId);
    for (auto& mail : m_database.GetEMailListByGroupId(groupId)) {
        mail->groupid = targetId;
        mail.Update();
    }
    m_held.erase(groupId);
    m_beginnings.erase(targetId);
    if (auto group = m_database.QueryEMailGroupById(groupId); group.IsValid()) {
        group->m_joinedId = targetId;
        group.Delete();
    }
    __UpdateGroupInfo(targetId);
}

void CConversationIntake::Add(const CEMailContentBean& mail) {
    if (m_toRecompute.contains(mail.groupid))
        return;
    group_ptr_t& group = m_held[mail.groupid];
    if (!group.IsValid())
        group = m_database.QueryEMailGroupById(mail.groupid);
    if (group->m_num++ == 0 || mail.display_priority > group->display_priority)
        SetLatest(*group.GetBean(), mail);
    group->UpdateReadAndStarred(mail.IsReaded(), mail.IsStarred());
}

// A mail that was read late has shown that one of these, which came after it, isn't what it was taken for.
void CConversationIntake::ReadAgain(int groupId) {
    auto group = m_database.QueryEMailGroupById(groupId);
    if (!group.IsValid() || !group->m_threadId.empty()) // joined, or the server's own word
        return;
    auto mails = m_database.GetEMailListByGroupId(groupId); // the latest first
    for (auto& known : m_database.GetRefIdList(groupId)) {
        m_owners[known->refid] = 0;
        known.Delete();
    }
    m_ties[groupId] = {};
    m_beginnings.erase(groupId);
    __UpdateGroupInfo(groupId);
    for (auto& mail : mails | std::views::reverse) {
        std::vector<std::string> references;
        boost::split(references, mail->m_references, boost::is_any_of(";"));
        references.push_back(mail->m_messageID);
        const auto& links = mail->GetLinks();
        const bool isJunk = !links.empty() && std::ranges::all_of(links, [&](const auto& link) {
            return IsOfKind(m_database, link->folderId, folder_junk);
        });
        m_isOfOthers = LiesOnlyWithOthers(m_database, *mail.GetBean());
        m_isWritten = IsWritten(m_database, *mail.GetBean());
        mail->groupid = isJunk ? StartWith(mail->m_messageID)
                               : __FixGroupIdByRefs(references, mail->serverdate, mail->m_subject);
        mail.Update();
        __UpdateGroupInfo(mail->groupid);
    }
    if (mails.empty())
        return;
    // Who has it open goes on with what they have read.
    const auto seen = std::ranges::find_if(mails, [](const auto& mail) { return mail->IsReaded(); });
    group->m_joinedId = (seen == mails.end() ? mails.front() : *seen)->groupid;
    m_held.erase(groupId);
    group.Delete();
}

void CConversationIntake::Finish() {
    for (const int groupId : std::exchange(m_toReadAgain, {}))
        ReadAgain(groupId);
    for (auto& [id, group] : m_held)
        group.Update();
    for (const int groupId : m_toRecompute)
        RecomputeConversation(m_database, groupId, LatestMail::Choose);
}

} // namespace Varnu::PluginNS
