#pragma once

#include "CloudFile/manager/CloudFileInfoManager.h"
#include "CloudFile/sync/NetDiskClients.h"

// What becomes of the store's answers. Each failure is shown to the person once. Network thread.
namespace Varnu {

// Turns a listing into the records of the files whose links are still valid.
class CGetFilesCallback : public IUploadClientEvent {
public:
    explicit CGetFilesCallback(list_callback_t callback) : m_callback(std::move(callback)) {}

    void OnProgress(unsigned long long, unsigned long long) override {}
    void OnError(const boost::system::error_code& error) override;
    void OnFinished(int status, const std::string& body) override;

private:
    const list_callback_t m_callback;
};

// Writes the outcome of an upload into its record.
class CInitMultipartUploadCallback : public IUploadClientEvent, public CBaseContextObject {
public:
    CInitMultipartUploadCallback(const context_ptr& context, std::string guid)
        : CBaseContextObject(context)
        , m_guid(std::move(guid)) {}

    void OnProgress(unsigned long long done, unsigned long long total) override;
    void OnError(const boost::system::error_code& error) override;
    void OnFinished(int status, const std::string& body) override;

private:
    const std::string m_guid;
};

} // namespace Varnu
