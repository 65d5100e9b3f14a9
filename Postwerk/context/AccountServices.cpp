#include "Postwerk/context/AccountServices.h"

#include "Postwerk/context/EMailContext.h"

#include <vector>

namespace Varnu {

using Id = AccountService;

std::map<Id, account_service_t>& CAccountServices::Table() {
    static std::map<Id, account_service_t> table;
    return table;
}

static std::vector<Id>& Order(AccountStep step) {
    static std::map<AccountStep, std::vector<Id>> order;
    return order[step];
}

void CAccountServices::Append(AccountStep step, Id id, account_service_t::step_t action) {
    Table().at(id).steps[step] = std::move(action);
    Order(step).push_back(id);
}

boost::shared_ptr<CBaseContextObject>
CAccountServices::Create(Id id, const boost::shared_ptr<CEMailContext>& context) {
    return Table().at(id).create(context);
}

void CAccountServices::Run(AccountStep step, CEMailContext& context) {
    for (const Id id : Order(step)) {
        const auto service = context.GetService(id);
        if (!service) // the account has stopped
            continue;
        const auto& steps = Table().at(id).steps;
        if (const auto found = steps.find(step); found != steps.end())
            found->second(*service);
    }
}

} // namespace Varnu
