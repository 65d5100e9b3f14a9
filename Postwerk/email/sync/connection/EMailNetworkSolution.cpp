/*
 * Holds an account's settings manager and connection together with the state of its sign-in.
 * Connect feeds the stored identity to the manager, which configures the connection and then has
 * it watch for new mail; Stop takes the connection away for good. The mutex guards m_connection
 * and m_line, while m_manager never changes and is read without it.
 */
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"

#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <utility>

namespace Varnu {

boost::shared_ptr<CEMailNetworkSolution>
CEMailNetworkSolution::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailNetworkSolution>(context);
}

CEMailNetworkSolution::CEMailNetworkSolution(const boost::shared_ptr<CEMailContext>& context)
    : CBaseContextObject(context)
    , m_manager(IEMailNetworkManager::CreateOne(context))
    , m_connection(IEMailOneSolution::CreateOne(context)) {}

CEMailNetworkSolution::~CEMailNetworkSolution() {
    Stop();
}

boost::shared_ptr<IEMailOneSolution> CEMailNetworkSolution::EMailOneSolution() {
    const std::lock_guard lock(m_mutex);
    return m_connection;
}

account_line_t CEMailNetworkSolution::GetLine() {
    const std::lock_guard lock(m_mutex);
    return m_line;
}

void CEMailNetworkSolution::SetLine(account_line_t::state_t state, const std::wstring& reason) {
    {
        const std::lock_guard lock(m_mutex);
        const bool wasDown = m_line.IsDown();
        m_line.reason = reason;
        // The same state again only updates the reason, without an event.
        if (std::exchange(m_line.state, state) == state)
            return;
        // The time marks when the line went down or came back. Going from one down state to
        // another keeps it, so it still tells when the trouble began.
        if (wasDown != m_line.IsDown() || state == account_line_t::SignedIn)
            m_line.since = std::time(nullptr);
    }
    // Fired after the lock is released, because a listener may call GetLine, which takes the same
    // mutex.
    if (const auto hub = GetContext()->UINotifyManager())
        hub->onAccountLineChanged.Fire();
}

void CEMailNetworkSolution::Connect() {
    const auto account = GetContext()->EMailAccountManager();
    // The connection learns which servers must be secure before SetConfig gives it an address to
    // connect to.
    for (const std::string& server : account->GetSecureServers())
        IEMailOneSolution::Of(GetContext())->ExpectSecureLine(server);
    m_manager->SetConfig(account->GetAccount(), account->GetPassword(), account->GetDomainInfo());
    m_manager->InitPlugin();
}

void CEMailNetworkSolution::Logout() {
    m_manager->Logout();
}

void CEMailNetworkSolution::Stop() {
    // The pointer is moved out under the lock but stopped outside it, so callbacks can still ask
    // for the connection and get null. A second Stop, such as the destructor's, finds nothing to
    // do.
    std::unique_lock lock(m_mutex);
    const auto connection = std::move(m_connection);
    lock.unlock();
    if (connection)
        connection->Stop();
}

} // namespace Varnu
