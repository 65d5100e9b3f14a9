#include "Postwerk/email/ui/menu/MailInSight.h"

#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/FindMail.h"

#include <algorithm>
#include <iterator>

namespace Varnu::PluginNS {
namespace {

boost::shared_ptr<CEMailGroup> FindGroup(const CMailInSight::context_ptr& context, int groupId) {
    const auto services = context ? context->AppRes() : nullptr;
    return services ? services->EMailGroupManager()->GetGroup(groupId) : nullptr;
}

} // namespace

boost::shared_ptr<CEMailInfo> CMailInSight::GetMail() const {
    if (m_mailId)
        return FindMail(m_context, m_mailId);
    const auto group = IsNothing() ? nullptr : FindGroup(m_context, m_groupIds.front());
    return group ? AnsweredMail::Newest(*group, m_folderId) : nullptr;
}

boost::shared_ptr<CEMailInfo> CMailInSight::GetAnsweredMail() const {
    const auto group = IsNothing() || m_mailId ? nullptr : FindGroup(m_context, m_groupIds.front());
    return group ? AnsweredMail::Of(*group, m_folderId) : GetMail();
}

email_list_t CMailInSight::GetMails() const {
    email_list_t mails;
    if (m_mailId) {
        if (const auto mail = FindMail(m_context, m_mailId))
            mails.push_back(mail);
        return mails;
    }
    for (const int groupId : m_groupIds)
        if (const auto group = FindGroup(m_context, groupId))
            std::ranges::copy(MailsInFolder(*group, m_folderId), std::back_inserter(mails));
    return mails;
}

CChosenMails CMailInSight::GetChosen() const {
    return {m_context, m_folderId, RecordIdsOf(GetMails())};
}

} // namespace Varnu::PluginNS
