/*
 * Keeps for each browser its context id, the mails whose parts it may show and a part prefix. The
 * three maps are filled independently under one mutex, and Remove clears a browser from all of
 * them.
 */
#include "Postwerk/email/page/BrowseIdToCtxIdManager.h"

#include "DllUIWrapper/helper/SingletonSupport.h"
#include "Postwerk/context/ContextManager.h"

namespace Varnu::PluginNS {

void CBrowseIdToCtxIdManager::Push(int browserId, int contextId) {
    const std::lock_guard lock(m_mutex);
    m_contextIds[browserId] = contextId;
}

void CBrowseIdToCtxIdManager::Remove(int browserId) {
    const std::lock_guard lock(m_mutex);
    m_contextIds.erase(browserId);
    // A limit left behind would also bind a later browser with the same id.
    m_mailIds.erase(browserId);
    m_partPrefixes.erase(browserId);
}

void CBrowseIdToCtxIdManager::SetPartPrefix(int browserId, const std::string& prefix) {
    const std::lock_guard lock(m_mutex);
    m_partPrefixes[browserId] = prefix;
}

std::string CBrowseIdToCtxIdManager::GetPartPrefix(int browserId) {
    const std::lock_guard lock(m_mutex);
    const auto found = m_partPrefixes.find(browserId);
    return found == m_partPrefixes.end() ? "" : found->second;
}

// Replaces an earlier limit. An empty set forbids every mail, whereas a browser without a set has
// no limit.
void CBrowseIdToCtxIdManager::LimitToMails(int browserId, std::set<int> mailIds) {
    const std::lock_guard lock(m_mutex);
    m_mailIds[browserId] = std::move(mailIds);
}

bool CBrowseIdToCtxIdManager::MayShowPartsOf(int browserId, int mailId) {
    const std::lock_guard lock(m_mutex);
    const auto found = m_mailIds.find(browserId);
    // With a limit of 3 and 5, mail 7 is refused; without an entry it is allowed.
    return found == m_mailIds.end() || found->second.contains(mailId);
}

int CBrowseIdToCtxIdManager::GetContextId(int browserId) {
    const std::lock_guard lock(m_mutex);
    const auto found = m_contextIds.find(browserId);
    return found == m_contextIds.end() ? -1 : found->second;
}

boost::shared_ptr<CEMailContext> CBrowseIdToCtxIdManager::GetContext(int browserId) {
    const int contextId = GetContextId(browserId);
    // GetContextId has released the mutex by now, so it is not held during the call to the context
    // manager.
    return contextId == -1 ? nullptr : G::ContextManager()->GetContext(contextId);
}

} // namespace Varnu::PluginNS

Varnu::PluginNS::CBrowseIdToCtxIdManager* G::BrowseIdToCtxIdManager() {
    return CSingletonSupportT<Varnu::PluginNS::CBrowseIdToCtxIdManager>::GetInstance();
}
