/*
 * Finds the write manager by way of an object's context and its services, and throws when either
 * is gone.
 */
#include "Postwerk/email/store/WriteManagerOf.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"

#include <cassert>

namespace Varnu::PluginNS::EMailNS {

boost::shared_ptr<CEMailDatabaseManager> WriteManagerOf(const CBaseContextObject& object) {
    assert(CEMailWriteDatabaseLoop::GetInstance()->IsCurrentThread());
    const auto services = object.GetContext() ? object.GetContext()->AppRes() : nullptr;
    // The type matters: RunSafely in the write loop answers a CDatabaseError with OnWriteDbError,
    // anything else only with a log entry.
    if (!services)
        throw ZQ::ORM::CDatabaseError("database error: the database is closed");
    return services->EMailDatabaseWriteManager();
}

} // namespace Varnu::PluginNS::EMailNS
