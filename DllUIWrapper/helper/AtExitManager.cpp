#include "DllUIWrapper/helper/AtExitManager.h"

#include "DllUIWrapper/helper/GuardedCall.h"

#include <mutex>

namespace Varnu {

namespace {

std::mutex g_mutex; // guards the pointer and the callbacks of every manager
CAtExitManager* g_top_manager = nullptr;

} // namespace

CAtExitManager::CAtExitManager() {
    const std::lock_guard lock(g_mutex);
    g_top_manager = this;
}

CAtExitManager::~CAtExitManager() {
    std::unique_lock lock(g_mutex);
    while (!m_callbacks.empty()) {
        const auto callback = std::move(m_callbacks.back());
        m_callbacks.pop_back();
        lock.unlock();
        GuardedCall(callback);
        lock.lock();
    }
    if (g_top_manager == this)
        g_top_manager = nullptr;
}

void CAtExitManager::RegisterCallback(const std::function<void()>& callback) {
    const std::lock_guard lock(g_mutex);
    if (g_top_manager)
        g_top_manager->m_callbacks.push_back(callback);
}

} // namespace Varnu
