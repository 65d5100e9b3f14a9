#include "platform/mailwire/account/MailSolution.h"

#include "platform/mailwire/account/Checker.h"
#include "platform/mailwire/account/MailLib.h"
#include "platform/mailwire/send/MailSender.h"

namespace Mailwire {

void MailSolution::GetMailLib(IEMailLib** out) {
    *out = CMiniComPointerT<IEMailLib>(new MailLib(m_account)).Detach();
}

void MailSolution::CreateSender(IEMailSenderLib** out) {
    *out = CMiniComPointerT<IEMailSenderLib>(new MailSender(m_account)).Detach();
}

void MailSolution::CreateChecker(IEMailChecker** out) {
    *out = CMiniComPointerT<IEMailChecker>(new Checker(m_account)).Detach();
}

} // namespace Mailwire
