#pragma once

#include "platform/mailwire/account/Account.h"
#include "platform/mailwire/imap/Fetch.h"

namespace Mailwire {

// A folder as the program knew it when it made a request, or else as the request first found it. Its UIDs
// count only while the server has the same numbering; otherwise these operations throw, so that none hits
// another mail.
class KnownFolder {
public:
    KnownFolder(std::shared_ptr<Account> account, std::string name);

    const std::string& GetName() const { return m_name; }
    uint32_t GetUidValidity() const { return *m_uidValidity; }

    // Both make sure that the server shows the mails up to this UID.
    void Open(Session& session, uint32_t uid) const;
    Fetched Read(Session& session, uint32_t uid,
                 const std::function<Fetched(const std::string& rawName)>& fetch) const;

private:
    std::string Prepare(Session& session, uint32_t uid) const;
    bool IsAnother(const Session& session) const;
    void Check(const Session& session) const;

    std::shared_ptr<Account> m_account;
    std::string m_name;
    std::shared_ptr<uint32_t> m_uidValidity; // 0: unknown; one for all copies of this
};

} // namespace Mailwire
