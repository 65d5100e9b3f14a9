#pragma once

#include "Postwerk/email/store/EMailDatabaseManager.h"

#include <unordered_map>

namespace Varnu::PluginNS {

class IEMailHeader;
struct FullTextContext_t;

// The addresses in one mail's header: without quotes around them, in lower case, and each with its name.
struct mail_addresses_t {
    struct address_t {
        std::string address, title;
    };
    using list_t = std::vector<address_t>;

    explicit mail_addresses_t(const IEMailHeader& header);
    // Into the mail's columns and into what is searched of it.
    void Describe(EMailNS::CEMailContentHeaderBean& mail, FullTextContext_t& searched) const;

    std::optional<address_t> from;
    list_t to, cc, bcc, replyTo;
};

// The correspondents of a batch of mails, with their counters. Each row is read once, and written once by
// Finish. Write loop.
class CAddressIntake {
public:
    CAddressIntake(EMailNS::CEMailDatabaseManager& database, const std::string& ownAddress, bool isJunk);

    // 0 for the account itself and for a mail without a sender.
    int GetSenderId(const mail_addresses_t& addresses);
    // Counts a new mail for its correspondents and links them to it.
    void __HandleAddressLink(const mail_addresses_t& addresses, int mailId);
    // The mail lies in a folder outside the trash. `isNew`: it has just got its first link.
    void CountForSender(const EMailNS::CEMailContentBean& mail, bool isNew);
    void Finish();

private:
    struct held_t {
        EMailNS::BeanPointerT<EMailNS::CEMailPureAddressBean> row;
        bool isChanged = false;
        bool needsRecount = false;
        int linkedMail[2] = {}; // the last one, by link type
    };

    held_t& Hold(const std::string& address);
    void __ConvertAddressLink(const mail_addresses_t::address_t& address, int mailId, int linkType);

    EMailNS::CEMailDatabaseManager& m_database;
    const std::string m_ownAddress;
    const bool m_isJunk; // where people are called anything
    std::unordered_map<std::string, int> m_ids;
    std::map<int, held_t> m_held;
};

} // namespace Varnu::PluginNS
