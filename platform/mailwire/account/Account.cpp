#include "platform/mailwire/account/Account.h"

#include "DllUIWrapper/helper/GuardedCall.h"

namespace Mailwire {

std::shared_ptr<Account> Account::Create() {
    const std::shared_ptr<Account> account(new Account);
    for (auto* link : {&account->m_work, &account->m_fetch, &account->m_watch})
        *link = std::make_shared<Link>(account);
    return account;
}

Account::~Account() {
    Stop();
}

void Account::SetConfig(const std::string& json) {
    int version = 0;
    {
        const std::lock_guard lock(m_mutex);
        if (m_version > 0 && json == m_configText)
            return;
        m_configText = json;
        m_config = Config::Parse(json);
        version = ++m_version;
    }
    for (const auto& link : {m_work, m_fetch, m_watch})
        link->Renew(version);
}

Config Account::GetConfig() const {
    const std::lock_guard lock(m_mutex);
    return m_config;
}

void Account::SetAuthCallback(IEMailAuthCb* callback) {
    const CMiniComPointerT<IEMailAuthCb> held = callback;
    const std::lock_guard lock(m_mutex);
    m_callback = held;
}

void Account::Start() {
    {
        const std::lock_guard lock(m_mutex);
        m_isStarted = true;
    }
    m_work->Connect();
}

void Account::Stop() {
    for (const auto& link : {m_work, m_fetch, m_watch})
        link->Stop();
    m_send->Stop();
    CMiniComPointerT<IEMailAuthCb> callback;
    const std::lock_guard lock(m_mutex);
    m_isStarted = false;
    std::swap(callback, m_callback);
}

void Account::Reconnect() {
    m_work->Connect();
}

bool Account::MaySignIn(const Link& link, Terms& terms) {
    const std::lock_guard lock(m_mutex);
    const bool may = &link == m_work.get()
                         ? m_isStarted && m_version > 0
                         : link.HasTasks() && m_version > 0 && m_acceptedVersion == m_version;
    if (may)
        terms = {m_config.imap, m_version};
    return may;
}

bool Account::OnSignIn(const Link& link, int version, const Result& result) {
    if (&link != m_work.get())
        return OnFollowerSignIn(version, result);
    CMiniComPointerT<IEMailAuthCb> callback;
    {
        const std::lock_guard lock(m_mutex);
        if (version != m_version)
            return true; // the new configuration is on its way
        m_acceptedVersion = result.IsSuccess() ? version : 0;
        callback = m_callback;
    }
    if (result.IsSuccess()) {
        m_fetch->Connect();
        m_watch->Connect();
        if (callback)
            Varnu::GuardedCall([&] { callback->OnAuthed(); });
    } else if (callback) {
        Varnu::GuardedCall([&] { callback->OnAuthError(MakeErrorCode(result).Get()); });
    }
    return result.code != 0; // a refused password is not tried twice, or the server locks the account
}

// A follower that is refused may hold an expired password: *work* finds out, once.
bool Account::OnFollowerSignIn(int version, const Result& result) {
    if (result.response != 0) {
        const std::lock_guard lock(m_mutex);
        if (m_doubtedVersion != version && m_version == version) {
            m_doubtedVersion = version;
            m_acceptedVersion = 0;
            m_work->Renew(0);
        }
    }
    return true;
}

} // namespace Mailwire
