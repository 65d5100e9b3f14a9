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
    m_work->Check();
}

void Account::TellIfSecure(const ServerConfig& server) {
    if (server.tls || server.demandsTls || !MustBeSecure(server))
        return;
    CMiniComPointerT<IEMailAuthCb> callback;
    {
        const std::lock_guard lock(m_mutex);
        callback = m_callback;
    }
    if (callback)
        Varnu::GuardedCall([&] { callback->OnSecureLine(GetAddress(server).c_str()); });
}

// When all have lost their connections, the password may have changed: the others wait until *work* has found
// out, or the server locks the account after several refusals.
bool Account::MaySignIn(const Link& link, Terms& terms) {
    const std::lock_guard lock(m_mutex);
    const bool may = &link == m_work.get() ? m_isStarted && m_version > 0
                                           : link.HasTasks() && m_version > 0 &&
                                                 m_acceptedVersion == m_version && m_work->IsSignedIn();
    if (may)
        terms = {m_config.imap, m_version};
    return may;
}

bool Account::OnSignIn(Link& link, int version, const Result& result) {
    if (&link != m_work.get())
        return OnFollowerSignIn(link, version, result);
    CMiniComPointerT<IEMailAuthCb> callback;
    ServerConfig server;
    {
        const std::lock_guard lock(m_mutex);
        if (version != m_version)
            return true; // the new configuration is on its way
        server = m_config.imap;
        m_acceptedVersion = result.IsSuccess() ? version : 0;
        callback = m_callback;
    }
    const bool isNotNow = result.isTemporaryRefusal;
    if (result.IsSuccess()) {
        TellIfSecure(server);
        m_fetch->Connect();
        m_watch->Connect();
        if (callback)
            Varnu::GuardedCall([&] { callback->OnAuthed(); });
    } else if (callback) {
        Varnu::GuardedCall([&] { callback->OnAuthError(MakeErrorCode(result).Get()); });
    }
    if (isNotNow) { // perhaps the others have all the connections that the server allows
        m_fetch->Renew(0);
        m_watch->Renew(0);
    }
    return result.code != 0 ||
           isNotNow; // a refused password is not tried twice, or the server locks the account
}

// A follower that is refused may hold an expired password: *work* finds out, once. Otherwise the server wants
// no further connection, and some just hang up then.
bool Account::OnFollowerSignIn(Link& link, int version, const Result& result) {
    const std::lock_guard lock(m_mutex);
    if (m_version != version || m_acceptedVersion != version)
        return true;
    const bool isRefused = result.response != 0;
    if (isRefused && !result.isTemporaryRefusal && m_doubtedVersion != version) {
        m_doubtedVersion = version;
        m_acceptedVersion = 0;
        m_work->Renew(0);
    } else if (isRefused || result.code == static_cast<int>(Fault::Lost)) {
        link.StepAside(*m_work);
    } else if (!result.IsSuccess()) {
        m_work->Check();
    }
    return true;
}

// What has killed one connection has mostly killed all, and only *work* tells the program.
void Account::OnDeadLine(const Link& link) {
    if (&link != m_work.get())
        m_work->Check();
}

} // namespace Mailwire
