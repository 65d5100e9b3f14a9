#pragma once

#include "Postwerk/context/AccountServices.h"

#include <boost/enable_shared_from_this.hpp>

#include <map>
#include <mutex>

#define SERVICE(name, space, Class)                                                                          \
    namespace space {                                                                                        \
    class Class;                                                                                             \
    }
#include "Postwerk/context/AccountServiceList.h"

namespace Varnu {

// One account's services. Each is made by the first who asks for it, on any thread, and lives as long as this
// map. A caller needs the service's own header.
class CApplicationResource : public CBaseContextObject,
                             public boost::enable_shared_from_this<CApplicationResource> {
public:
    using CBaseContextObject::CBaseContextObject;

#define SERVICE(name, space, Class)                                                                          \
    template <class Service = space::Class>                                                                  \
    boost::shared_ptr<Service> name() {                                                                      \
        return boost::dynamic_pointer_cast<Service>(GetService(AccountService::name));                       \
    }
#include "Postwerk/context/AccountServiceList.h"

    boost::shared_ptr<CBaseContextObject> GetService(AccountService id);

    // UI thread. A database that can't be opened throws.
    void DoInit();
    void Stop();
    // Returns at once; the databases close a second later.
    void AsyncStop();
    void ContinueStop();

private:
    // Services ask for others while they are made.
    std::recursive_mutex m_mutex;
    std::map<AccountService, boost::shared_ptr<CBaseContextObject>> m_services;
};

} // namespace Varnu
