#pragma once

#include "CloudFile/context/NotifyManager.h"

#include <boost/enable_shared_from_this.hpp>

#include <functional>

namespace Varnu {

class CDatabaseManager;
class ICloudFileInfoManager;
class ICloudFileNetworkManager;
class ICloudFileProcessQueue;

// An account as this plug-in knows it; the mail module's class of this name is another one. It is filled on
// the UI thread, and from then on any thread may read it.
class CEMailContext : public boost::enable_shared_from_this<CEMailContext> {
public:
    explicit CEMailContext(int id) : m_id(id) {}

    // The key is the name of the account's folder.
    bool DoInit(const std::string& key);
    // Nobody is notified any more. UI thread.
    void Stop() { m_notifyManager.reset(); }
    // At quit: breaks the uploads off, and waits until their records are written.
    void Finish();
    // After Finish: lets go of the services, which hold this context in turn.
    void Free();

    int GetContextId() const { return m_id; }
    std::string GetAccount() const { return m_account; }
    // The first element of the path of every object that the account has in the store.
    std::string GetUserId() const { return m_userId; }

    boost::shared_ptr<CDatabaseManager> DatabaseManager() const { return m_database; }
    boost::shared_ptr<ICloudFileInfoManager> CloudFileInfoManager() const { return m_infoManager; }
    boost::shared_ptr<ICloudFileNetworkManager> CloudFileNetworkManager() const { return m_network; }
    boost::shared_ptr<ICloudFileProcessQueue> CloudFileProcessQueue() const { return m_queue; }
    boost::shared_ptr<CNotifyManager> NotifyManager() const { return m_notifyManager; } // UI thread

    // Runs `fire` on the UI thread, unless the context has stopped by then.
    void PostNotice(const std::function<void(CNotifyManager&)>& fire);

private:
    boost::shared_ptr<CDatabaseManager> m_database;
    boost::shared_ptr<ICloudFileInfoManager> m_infoManager;
    boost::shared_ptr<ICloudFileNetworkManager> m_network;
    boost::shared_ptr<ICloudFileProcessQueue> m_queue;
    boost::shared_ptr<CNotifyManager> m_notifyManager;
    const int m_id;
    std::string m_account;
    std::string m_userId;
};

using context_ptr = boost::shared_ptr<CEMailContext>;

} // namespace Varnu
