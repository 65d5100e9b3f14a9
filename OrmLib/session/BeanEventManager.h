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

// The part of the calling thread's session that holds the beans of class T of a connection. Without a
// session, and for classes that take no part, it holds nothing.
template <class T>
class BeanEventManagerImpl {
public:
    explicit BeanEventManagerImpl(const boost::shared_ptr<CDatabaseConnection>&) {}
    void GotBean(const boost::shared_ptr<T>&) {}
    void DeleteBean(const T&) {}
    template <class K>
    boost::shared_ptr<T> FromCache(const K&) const {
        return nullptr;
    }
};

template <SessionBean T>
class BeanEventManagerImpl<T> {
public:
    using Key = std::remove_cvref_t<decltype(std::declval<const T&>().SessionKey())>;

    explicit BeanEventManagerImpl(const boost::shared_ptr<CDatabaseConnection>& connection) {
        if (COrmSessionContainer* session = COrmSession::CurrentSession())
            m_beans = &session->GetOrCreateBeanMap({typeid(T), connection});
    }

    void GotBean(const boost::shared_ptr<T>& bean) {
        if (m_beans)
            (*m_beans)[bean->SessionKey()] = bean;
    }

    void DeleteBean(const T& bean) {
        if (m_beans)
            m_beans->erase(bean.SessionKey());
    }

    // Null when the key isn't there.
    boost::shared_ptr<T> FromCache(const Key& key) const {
        if (!m_beans)
            return nullptr;
        const auto found = m_beans->find(key);
        return found == m_beans->end() ? nullptr : boost::static_pointer_cast<T>(found->second);
    }

    boost::shared_ptr<T> FromCache(const T& bean) const { return FromCache(bean.SessionKey()); }

private:
    CBeanCacheMap* m_beans = nullptr;
};

} // namespace ZQ::ORM
