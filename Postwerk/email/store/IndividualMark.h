#pragma once

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/bean/EMailContentBean.h"

namespace Varnu::PluginNS {

// With a mail's own id behind it, it stands among the references of what was sent to each recipient alone.
inline const std::string kIndividualMark = "qzt_each.";

inline bool IsMarkedAsIndividual(const EMailNS::CEMailContentHeaderBean& mail) {
    return (";" + mail.m_references + ";").find(";" + kIndividualMark + mail.m_messageID + ";") !=
           std::string::npos;
}

inline void MarkAsIndividual(EMailNS::CEMailContentHeaderBean& mail) {
    if (!IsMarkedAsIndividual(mail))
        mail.m_references =
            kIndividualMark + mail.m_messageID + (mail.m_references.empty() ? "" : ";" + mail.m_references);
}

// Or what one recipient has got of it. The account's own address is in lower case.
inline bool MayBeIndividual(const EMailNS::CEMailContentHeaderBean& mail, const std::string& ownAddress) {
    const bool hasOneRecipient =
        mail.m_cc.empty() && mail.m_bcc.empty() && EMailAddressMetaInfoList(mail.m_to).GetList().size() == 1;
    return AsciiText::Lower(EMailAddressMetaInfo(mail.m_from).GetEMail()) == ownAddress &&
           (hasOneRecipient || IsMarkedAsIndividual(mail));
}

} // namespace Varnu::PluginNS
