/*
 * Holds a draft's columns in a bean, together with its attachments and recipient lists, and turns
 * the UTF-8 of the columns into wide text for display. A recipient list is parsed from its column
 * at the first request and written back as JSON by its setter. An item made from a bean alone
 * fetches its attachments from the draft manager; one made from ready parts takes them as given,
 * which is how Clone detaches a copy.
 */
#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "platform/mailwire/Sender.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>

#include <regex>

namespace Varnu::PluginNS {
namespace {

// The limit counts wide characters, and the byte size is only a cheap first test: 200 two-byte
// letters are 400 bytes but stay whole. Cutting the UTF-8 bytes instead could split a letter.
std::string Summarise(std::string text) {
    constexpr std::size_t limit = 250;
    if (text.size() > limit) {
        const auto wide = CCodecConvertHelper::Utf8ToUnicode(text);
        if (wide.size() > limit)
            text = CCodecConvertHelper::UnicodeToUtf8(wide.substr(0, limit));
    }
    std::erase(text, '\r');
    std::ranges::replace(text, '\n', ' ');
    return boost::trim_copy_if(text, boost::is_any_of(" \t"));
}

} // namespace

std::string CEMailDraftItemInfo::NewId() {
    return NewId(UUIDHelper::RandomOne());
}

std::string CEMailDraftItemInfo::NewId(const std::string& uuid) {
    return "qzt_" + uuid + "@" + kMailIdHost;
}

CEMailDraftItemInfo::CEMailDraftItemInfo(const boost::shared_ptr<bean_t>& bean)
    : CBaseContextObject(bean->GetContext())
    , m_bean(bean) {
    if (const auto drafts = EMailNS::CEMailDraftManager::Of(GetContext()))
        m_attachments = drafts->LoadAttachmentList(GetEMailId());
}

CEMailDraftItemInfo::CEMailDraftItemInfo(const bean_t& columns, draft_attachment_list_t attachments)
    : CBaseContextObject(columns.GetContext())
    , m_bean(boost::make_shared<bean_t>(columns))
    , m_attachments(std::move(attachments)) {}

std::wstring CEMailDraftItemInfo::GetSubject() const {
    return CCodecConvertHelper::Utf8ToUnicode(m_bean->m_subject);
}

void CEMailDraftItemInfo::SetBody(const std::string& html, const std::string& plainText) {
    m_bean->m_body = html;
    m_bean->m_plain = Summarise(plainText);
}

// The editor names the address behind a link's words; the last one may be cut.
std::wstring CEMailDraftItemInfo::GetSummary() const {
    // The space before the bracket goes with the address, so that no double space is left. The end
    // of the text counts as a closing bracket, because Summarise may have cut it off.
    static const std::regex address(" <https?://[^>]*(?:>|$)");
    using Greeting = IBatchEMailSendOpViewAction;
    return CCodecConvertHelper::Utf8ToUnicode(
        boost::replace_all_copy(std::regex_replace(m_bean->m_plain, address, ""), Greeting::GetTplTagList(),
                                Greeting::GetTextForAll()));
}

std::wstring CEMailDraftItemInfo::GetSent() const {
    return CCodecConvertHelper::Utf8ToUnicode(m_bean->m_sent);
}

// An address may hold the separator, as in "\"x;ann@example.org;y\"@example.com". Ann would count as served,
// so the journal alone knows it.
void CEMailDraftItemInfo::AddSent(const std::wstring& address) {
    auto& sent = m_bean->m_sent;
    if (address.find(L';') == address.npos)
        sent += (sent.empty() ? "" : ";") + boost::trim_copy(CCodecConvertHelper::UnicodeToUtf8(address));
}

void CEMailDraftItemInfo::UpdateDraftState(int state) {
    // This relies on the enumerators rising with the degree of saving: an automatic save (1) after
    // a full one (2) leaves 2.
    m_draftState = std::max(m_draftState, static_cast<eDraftState_t>(state));
}

draft_attachment_list_t CEMailDraftItemInfo::GetCIDList() const {
    auto pictures = m_attachments;
    std::erase_if(pictures, [](const auto& attachment) { return attachment->IsAttachment(); });
    return pictures;
}

bool CEMailDraftItemInfo::GetRawInfo(bean_t& out) const {
    out = *m_bean;
    return true;
}

void CEMailDraftItemInfo::CopyInfo(const CEMailDraftItemInfo& other) {
    // A copy, not a reference: GetEMailId refers into the bean that the next line overwrites.
    const std::string id = GetEMailId();
    *m_bean = *other.m_bean;
    m_bean->m_guid = id;
    m_bean->SetContext(GetContext());
}

// Takes the recipients from the columns, so a change to a list that hasn't gone through its setter
// is not in the clone. The editing state and the assembled message stay behind as well.
draft_ptr CEMailDraftItemInfo::Clone() const {
    draft_attachment_list_t attachments;
    for (const auto& attachment : m_attachments) {
        CDraftAttachmentInfo::bean_t row;
        attachment->GetRawInfo(row);
        attachments.push_back(CDraftAttachmentInfo::CreateNew(row));
    }
    bean_t columns = *m_bean;
    columns.SetContext(GetContext()); // the person may have chosen another sender since
    return boost::make_shared<CEMailDraftItemInfo>(columns, std::move(attachments));
}

CEMailDraftItemInfo::list_ptr CEMailDraftItemInfo::__GetList(list_ptr& list, const std::string& column) {
    if (!list)
        list = boost::make_shared<CDraftAddressMetaInfoList>(column);
    return list;
}

std::string CEMailDraftItemInfo::__SetList(list_ptr& list, const list_ptr& value) {
    // Null becomes an empty list, which keeps the getters from ever returning null.
    list = value ? value : boost::make_shared<CDraftAddressMetaInfoList>();
    return list->ToJson();
}

} // namespace Varnu::PluginNS
