#pragma once

#include <string>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {
class CEMailHeader;
}

// What quick replies and compose windows both put into a mail. UI thread.
namespace Varnu::PluginNS::ReplyUtils {

std::string GetSignature(CEMailContext& context); // empty when the account uses none
// The answered mail's references and its own id, sorted, between ";".
std::string ListReferences(const CEMailHeader& answered);

} // namespace Varnu::PluginNS::ReplyUtils
