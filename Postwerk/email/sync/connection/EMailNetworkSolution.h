#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <atomic>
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

    // Whether the last attempt to sign in failed for the network.
    bool IsServerAway() const { return m_isServerAway; }
    void SetServerAway(bool isAway) { m_isServerAway = isAway; }

private:
    const boost::shared_ptr<IEMailNetworkManager> m_manager;
    std::atomic<bool> m_isServerAway = false;
    std::mutex m_mutex;
    boost::shared_ptr<IEMailOneSolution> m_connection;
};

} // namespace Varnu
