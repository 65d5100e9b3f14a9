#pragma once

#include "OrmLib/orm/DatabaseConnection.h"

#include <any>
#include <map>
#include <unordered_map>
#include <utility>

namespace ZQ::ORM {

// The beans of one table, by key.
template <class K, class T>
using CBeanCacheMapT = std::unordered_map<K, boost::shared_ptr<T>>;

// All beans that a thread has loaded in its session, by table and connection.
class COrmSessionContainer {
public:
    // Holding the connection keeps its address from passing to another one.
    using Key = std::pair<std::string, boost::shared_ptr<CDatabaseConnection>>;

    template <class M>
    M& GetOrCreateBeanMap(const Key& key) {
        std::any& map = m_maps[key];
        if (!map.has_value())
            map.emplace<M>();
        return std::any_cast<M&>(map);
    }

private:
    std::map<Key, std::any> m_maps;
};

// While one lives, its thread gets the same bean object each time it loads a key, without asking the database
// again. An inner session shares what the outer one holds. It ends on the thread that began it.
class COrmSession {
public:
    COrmSession();
    ~COrmSession();
    COrmSession(const COrmSession&) = delete;
    COrmSession& operator=(const COrmSession&) = delete;

    // Null when the calling thread has no session.
    static COrmSessionContainer* CurrentSession();

private:
    COrmSessionContainer* m_owned = nullptr; // null in an inner session
};

} // namespace ZQ::ORM
