#include "platform/mailwire/account/sync/MailBuffer.h"

namespace Mailwire {

void MailBuffer::Add(const Uids& asked, Fetched fetched) {
    for (const uint32_t uid : asked)
        m_mails.try_emplace(uid);
    for (auto& [uid, mail] : fetched.mails)
        m_mails[uid].unread = std::move(mail);
}

void MailBuffer::Add(uint32_t uid, json11::Json record) {
    m_mails[uid] = {std::nullopt, std::move(record)};
}

Uids MailBuffer::GetMissing(const Uids& uids) const {
    Uids missing;
    for (const uint32_t uid : uids) {
        if (!m_mails.contains(uid))
            missing.push_back(uid);
    }
    return missing;
}

bool MailBuffer::ReadSome(const Uids& uids, std::size_t count) {
    for (const uint32_t uid : uids) {
        const auto found = m_mails.find(uid);
        if (found == m_mails.end() || !found->second.unread)
            continue;
        if (count-- == 0)
            return true;
        found->second = {std::nullopt, found->second.unread->ToRecord()};
    }
    return false;
}

json11::Json::array MailBuffer::Take(const Uids& uids, Uids& lacking) {
    ReadSome(uids, uids.size());
    json11::Json::array records;
    for (const uint32_t uid : uids) {
        auto mail = m_mails.extract(uid);
        if (mail && !mail.mapped().record.is_null())
            records.push_back(std::move(mail.mapped().record));
        else
            lacking.push_back(uid);
    }
    return records;
}

void MailBuffer::Drop(const Uids& uids) {
    for (const uint32_t uid : uids)
        m_mails.erase(uid);
}

} // namespace Mailwire
