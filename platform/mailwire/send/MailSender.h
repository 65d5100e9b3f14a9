#pragma once

#include "platform/mailwire/Sender.h"
#include "platform/mailwire/account/Account.h"

namespace Mailwire {

// Sends an account's mail, one after the other. Any thread.
class MailSender : public CBaseMiniComImplT<MailSender, IEMailSenderLib> {
public:
    explicit MailSender(std::shared_ptr<Account> account) : m_account(std::move(account)) {}

    void Send(ISenderEMail* mail, ICommonSyncCallback* callback, ICommonProgressCallback* progress) override;
    void CreateSenderEMail(ISenderEMail** out) override;

private:
    const std::shared_ptr<Account> m_account;
};

} // namespace Mailwire
