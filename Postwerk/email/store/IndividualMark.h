#pragma once

#include "Postwerk/email/store/bean/EMailContentBean.h"

namespace Varnu::PluginNS {

// With a mail's own id behind it, it stands among the references of what was sent to each recipient alone.
inline const std::string kIndividualMark = "qzt_each.";

inline bool IsMarkedAsIndividual(const EMailNS::CEMailContentHeaderBean& mail) {
    return (";" + mail.m_references + ";").find(";" + kIndividualMark + mail.m_messageID + ";") !=
           std::string::npos;
}

} // namespace Varnu::PluginNS
