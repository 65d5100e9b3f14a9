#include "Postwerk/email/send/reply/ReplyUtils.h"

#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailHeader.h"

#include <boost/algorithm/string.hpp>

#include <set>

namespace Varnu::PluginNS::ReplyUtils {

std::string GetSignature(CEMailContext& context) {
    const auto settings = context.EMailSettingManager();
    return settings->IsEnabledSignature() ? settings->GetEMailSignature() : "";
}

std::string ListReferences(const CEMailHeader& answered) {
    std::set<std::string> ids;
    if (const auto references = answered.GetRefList(); !references.empty())
        boost::split(ids, references, boost::is_any_of(";"));
    ids.insert(answered.GetMessageId());
    return boost::join(ids, ";");
}

} // namespace Varnu::PluginNS::ReplyUtils
