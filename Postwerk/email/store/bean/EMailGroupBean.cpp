/*
 * Keeps a conversation's columns in step with its mails: the list is read on first use, and adding
 * a mail works out the flags, latest mail, date and count from it.
 */
#include "Postwerk/email/store/bean/EMailGroupBean.h"

#include "Postwerk/email/store/WriteManagerOf.h"

#include <algorithm>

namespace Varnu::PluginNS::EMailNS {

BeanListT<CEMailContentBean>& CEMailGroupBean::GetEMails() {
    if (m_emailList.empty())
        m_emailList = WriteManagerOf(*this)->GetEMailListByGroupId(groupid);
    return m_emailList;
}

bool CEMailGroupBean::AddEMail(const BeanPointerT<CEMailContentBean>& mail) {
    // GetEMails loads the list first, so that a mail that came with it isn't added and counted
    // twice.
    if (std::ranges::none_of(GetEMails(),
                             [&](const auto& held) { return held->contentid == mail->contentid; }))
        m_emailList.push_back(mail);
    for (const auto& held : m_emailList)
        UpdateReadAndStarred(held->IsReaded(), held->IsStarred());
    // The list holds at least the given mail by now, so max never gets an empty range.
    const auto latest =
        std::ranges::max(m_emailList, {}, [](const auto& held) { return held->display_priority; });
    display_priority = latest->display_priority;
    m_latestEMailId = latest->contentid;
    m_date = static_cast<int>(latest->serverdate);
    m_num = static_cast<int>(m_emailList.size());
    return true;
}

bool CEMailGroupBean::UpdateReadAndStarred(bool read, bool starred) {
    // With m_readed 1, an unread mail gives 0 and true; a second one changes nothing.
    const bool becomesUnread = m_readed && !read;
    const bool becomesStarred = !m_starred && starred;
    if (becomesUnread)
        m_readed = 0;
    if (becomesStarred)
        m_starred = 1;
    return becomesUnread || becomesStarred;
}

void CEMailGroupBean::CleanRefId() {
    for (auto& reference : WriteManagerOf(*this)->GetRefIdList(groupid))
        reference.Delete();
}

} // namespace Varnu::PluginNS::EMailNS
