/*
 * Takes mails from the caller to the account's send worker and on to the server. The posted task
 * checks the mail, takes its text, cuts off the Bcc line and hands the rest to the SMTP line,
 * whose result becomes the answer. A mail that fails the checks is answered without touching the
 * connection.
 */
#include "platform/mailwire/send/MailSender.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "platform/mailwire/account/Reply.h"
#include "platform/mailwire/account/sync/Progress.h"
#include "platform/mailwire/send/OutgoingMail.h"
#include "platform/mailwire/send/Smtp.h"

namespace Mailwire {

namespace {

Result RefuseToSend(const std::string& reason) {
    return RefusedBySmtp(static_cast<int>(Refusal::Layer), {reason});
}

void CloseWhenIdle(Account& account) {
    // If the count was 4 here and is 5 three seconds later, another mail has begun, and the
    // closing posted after that one takes over.
    account.GetSend()->Post(
        [weak = account.weak_from_this(), count = account.GetSmtpLine().GetSendCount()] {
            if (const auto alive = weak.lock(); alive && alive->GetSmtpLine().GetSendCount() == count)
                alive->GetSmtpLine().Close();
        },
        Worker::Clock::now() + std::chrono::seconds(3));
}

Result SendMail(Account& account, OutgoingMail* mail, ICommonProgressCallback* callback) {
    if (!mail)
        return RefuseToSend("There is no mail to send");
    if (!mail->GetFault().empty())
        return RefuseToSend(mail->GetFault());
    if (mail->GetEnvelope().recipients.empty())
        return RefuseToSend("The mail has no recipient");
    Progress progress(callback);
    const auto message = mail->TakeMessage();
    const std::string_view whole(static_cast<const char*>(message->GetData()), message->GetLength());
    // The Bcc line comes first, so skipping its length leaves what recipients may read. The view
    // needs the buffer in message until Send returns.
    const std::string_view shared = whole.substr(mail->ComposeBcc().size());
    const ServerConfig server = account.GetConfig().smtp;
    const Result result = account.GetSmtpLine().Send(
        server, mail->GetEnvelope(), shared,
        [&](std::size_t sent) {
            progress.Reach(sent);
            return !account.GetSend()->IsStopped();
        },
        [mail] {
            auto* const handover = mail->GetHandover();
            // With a handover this stays false until OnHandover has returned true; without one the
            // call is skipped.
            bool mayGo = !handover;
            Varnu::GuardedCall([&] { mayGo = mayGo || handover->OnHandover(); });
            return mayGo;
        });
    CloseWhenIdle(account);
    if (result.IsSuccess()) {
        account.TellIfSecure(server);
        progress.Finish(whole.size());
    }
    return result;
}

} // namespace

void MailSender::Send(ISenderEMail* mail, ICommonSyncCallback* callback, ICommonProgressCallback* progress) {
    // A mail of another class becomes null in the cast, and SendMail refuses it with an answer.
    m_account->GetSend()->Post([account = m_account, reply = Reply::To(callback),
                                mail = CMiniComPointerT<OutgoingMail>(dynamic_cast<OutgoingMail*>(mail)),
                                progress = CMiniComPointerT<ICommonProgressCallback>(progress)] {
        reply->Answer(SendMail(*account, mail.Get(), progress.Get()));
    });
}

void MailSender::CreateSenderEMail(ISenderEMail** out) {
    *out = CMiniComPointerT<ISenderEMail>(new OutgoingMail).Detach();
}

} // namespace Mailwire
