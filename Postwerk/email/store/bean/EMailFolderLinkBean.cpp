/*
 * Finds the mail of a folder link through a weak reference, looking it up again when the mail is
 * gone or emailRecordId has changed.
 */
#include "Postwerk/email/store/bean/EMailFolderLinkBean.h"

#include "Postwerk/email/store/WriteManagerOf.h"

namespace Varnu::PluginNS::EMailNS {

BeanPointerT<CEMailContentBean> CEMailFolderLinkBean::GetEMail() {
    auto mail = m_email.Lock();
    if (!mail.IsValid() || mail->contentid != emailRecordId)
        m_email = mail = WriteManagerOf(*this)->GetEMailContent(emailRecordId);
    return mail;
}

} // namespace Varnu::PluginNS::EMailNS
