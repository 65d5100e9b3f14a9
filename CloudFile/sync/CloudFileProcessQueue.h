#pragma once

#include "CloudFile/manager/CloudFileInfoManager.h"

namespace Varnu {

// The windows' door to the store, which lets in what isn't empty and has room there. UI thread; CancelUpload
// from any.
class ICloudFileProcessQueue : public CBaseContextObject {
public:
    static boost::shared_ptr<ICloudFileProcessQueue> CreateOne(const context_ptr& context);
    using CBaseContextObject::CBaseContextObject;

    // Answers on the UI thread with the files that it has started, if there are any. The person hears of the
    // others, whose records are deleted.
    virtual void Push(const record_list_t& records, const list_callback_t& callback) = 0;
    virtual void GetFileList(const list_callback_t& callback) = 0; // answers on the network thread
    virtual void CancelUpload(const std::string& guid) = 0;

    // Ends the file's upload and deletes its record.
    void Remove(const std::string& guid);
};

// What these files take up in the store, or will.
unsigned long long GetUsedSpace(const record_list_t& records);

} // namespace Varnu
