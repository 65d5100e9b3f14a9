/*
 * Turns what is in sight, one mail or a list of conversations, into the mails that a command works
 * on. A single mail is looked up by its id. Conversations are read through the group manager, or
 * from the store when GetChosen gathers what is to be moved or deleted. IsWithin and GetChosen
 * leave out what came unseen in them: by the page's own record or, in GetChosen once SelectAfter
 * has noted times, by comparing dates.
 */
#include "Postwerk/email/ui/menu/MailInSight.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/FindMail.h"
#include "Postwerk/email/page/data/EMailJSPageManger.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <algorithm>
#include <ctime>
#include <iterator>
#include <ranges>

namespace Varnu::PluginNS {
namespace {

// Null without a context or its services, so each caller has to check the result.
boost::shared_ptr<CEMailGroup> FindGroup(const CMailInSight::context_ptr& context, int groupId) {
    const auto services = context ? context->AppRes() : nullptr;
    return services ? services->EMailGroupManager()->GetGroup(groupId) : nullptr;
}

// Unless there is nothing else, and so nothing else that the person could mean.
std::vector<int> WithoutUnseen(std::vector<int> mailIds, const id_set_t& unseen) {
    const auto isSeen = [&](int id) { return !unseen.contains(id); };
    // Of 5, 6 and 7 with 7 unseen, 5 and 6 stay; with all three unseen, all three stay.
    if (std::ranges::any_of(mailIds, isSeen))
        std::erase_if(mailIds, std::not_fn(isSeen));
    return mailIds;
}

} // namespace

boost::shared_ptr<CEMailInfo> CMailInSight::GetMail() const {
    if (m_mailId)
        return FindMail(m_context, m_mailId);
    // Just the first conversation counts here, even when several are selected.
    const auto group = IsNothing() ? nullptr : FindGroup(m_context, m_groupIds.front());
    return group ? AnsweredMail::Newest(*group, m_folderId, __GetUnseen()) : nullptr;
}

boost::shared_ptr<CEMailInfo> CMailInSight::GetAnsweredMail() const {
    // A single mail leaves nothing to choose, and a conversation that can't be found gives no
    // choice, so both end in GetMail.
    const auto group = IsNothing() || m_mailId ? nullptr : FindGroup(m_context, m_groupIds.front());
    return group ? AnsweredMail::Of(*group, m_folderId, __GetUnseen()) : GetMail();
}

id_set_t CMailInSight::__GetUnseen() const {
    // Without a session, or when its page isn't found, nothing counts as unseen.
    const auto page =
        m_sessionId.empty() ? nullptr : UI::CEMailJSPageManger::GetInstance()->Find(m_sessionId);
    return page ? page->GetUnseen() : id_set_t();
}

// A single mail is given whatever folder it lies in. Conversations give what MailsInFolder finds,
// and one whose group is missing is skipped.
email_list_t CMailInSight::GetMails() const {
    if (m_mailId) {
        const auto mail = FindMail(m_context, m_mailId);
        return mail ? email_list_t{mail} : email_list_t();
    }
    email_list_t mails;
    for (const int groupId : m_groupIds)
        if (const auto group = FindGroup(m_context, groupId))
            std::ranges::copy(MailsInFolder(*group, m_folderId), std::back_inserter(mails));
    return mails;
}

bool CMailInSight::HasMail(const std::function<bool(CEMailInfo&)>& isMeant) const {
    const auto isOneMeant = [&](const email_list_t& mails) {
        return std::ranges::any_of(mails, [&](const auto& mail) { return isMeant(*mail); });
    };
    if (m_mailId)
        return isOneMeant(GetMails());
    // Conversations are looked up one by one, so a match in the first spares reading the others,
    // which GetMails would gather in full.
    return std::ranges::any_of(m_groupIds, [&](int groupId) {
        const auto group = FindGroup(m_context, groupId);
        return group && isOneMeant(MailsInFolder(*group, m_folderId));
    });
}

bool CMailInSight::IsWithin(const std::vector<int>& mailIds) const {
    const std::vector<int> seen = WithoutUnseen(RecordIdsOf(GetMails()), __GetUnseen());
    // all_of is true for an empty list, so having no mails must be ruled out first.
    return !seen.empty() &&
           std::ranges::all_of(seen, [&](int id) { return std::ranges::find(mailIds, id) != mailIds.end(); });
}

// There may be tens of thousands, so only the latest are read.
CChosenMails CMailInSight::GetChosen() const {
    // Left null for a single mail too, which needs no look into the store.
    const auto services = m_context && !m_mailId ? m_context->AppRes() : nullptr;
    if (!services)
        return {m_context, m_folderId, RecordIdsOf(GetMails())};
    std::vector<int> groupIds = m_groupIds;
    if (groupIds.size() == 1)
        groupIds.front() = services->EMailGroupManager()->GetPresentId(groupIds.front());
    const std::vector<int> mailIds =
        services->EMailDatabaseManager()->GetEMailIdsInFolder(groupIds, m_folderId);
    // Once times of selection are noted, they stand in for the page's record.
    return {m_context, m_folderId,
            WithoutUnseen(mailIds, m_selectedAt.empty() ? __GetUnseen() : __GetLater(mailIds))};
}

// A conversation that was already selected keeps its time, and a new one gets the present. With 3
// noted at 100 and the clock at 160, selecting 3 and 4 gives 100 and 160.
void CMailInSight::SelectAfter(const CMailInSight& former) {
    const int now = static_cast<int>(std::time(nullptr));
    for (const int groupId : m_groupIds) {
        const auto known = former.m_selectedAt.find(groupId);
        m_selectedAt[groupId] = known == former.m_selectedAt.end() ? now : known->second;
    }
}

// The unread ones that have come since their conversations were selected.
id_set_t CMailInSight::__GetLater(std::vector<int> mailIds) const {
    // The minimum of an empty range is undefined; GetChosen comes here only when times have been
    // noted.
    const int first = std::ranges::min(m_selectedAt | std::views::values);
    id_set_t later;
    std::ranges::sort(mailIds, std::greater()); // ids rise with each mail that comes
    for (const int mailId : mailIds) {
        const auto mail = FindMail(m_context, mailId);
        if (!mail)
            continue;
        // The mails that follow are older still, so the loop can end without looking them up.
        if (mail->GetCreateDate() <= first)
            break;
        // Each mail is measured by its own conversation. With selections at 100 and 160, an unread
        // mail of 130 is later in the first and not in the second.
        const auto selected = m_selectedAt.find(mail->GetGroupId());
        if (!mail->IsReaded() && selected != m_selectedAt.end() && mail->GetCreateDate() > selected->second)
            later.insert(mailId);
    }
    return later;
}

int CMailInSight::GetFolderType() const {
    // A known folder is enough to tell the type, so the mails need not be gathered; from no
    // folder, the chosen mails are handed over instead.
    return (m_folderId ? CChosenMails(m_context, m_folderId, std::vector<int>()) : GetChosen())
        .GetFolderType();
}

void CMailInSight::Delete(bool forGood) const {
    // Gathered once, so that the type is asked of the same mails that are then deleted.
    const CChosenMails chosen = GetChosen();
    if (forGood || chosen.GetFolderType() == folder_trash)
        chosen.DeleteForGood();
    else
        chosen.MoveToTrash();
}

} // namespace Varnu::PluginNS
