#pragma once

#include <algorithm>
#include <deque>
#include <string>

namespace Varnu::PluginNS {

// The keys of the last few downloads that went well.
class CRecentKeys {
public:
    explicit CRecentKeys(std::size_t most) : m_most(most) {}

    bool Contains(const std::string& key) const { return std::ranges::find(m_keys, key) != m_keys.end(); }
    void Add(const std::string& key) {
        m_keys.push_front(key);
        m_keys.resize(std::min(m_keys.size(), m_most));
    }
    void Remove(const std::string& key) { std::erase(m_keys, key); }

private:
    const std::size_t m_most;
    std::deque<std::string> m_keys;
};

} // namespace Varnu::PluginNS
