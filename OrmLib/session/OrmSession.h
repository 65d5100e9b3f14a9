#pragma once

#include "OrmLib/orm/DatabaseConnection.h"

#include <map>
#include <typeindex>
#include <unordered_map>
#include <utility>
#include <variant>

namespace ZQ::ORM {

// The beans of one class and connection, by primary key.
using CBeanCacheMap = std::unordered_map<std::variant<int, std::string>, boost::shared_ptr<void>>;

// All beans that a thread has loaded in its session.
class COrmSessionContainer {
public:
    // Holding the connection keeps its address from passing to another one.
    using Key = std::pair<std::type_index, boost::shared_ptr<CDatabaseConnection>>;

    CBeanCacheMap& GetOrCreateBeanMap(const Key& key) { return m_maps[key]; }
    // After a rollback, when the beans may know more than their rows.
    void Clear() {
        for (auto& [key, beans] : m_maps)
            beans.clear();
    }

private:
    std::map<Key, CBeanCacheMap> m_maps;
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
