#pragma once

#include "platform/mailwire/Solution.h"
#include "platform/mailwire/account/Account.h"

namespace Mailwire {

class MailSolution : public CBaseMiniComImplT<MailSolution, IEMailSolution> {
public:
    ~MailSolution() override { m_account->Stop(); }

    void SetConfig(const char* json) override { m_account->SetConfig(json ? json : ""); }
    void SetAuthCallback(IEMailAuthCb* callback) override { m_account->SetAuthCallback(callback); }
    void GetMailLib(IEMailLib** out) override;
    void CreateSender(IEMailSenderLib** out) override;
    void Start() override { m_account->Start(); }
    void Stop() override { m_account->Stop(); }
    void CreateChecker(IEMailChecker** out) override;
    void Reconnect() override { m_account->Reconnect(); }
    void ExpectSecureLine(const char* server) override { NoteSecureLine(server); }

private:
    const std::shared_ptr<Account> m_account = Account::Create();
};

} // namespace Mailwire
