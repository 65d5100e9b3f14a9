#pragma once

#include "Postwerk/email/model/Forward.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <malloc.h>
#include <unordered_map>

namespace Varnu::PluginNS {

// At most one object for each key, so that all views share it and one refresh reaches them all. Beyond the
// limit those go that nobody else holds: what is found stays only as long as the caller keeps it. An action
// on thousands of mails holds them all and raises the limit. They go when the next object is added a minute
// later.
template <class Key, class Object>
class CIdentityCacheT {
public:
    using pointer_t = boost::shared_ptr<Object>;

    explicit CIdentityCacheT(std::size_t limit = std::numeric_limits<std::size_t>::max(),
                             std::chrono::seconds pause = std::chrono::minutes(1))
        : m_least(limit)
        , m_limit(limit)
        , m_pause(pause) {}

    pointer_t Find(const Key& key) const {
        const auto found = m_objects.find(key);
        return found == m_objects.end() ? nullptr : found->second;
    }

    template <class Make>
    pointer_t FindOrAdd(const Key& key, const Make& make) {
        if (auto known = Find(key))
            return known;
        if (m_objects.size() >= m_limit ||
            (m_objects.size() > m_least && clock_t::now() >= m_madeRoom + m_pause))
            __MakeRoom();
        return m_objects.emplace(key, make()).first->second;
    }

    // The objects of those keys that are cached.
    template <class Keys>
    std::vector<pointer_t> FindAll(const Keys& keys) const {
        std::vector<pointer_t> objects;
        for (const Key& key : keys) {
            if (auto known = Find(key))
                objects.push_back(std::move(known));
        }
        return objects;
    }

    template <class Keys>
    Keys Missing(Keys keys) const {
        std::erase_if(keys, [this](const Key& key) { return m_objects.contains(key); });
        return keys;
    }

    // True when one of them was cached.
    template <class Keys>
    bool Remove(const Keys& keys) {
        const std::size_t before = m_objects.size();
        for (const Key& key : keys)
            m_objects.erase(key);
        return m_objects.size() != before;
    }

private:
    using clock_t = std::chrono::steady_clock;

    void __MakeRoom() {
        const std::size_t gone =
            std::erase_if(m_objects, [](const auto& entry) { return entry.second.use_count() == 1; });
        m_limit = std::max(m_least, 2 * m_objects.size());
        m_madeRoom = clock_t::now();
        if (gone > m_least)
            malloc_trim(0); // or the program would keep the memory that the action took
    }

    std::unordered_map<Key, pointer_t> m_objects;
    std::size_t m_least, m_limit;
    std::chrono::seconds m_pause;
    clock_t::time_point m_madeRoom;
};

} // namespace Varnu::PluginNS
