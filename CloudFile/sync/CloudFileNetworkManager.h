#pragma once

#include "CloudFile/manager/CloudFileInfoManager.h"

namespace Varnu {

// Runs an account's listings and uploads on a network thread of its own. UI thread; CancelUpload from any.
class ICloudFileNetworkManager : public CBaseContextObject {
public:
    static boost::shared_ptr<ICloudFileNetworkManager> CreateOne(const context_ptr& context);
    using CBaseContextObject::CBaseContextObject;

    // Starts at once, beside all others, unless this file is on its way already.
    virtual void UploadFile(const record_ptr& record) = 0;
    // Answers with the files in the store, on the network thread.
    virtual void ListFile(const list_callback_t& callback) = 0;
    // Leaves the record as it is.
    virtual void CancelUpload(const std::string& guid) = 0;
    virtual void CancelAllUploads() = 0;
    // For good. What is under way is never answered.
    virtual void Stop() = 0;
};

} // namespace Varnu
