/*
 * Declares the switch for an account's watch on new mail, which shares ownership of the account
 * and ends the watch when it is destroyed itself.
 */
#pragma once

#include "platform/mailwire/Solution.h"
#include "platform/mailwire/account/Account.h"

namespace Mailwire {

class NewMailWatch;

// Tells the program when the inbox gets new mail.
class Checker : public CBaseMiniComImplT<Checker, IEMailChecker> {
public:
    explicit Checker(std::shared_ptr<Account> account) : m_account(std::move(account)) {}
    ~Checker() override { Stop(); }

    void SetCallback(IEMailCheckCallback* callback) override;
    void Stop() override;
    void Start() override;

private:
    const std::shared_ptr<Account> m_account;
    std::mutex m_mutex;
    CMiniComPointerT<IEMailCheckCallback> m_callback;
    // Null while stopped; guarded by m_mutex, as is m_callback.
    std::shared_ptr<NewMailWatch> m_watch;
};

} // namespace Mailwire
