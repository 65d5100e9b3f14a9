#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/mail/EMailGroupDataSource.h"

namespace Varnu::PluginNS {

// The conversations with a mail from a sender of this category.
boost::shared_ptr<IEMailGroupDataSource>
CreateEMailContactGroupDataSource(const boost::shared_ptr<CEMailContext>& context, int contactGroupId);

} // namespace Varnu::PluginNS
