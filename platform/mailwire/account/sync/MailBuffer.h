#pragma once

#include "platform/mailwire/imap/Fetch.h"

namespace Mailwire {

// Mails that a synchronisation has asked the server for and not handed over yet. They become records, which
// take several times the memory, only when their batch is next.
class MailBuffer {
public:
    void Add(const Uids& asked, Fetched fetched);
    void Add(uint32_t uid, json11::Json record); // null for a mail that has not come
    Uids GetMissing(const Uids& uids) const;     // those that were not asked for

    // Makes the records of up to `count` of these; true when more are left.
    bool ReadSome(const Uids& uids, std::size_t count);
    // Their records; those that have not come, or not readably, are added to `lacking`.
    json11::Json::array Take(const Uids& uids, Uids& lacking);

    void Drop(const Uids& uids);
    void Clear() { m_mails.clear(); }

private:
    struct Mail {
        std::optional<FetchedMail> unread;
        json11::Json record;
    };

    std::map<uint32_t, Mail> m_mails;
};

} // namespace Mailwire
