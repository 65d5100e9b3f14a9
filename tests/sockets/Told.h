#pragma once

#include "tests/support/Patience.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>

// What a component tells on its own thread, for the test to take one after the other.
template <class T>
class Told {
public:
    void Add(T value) {
        const std::lock_guard lock(m_mutex);
        m_values.push_back(std::move(value));
        m_added.notify_one();
    }

    // Empty when nothing comes for a while, or for as long as the caller says.
    std::optional<T> Next(std::chrono::milliseconds limit = Patience()) {
        std::unique_lock lock(m_mutex);
        if (!m_added.wait_for(lock, limit, [this] { return !m_values.empty(); }))
            return {};
        std::optional<T> value = std::move(m_values.front());
        m_values.pop_front();
        return value;
    }

private:
    std::mutex m_mutex;
    std::condition_variable m_added;
    std::deque<T> m_values;
};
