#pragma once

#include "Postwerk/email/model/Forward.h"

#include <unordered_map>

namespace Varnu::PluginNS {

// At most one object for each key, so that all views share it and one refresh reaches them all.
template <class Key, class Object>
class CIdentityCacheT {
public:
    using pointer_t = boost::shared_ptr<Object>;

    pointer_t Find(const Key& key) const {
        const auto found = m_objects.find(key);
        return found == m_objects.end() ? nullptr : found->second;
    }

    template <class Make>
    pointer_t FindOrAdd(const Key& key, const Make& make) {
        if (auto known = Find(key))
            return known;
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
    std::unordered_map<Key, pointer_t> m_objects;
};

} // namespace Varnu::PluginNS
