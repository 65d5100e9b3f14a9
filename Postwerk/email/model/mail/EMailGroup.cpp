/*
 * Backs one row of the message list with a database row and the mails behind it. What the row
 * knows is answered from it directly, while questions about the mails go through __Mails, which
 * loads them once and keeps them until Reset. SetRow and Reload change the row in place, so the
 * object stays the same for whoever holds it.
 */
#include "Postwerk/email/model/mail/EMailGroup.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <algorithm>
#include <boost/algorithm/string/trim.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

// Of replies, forwarded mail and answers to invitations.
constexpr std::wstring_view trim_str[] = {L"re:",      L"fw:",    L"Re:",       L"Fwd:",       L"Fw:",
                                          L"转发：",   L"答复：", L"ACCEPTED:", L"TENTATIVE:", L"DECLINED:",
                                          L"已接受：", L"暂定：", L"已拒绝："};

} // namespace

std::wstring TopicOf(std::wstring subject) {
    for (;;) {
        // Each round trims before it looks for a prefix, since erasing one leaves the blank behind
        // it. "Re: Fwd: Lunch" becomes "Fwd: Lunch" and then "Lunch"; a subject of prefixes alone
        // ends up empty.
        boost::trim(subject);
        const auto* prefix = std::ranges::find_if(
            trim_str, [&](std::wstring_view known) { return subject.starts_with(known); });
        if (prefix == std::end(trim_str))
            return subject;
        subject.erase(0, prefix->size());
    }
}

boost::shared_ptr<CEMailGroup> CEMailGroup::CreateNew(const boost::shared_ptr<CEMailGroupBean>& row) {
    return boost::shared_ptr<CEMailGroup>(new CEMailGroup(row));
}

// The context is taken from the row, which therefore must not be null.
CEMailGroup::CEMailGroup(const boost::shared_ptr<CEMailGroupBean>& row)
    : CBaseContextObject(row->GetContext())
    , m_row(row) {}

int CEMailGroup::GetGroupId() const {
    return m_row->groupid;
}

int CEMailGroup::GetCount() const {
    return m_row->m_num;
}

bool CEMailGroup::IsAllReaded() const {
    return m_row->m_readed != 0;
}

bool CEMailGroup::IsStarred() const {
    return m_row->m_starred != 0;
}

int CEMailGroup::GetDate() const {
    return m_row->m_date;
}

std::uint64_t CEMailGroup::GetDisplayPriority() const {
    return m_row->display_priority;
}

bool CEMailGroup::IsFromServer() const {
    return m_row->m_fromServer != 0;
}

void CEMailGroup::SetFromServer(bool fromServer) {
    m_row->m_fromServer = fromServer;
}

boost::shared_ptr<CEMailInfo> CEMailGroup::GetEMail() {
    const int latestId = m_row->m_latestEMailId;
    // While the mails aren't loaded, the row's latest id is enough to fetch a single mail, which
    // saves reading the whole conversation.
    if (m_mails.empty() && latestId > 0) {
        if (auto latest = CModelServices(*this).Mails()->GetEMail(latestId))
            return latest;
    }
    if (__Mails().empty())
        return nullptr;
    // The row may name a mail that the list doesn't hold; then the first one stands in, as the
    // list is newest first.
    const auto latest = std::ranges::find(m_mails, latestId, &CEMailInfo::GetRecordId);
    return latest == m_mails.end() ? m_mails.front() : *latest;
}

// A blank subject gives the placeholder of CEMailInfo::GetSubject; without a mail the topic is
// empty.
std::string CEMailGroup::GetGroupTopic(int folderId) {
    const auto mail = AnsweredMail::Newest(*this, folderId);
    return mail ? CCodecConvertHelper::UnicodeToUtf8(TopicOf(mail->GetSubject())) : "";
}

// The flag, not an empty list, decides about loading, so a conversation without mails isn't
// queried at each call.
const email_list_t& CEMailGroup::__Mails() {
    if (m_needsLoad)
        SetEmailList(CModelServices(*this).Mails()->GetEMailListByGroup(GetGroupId()));
    return m_mails;
}

void CEMailGroup::GetEMailIdList(std::vector<CEMailContentBeanID>& out) {
    for (const auto& mail : __Mails())
        out.emplace_back(mail->GetRecordId());
}

bool CEMailGroup::ContainEMail(unsigned recordId) {
    return std::ranges::count(__Mails(), static_cast<int>(recordId), &CEMailInfo::GetRecordId) > 0;
}

email_list_t CEMailGroup::GetNoTextList() {
    email_list_t withoutText;
    for (const auto& mail : __Mails()) {
        // Loads parts and links along with the text, so the mails handed out are ready to be
        // shown.
        mail->CheckForRender();
        if (!mail->HasSummary())
            withoutText.push_back(mail);
    }
    return withoutText;
}

void CEMailGroup::GetMissingImagePartList(email_part_list_t& out) {
    for (const auto& mail : __Mails())
        mail->GetImagePartList(out);
}

// Replaces the list and counts as loading it, so the caller must pass all mails of the
// conversation, newest first.
void CEMailGroup::SetEmailList(const email_list_t& mails) {
    m_mails = mails;
    m_needsLoad = false;
}

void CEMailGroup::Reset() {
    m_mails.clear();
    m_needsLoad = true;
}

void CEMailGroup::SetRow(const CEMailGroupBean& row) {
    *m_row = row;
}

// When the row is gone from the database, the former one stays, but the mails are forgotten all
// the same.
void CEMailGroup::Reload() {
    if (const auto row = CModelServices(*this).Database()->QueryEMailGroupById(GetGroupId()); row.IsValid())
        *m_row = *row.GetBean();
    Reset();
}

boost::shared_ptr<CEMailGroupID> CEMailGroup::GetObjectID() const {
    return boost::make_shared<CEMailGroupID>();
}

} // namespace Varnu::PluginNS
