/*
 * Builds the services of one account, and takes them down in steps. The services get a shared
 * pointer to the context that owns them, so the context must already be held by a shared_ptr when
 * DoInit runs, and only Free breaks the cycle.
 */
#include "CloudFile/context/EMailContext.h"

#include "CloudFile/manager/CloudFileInfoManager.h"
#include "CloudFile/manager/DatabaseManager.h"
#include "CloudFile/sync/CloudFileNetworkManager.h"
#include "CloudFile/sync/CloudFileProcessQueue.h"
#include "DllUIWrapper/helper/cipher/SecurityHelper.h"
#include "DllUIWrapper/platform/UILoop.h"

#include <boost/make_shared.hpp>

namespace Varnu {

bool CEMailContext::DoInit(const std::string& key) {
    m_account = key;
    m_userId = Helper::CSecurityHelper::Md5ToString(key);
    const context_ptr self = shared_from_this();
    m_database = boost::make_shared<CDatabaseManager>();
    m_infoManager = ICloudFileInfoManager::CreateOne(self);
    m_network = ICloudFileNetworkManager::CreateOne(self);
    m_queue = ICloudFileProcessQueue::CreateOne(self);
    m_notifyManager = boost::make_shared<CNotifyManager>();
    m_infoManager->Init();
    return true;
}

void CEMailContext::Finish() {
    if (m_notifyManager)
        m_notifyManager->OnFinish.Fire();
    // The uploads are broken off before RunOut waits, so that it also covers the records that they
    // still write.
    m_network->Stop();
    m_infoManager->RunOut();
}

void CEMailContext::Free() {
    m_queue.reset();
    m_network.reset();
    m_infoManager.reset();
    m_database.reset();
}

void CEMailContext::PostNotice(const std::function<void(CNotifyManager&)>& fire) {
    UILoop::Post([self = shared_from_this(), fire] {
        // Asked only when the task runs, since Stop may have dropped the hub after the notice was
        // posted.
        if (const auto hub = self->NotifyManager())
            fire(*hub);
    });
}

} // namespace Varnu
