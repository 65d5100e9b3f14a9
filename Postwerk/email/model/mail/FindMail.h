#pragma once

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"

namespace Varnu::PluginNS {

// Null also without an account, or when that has stopped. UI thread.
inline boost::shared_ptr<CEMailInfo> FindMail(const boost::shared_ptr<CEMailContext>& context, int mailId) {
    const auto services = context ? context->AppRes() : nullptr;
    return services ? services->EMailInfoManager()->GetEMail(mailId) : nullptr;
}

} // namespace Varnu::PluginNS
