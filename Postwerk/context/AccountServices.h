#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <boost/make_shared.hpp>

#include <functional>
#include <map>

namespace Varnu {

// What an account is made of: the services of its map, and the context's own parts.
enum class AccountService {
#define SERVICE(name, space, Class) name,
#include "Postwerk/context/AccountServiceList.h"

    EMailAccountManager,
    EMailSettingManager,
    NetworkSolution,
};

// What happens to an account. Each step runs through the services that take part in it.
enum class AccountStep {
    LoadSettings,
    OpenDatabases,
    OpenWhatIsLeft, // when that has failed: the account can be looked at, and no more
    Connect,        // only with a provider's record
    Adopt,          // a new account has got its folder
    Logout,
    Disconnect,
    StopServices,
    CloseDatabases,
};

// How one service is made, and what it does in the account's steps.
struct account_service_t {
    using create_t =
        std::function<boost::shared_ptr<CBaseContextObject>(const boost::shared_ptr<CEMailContext>&)>;
    using step_t = std::function<void(CBaseContextObject&)>;

    create_t create;
    std::map<AccountStep, step_t> steps;
};

class CAccountServices {
public:
    // Every service has a line. Filled before the first account; tests put their own in.
    static std::map<AccountService, account_service_t>& Table();
    // Lets a service take part in a step, after those that do already.
    static void Append(AccountStep step, AccountService id, account_service_t::step_t action);

    static boost::shared_ptr<CBaseContextObject> Create(AccountService id,
                                                        const boost::shared_ptr<CEMailContext>& context);
    static void Run(AccountStep step, CEMailContext& context);

    // For the table's lines.
    template <class Service>
    static boost::shared_ptr<CBaseContextObject> CreateOne(const boost::shared_ptr<CEMailContext>& context) {
        return Service::CreateOne(context);
    }
    template <class Service>
    static boost::shared_ptr<CBaseContextObject> Construct(const boost::shared_ptr<CEMailContext>& context) {
        return boost::make_shared<Service>(context);
    }
    template <class Service>
    static account_service_t::step_t Call(void (Service::*operation)()) {
        return [operation](CBaseContextObject& service) { (dynamic_cast<Service&>(service).*operation)(); };
    }
};

} // namespace Varnu
