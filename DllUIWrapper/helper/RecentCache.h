#pragma once

#include <list>
#include <string>
#include <unordered_map>

namespace Varnu {

// Keeps the values that were used last, up to a sum of their costs. One thread at a time.
template <class Value>
class CRecentCacheT {
public:
    explicit CRecentCacheT(std::size_t limit) : m_limit(limit) {}

    // An empty value when there is none.
    Value Find(const std::string& key) {
        const auto found = m_index.find(key);
        if (found == m_index.end())
            return {};
        m_entries.splice(m_entries.begin(), m_entries, found->second);
        return found->second->value;
    }

    void Set(const std::string& key, const Value& value, std::size_t cost) {
        Erase(key);
        m_entries.push_front({key, value, cost});
        m_index[key] = m_entries.begin();
        for (m_cost += cost; m_cost > m_limit;)
            Erase(m_entries.back().key);
    }

    void Erase(const std::string& key) {
        if (const auto found = m_index.extract(key)) {
            m_cost -= found.mapped()->cost;
            m_entries.erase(found.mapped());
        }
    }

    void Clear() { *this = CRecentCacheT(m_limit); }

private:
    struct entry_t {
        std::string key;
        Value value;
        std::size_t cost;
    };

    std::size_t m_limit;
    std::size_t m_cost = 0;
    std::list<entry_t> m_entries; // the last used first
    std::unordered_map<std::string, typename std::list<entry_t>::iterator> m_index;
};

} // namespace Varnu
