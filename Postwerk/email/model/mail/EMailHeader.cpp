/*
 * Reads the header fields out of a mail's row. Subject, date and ids are converted at each call,
 * whereas the sender and the address lists are decoded on first use and kept, which is why their
 * getters aren't const.
 */
#include "Postwerk/email/model/mail/EMailHeader.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/email/store/bean/EMailContentBean.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

namespace {

using address_list_t = CEMailHeader::address_list_t;

// The optional tells "not decoded yet" from "decoded and empty", so an empty list is not decoded
// again. The reference points into the header and is valid only as long as that lives.
const address_list_t& Decoded(std::optional<address_list_t>& list, const std::vector<unsigned char>& column) {
    if (!list)
        list = EMailAddressMetaInfoList(column).GetList();
    return *list;
}

} // namespace

std::wstring CEMailHeader::GetSubject() const {
    return CCodecConvertHelper::Utf8ToUnicode(m_row->m_subject);
}

int CEMailHeader::GetDate() const {
    return static_cast<int>(m_row->m_date);
}

std::string CEMailHeader::GetMessageId() const {
    return m_row->m_messageID;
}

std::string CEMailHeader::GetRefList() const {
    return m_row->m_references;
}

// An object is made even if the column holds no sender, so callers may use the result without a
// check.
boost::shared_ptr<EMailAddressMetaInfo> CEMailHeader::GetFrom() {
    if (!m_from)
        m_from = boost::make_shared<EMailAddressMetaInfo>(m_row->m_from);
    return m_from;
}

const address_list_t& CEMailHeader::GetToAddressList() {
    return Decoded(m_to, m_row->m_to);
}

const address_list_t& CEMailHeader::GetCcList() {
    return Decoded(m_cc, m_row->m_cc);
}

const address_list_t& CEMailHeader::GetBccList() {
    return Decoded(m_bcc, m_row->m_bcc);
}

const address_list_t& CEMailHeader::GetReplyTo() {
    return Decoded(m_replyTo, m_row->m_replyTo);
}

void CEMailHeader::__AppendNames(const address_list_t& list, text_list_t& out) {
    for (const auto& entry : list)
        out.push_back(entry->GetDisplayName());
}

void CEMailHeader::__AppendAddresses(const address_list_t& list, text_list_t& out) {
    for (const auto& entry : list)
        out.push_back(entry->GetEMail());
}

} // namespace Varnu::PluginNS
