/*
 * Runs the reply, forward and print keys on whatever mail the derived window reports at that
 * moment, and does nothing when it reports none. Replies and forwards pass the mail's record id to
 * the reply manager of the mail's own context, while printing takes a copy of the mail.
 */
#include "Postwerk/email/ui/reading/SelectedMailKeys.h"

#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/ui/print/EMailPrintForm.h"

namespace Varnu::PluginNS {

void CSelectedMailKeys::ReplySelectedMail() {
    if (const auto mail = _GetInSight().GetAnsweredMail())
        mail->GetContext()->AppRes()->EMailReplyManager()->ReplyEMail(mail->GetRecordId());
}

void CSelectedMailKeys::ReplyAllSelectedMail() {
    if (const auto mail = _GetInSight().GetAnsweredMail())
        mail->GetContext()->AppRes()->EMailReplyManager()->ReplyAllEMail(mail->GetRecordId());
}

void CSelectedMailKeys::ForwardSelectedMail() {
    if (const auto mail = _GetInSight().GetAnsweredMail())
        mail->GetContext()->AppRes()->EMailReplyManager()->ForwardEMail(mail->GetRecordId());
}

void CSelectedMailKeys::PrintSelectedMail() {
    // Printing starts later from the event loop, so it holds the context and a clone, whatever the
    // window shows by then.
    if (const auto mail = _GetInSight().GetMail())
        UILoop::Post([context = mail->GetContext(), copy = mail->Clone()] {
            EMailPrintFormAction::Print(context, copy);
        });
}

} // namespace Varnu::PluginNS
