#pragma once

#include <functional>
#include <vector>

namespace Varnu {

// Runs the registered callbacks when it is destroyed, the last one first. The shell makes one when the
// application starts and destroys it while everything that a callback needs still stands.
class CAtExitManager {
public:
    CAtExitManager();
    CAtExitManager(const CAtExitManager&) = delete;
    CAtExitManager& operator=(const CAtExitManager&) = delete;
    virtual ~CAtExitManager();

    // Any thread, also from a callback. Without a manager the callback is dropped.
    static void RegisterCallback(const std::function<void()>& callback);

private:
    std::vector<std::function<void()>> m_callbacks;
};

} // namespace Varnu
