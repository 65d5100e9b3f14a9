#pragma once

#include "Postwerk/email/model/Forward.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"

#include <optional>
#include <string>

namespace Varnu::PluginNS {

// The header fields of a stored mail. Each address list is decoded once, when it is first asked for. UI
// thread.
class CEMailHeader {
public:
    using address_list_t = std::vector<boost::shared_ptr<EMailAddressMetaInfo>>;
    using text_list_t = std::vector<std::string>;

    // It keeps the row, so whoever holds a header may outlive the mail's next Reload.
    explicit CEMailHeader(const boost::shared_ptr<const EMailNS::CEMailContentBean>& row) : m_row(row) {}

    std::wstring GetSubject() const;
    int GetDate() const;
    bool IsEmpty() const { return GetDate() == 0; }
    std::string GetMessageId() const;
    std::string GetRefList() const; // joined by ";"

    boost::shared_ptr<EMailAddressMetaInfo> GetFrom(); // never null
    const address_list_t& GetToAddressList();
    const address_list_t& GetCcList();
    const address_list_t& GetBccList();
    const address_list_t& GetReplyTo();

    // These append.
    void GetToNameList(text_list_t& out) { __AppendNames(GetToAddressList(), out); }
    void GetCcNameList(text_list_t& out) { __AppendNames(GetCcList(), out); }
    void GetBccNameList(text_list_t& out) { __AppendNames(GetBccList(), out); }
    void GetToEmailList(text_list_t& out) { __AppendAddresses(GetToAddressList(), out); }
    void GetCcEmailList(text_list_t& out) { __AppendAddresses(GetCcList(), out); }
    void GetBccEmailList(text_list_t& out) { __AppendAddresses(GetBccList(), out); }

private:
    static void __AppendNames(const address_list_t& list, text_list_t& out);
    static void __AppendAddresses(const address_list_t& list, text_list_t& out);

    const boost::shared_ptr<const EMailNS::CEMailContentBean> m_row;
    boost::shared_ptr<EMailAddressMetaInfo> m_from;
    std::optional<address_list_t> m_cc, m_to, m_bcc, m_replyTo;
};

} // namespace Varnu::PluginNS
