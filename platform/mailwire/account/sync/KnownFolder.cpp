#include "platform/mailwire/account/sync/KnownFolder.h"

#include "platform/mailwire/imap/Folders.h"

namespace Mailwire {

KnownFolder::KnownFolder(std::shared_ptr<Account> account, std::string name)
    : m_account(std::move(account))
    , m_name(std::move(name))
    , m_uidValidity(std::make_shared<uint32_t>(m_account->GetFolders().GetUidValidity(m_name))) {}

// Not every server tells a folder that is gone from one that can't be opened now.
void KnownFolder::Open(Session& session, uint32_t uid) const {
    const std::string rawName = Prepare(session, uid);
    try {
        session.Open(rawName);
    } catch (const Failure& failure) {
        if (failure.GetResult().code != 0 || session.IsBroken() || CanBeOpened(session, rawName))
            throw;
        throw Failure(Refused(Refusal::No, "The mail server has no such folder", "NONEXISTENT"));
    }
    Check(session);
}

Fetched KnownFolder::Read(Session& session, uint32_t uid,
                          const std::function<Fetched(const std::string&)>& fetch) const {
    Fetched fetched = fetch(Prepare(session, uid));
    Check(session);
    return fetched;
}

std::string KnownFolder::Prepare(Session& session, uint32_t uid) const {
    session.ExpectUid(uid);
    if (IsAnother(session)) // the folder may have been opened before its mails got new numbers
        session.ForgetFolder();
    return m_account->GetFolderNames().GetRawName(session, m_name);
}

bool KnownFolder::IsAnother(const Session& session) const {
    return *m_uidValidity != 0 && session.GetUidValidity() != *m_uidValidity;
}

void KnownFolder::Check(const Session& session) const {
    if (IsAnother(session))
        throw Failure(
            Refused(Refusal::Layer, "The mail server has numbered the folder's mails anew", kRenumberedCode));
    *m_uidValidity = session.GetUidValidity();
}

} // namespace Mailwire
