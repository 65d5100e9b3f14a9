#pragma once

#include "OrmLib/session/OrmSession.h"

#include <type_traits>

namespace ZQ::ORM {

// A bean class takes part in the session cache when it tells its key: int SessionKey() const, or
// const std::string& SessionKey() const.
template <class T>
concept SessionBean = requires(const T& bean) {
    bean.SessionKey();
};

// What the mapping does with the session cache of the calling thread: nothing without a session, and nothing
// for classes that take no part.
template <class T>
class BeanEventManagerImpl {
public:
    static void GotBean(const boost::shared_ptr<CDatabaseConnection>& connection,
                        const boost::shared_ptr<T>& bean) {
        if constexpr (SessionBean<T>)
            if (auto* beans = __Beans(connection))
                (*beans)[bean->SessionKey()] = bean;
    }

    // Null when the cache doesn't hold the key.
    template <class K>
    static boost::shared_ptr<T> FromCache(const boost::shared_ptr<CDatabaseConnection>& connection,
                                          const K& key) {
        if constexpr (SessionBean<T>) {
            static_assert(
                std::is_same_v<K, std::remove_cvref_t<decltype(std::declval<const T&>().SessionKey())>>,
                "The key is of another type than the bean's SessionKey().");
            if (auto* beans = __Beans(connection))
                if (const auto found = beans->find(key); found != beans->end())
                    return found->second;
        }
        return nullptr;
    }

    static void DeleteBean(const boost::shared_ptr<CDatabaseConnection>& connection, const T& bean) {
        if constexpr (SessionBean<T>)
            if (auto* beans = __Beans(connection))
                beans->erase(bean.SessionKey());
    }

private:
    static auto* __Beans(const boost::shared_ptr<CDatabaseConnection>& connection) {
        using Map = CBeanCacheMapT<std::remove_cvref_t<decltype(std::declval<const T&>().SessionKey())>, T>;
        COrmSessionContainer* session = COrmSession::CurrentSession();
        return session ? &session->GetOrCreateBeanMap<Map>({T::GetClassName(), connection}) : nullptr;
    }
};

} // namespace ZQ::ORM
