#pragma once

#include "OrmLib/orm/BeanRegistry.h"
#include "OrmLib/orm/DatabaseConnection.h"

namespace ZQ::ORM {

// A bean class may have any of these public members. Where it has one, the database object hears of the event
// first, then the bean; where it has none, nobody does.
#define BEAN_HOOK(Caller, databaseHook, beanHook)                                                            \
    template <class T>                                                                                       \
    struct Caller {                                                                                          \
        static void Do(const boost::shared_ptr<CDatabaseConnection>& connection, T& bean) {                  \
            if constexpr (requires { bean.beanHook(); }) {                                                   \
                static const std::string table = CBeanRegistry::GetClassName<T>();                           \
                connection->Database()->databaseHook(table, &bean);                                          \
                bean.beanHook();                                                                             \
            }                                                                                                \
        }                                                                                                    \
    }
BEAN_HOOK(CallBeanOnCreated, OnBeanCreated, OnCreated); // the row exists, the bean has its key
BEAN_HOOK(CallBeanOnBeforeUpdating, OnBeanBeforeUpdating, OnBeforeUpdating); // the row is as it was
BEAN_HOOK(CallBeanOnUpdated, OnBeanUpdated, OnUpdated);
BEAN_HOOK(CallBeanOnDeleting, OnBeanDeleting, OnDeleting); // the row still exists
BEAN_HOOK(CallBeanOnBeanLoaded, OnBeanLoad, OnBeanLoaded);
#undef BEAN_HOOK

} // namespace ZQ::ORM
