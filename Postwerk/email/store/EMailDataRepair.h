#pragma once

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"

namespace Varnu::PluginNS {

// For rows whose data don't add up. The writer repairs them later. UI thread.
class CEMailDataRepair {
public:
    static void OnGroupError(const boost::shared_ptr<CEMailContext>& context, int groupId) {
        if (const auto services = context->AppRes())
            services->EMailSyncToDbLoop()->AsyncRepairGroup(groupId);
    }
    static void OnAddressError(const boost::shared_ptr<CEMailContext>& context, int addressId) {
        if (const auto services = context->AppRes())
            services->EMailSyncToDbLoop()->AsyncRepairAddress(addressId);
    }
};

} // namespace Varnu::PluginNS
