#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/sync/connection/AccountLine.h"

#include <mutex>

namespace Varnu {

class IEMailNetworkManager;
class IEMailOneSolution;

// The context's part that holds the account's two network objects. Any thread.
class CEMailNetworkSolution : public CBaseContextObject {
public:
    static boost::shared_ptr<CEMailNetworkSolution>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    explicit CEMailNetworkSolution(const boost::shared_ptr<CEMailContext>& context);
    ~CEMailNetworkSolution() override;

    boost::shared_ptr<IEMailNetworkManager> EMailNetworkManager() const { return m_manager; }
    boost::shared_ptr<IEMailOneSolution> EMailOneSolution(); // null after Stop

    // Signs in with the stored identity and watches for new mail.
    void Connect();
    void Logout();
    void Stop();

    // How the last attempt to sign in went. A change fires onAccountLineChanged.
    account_line_t GetLine();
    bool IsServerAway() { return GetLine().IsAway(); }
    void SetLine(account_line_t::state_t state, const std::wstring& reason = {}); // UI thread

private:
    const boost::shared_ptr<IEMailNetworkManager> m_manager;
    std::mutex m_mutex;
    account_line_t m_line;
    boost::shared_ptr<IEMailOneSolution> m_connection;
};

} // namespace Varnu
