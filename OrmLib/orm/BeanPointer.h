#pragma once

#include "OrmLib/orm/BeanQueryId.h"
#include "OrmLib/orm/BeanWriters.h"
#include "OrmLib/orm/ColumnValue.h"

#include <boost/weak_ptr.hpp>

namespace ZQ::ORM {

// A bean and the database that it belongs to. Copies share the bean. Unless it is valid, it stands for no
// row: ask before you use what a load or QueryOne gave.
template <class T>
class BeanPointerT {
public:
    BeanPointerT() = default;
    BeanPointerT(boost::shared_ptr<T> bean, boost::shared_ptr<CDatabaseConnection> connection, bool valid)
        : m_valid(valid)
        , m_bean(std::move(bean))
        , m_connection(std::move(connection)) {}

    bool IsValid() const { return m_valid; }
    const boost::shared_ptr<T>& GetBean() const { return m_bean; }
    T* operator->() const { return m_bean.get(); }

    // Writes every column to the row. A row that is gone stays gone, without an error.
    void Update() {
        CallBeanOnBeforeUpdating<T>::Do(m_connection, *m_bean);
        BeanUpdaterT<T>::Run(m_connection, *m_bean);
        CallBeanOnUpdated<T>::Do(m_connection, *m_bean);
    }

    // Removes the row; the bean stays.
    void Delete() {
        CallBeanOnDeleting<T>::Do(m_connection, *m_bean);
        BeanDeleterT<T>::Run(m_connection, *m_bean);
    }

    // Loads another row, or this one again. The handle is valid when there is one.
    template <class K>
    bool QueryForId(const K& key) {
        m_valid = BeanQueryIdT<T>::Run(m_connection, m_bean, ToColumnValue(key));
        return m_valid;
    }

private:
    template <class>
    friend class WeakBeanPointerT;

    bool m_valid = false;
    boost::shared_ptr<T> m_bean;
    boost::shared_ptr<CDatabaseConnection> m_connection;
};

// Remembers a bean without keeping it alive, for beans that know each other.
template <class T>
class WeakBeanPointerT {
public:
    WeakBeanPointerT() = default;
    WeakBeanPointerT(const BeanPointerT<T>& handle)
        : m_bean(handle.IsValid() ? handle.m_bean : nullptr)
        , m_connection(handle.m_connection) {}

    // Not valid once the bean is gone.
    BeanPointerT<T> Lock() const {
        const auto bean = m_bean.lock();
        return {bean, m_connection, bean != nullptr};
    }

private:
    boost::weak_ptr<T> m_bean;
    boost::shared_ptr<CDatabaseConnection> m_connection;
};

} // namespace ZQ::ORM
