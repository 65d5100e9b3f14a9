#pragma once

#include "DllUIWrapper/helper/GuardedCall.h"

#include <functional>
#include <memory>
#include <utility>

namespace Varnu::PluginNS {

// Sees to it that a callback runs exactly once. A task carries it along; when the task ends, fails or is
// dropped without having told the outcome, the callback gets false. One thread at a time.
class COutcome {
public:
    static std::shared_ptr<COutcome> For(std::function<void(bool)> callback) {
        return std::make_shared<COutcome>(std::move(callback));
    }

    explicit COutcome(std::function<void(bool)> callback) : m_callback(std::move(callback)) {}
    COutcome(const COutcome&) = delete;
    COutcome& operator=(const COutcome&) = delete;
    ~COutcome() { Tell(false); }

    void Tell(bool isSuccess) {
        if (const auto callback = std::exchange(m_callback, nullptr))
            GuardedCall([&] { callback(isSuccess); });
    }

private:
    std::function<void(bool)> m_callback;
};

} // namespace Varnu::PluginNS
