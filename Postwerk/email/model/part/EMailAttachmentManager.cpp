/*
 * Serves an attachment by its key from the local store, and otherwise has it downloaded. GetItem
 * never waits: on a miss it posts the request to the UI loop and returns null, so the caller has
 * to ask again later.
 */
#include "Postwerk/email/model/part/EMailAttachmentManager.h"

#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailPartManager.h"
#include "Postwerk/helper/MimeUtils.h"

#include <boost/make_shared.hpp>

namespace Varnu {

using namespace PluginNS;

namespace {

void RequestDownload(const CModelServices& services, const std::string& key) {
    const auto queue = services.Find<IEMailPartRequests>(AccountService::EMailPartRequestQueue);
    // Without a queue the part isn't looked up at all, and a key that belongs to no part requests
    // nothing.
    if (const auto part = queue ? services.Parts()->GetPartByLocalPath(key) : nullptr)
        queue->Push(part->GetEMailRecordId(), part->GetPartId());
}

} // namespace

boost::shared_ptr<IEMailAttachmentManager>
IEMailAttachmentManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<IEMailAttachmentManager>(context);
}

boost::shared_ptr<CIDInfo_t> IEMailAttachmentManager::GetItem(const std::string& key) {
    const CModelServices services(*this);
    const auto store =
        services.Find<IEMailAttachmentSystemManager>(AccountService::EMailAttachmentSystemManager);
    std::string name;
    boost::shared_ptr<std::string> bytes;
    if (!store || !store->Get(key, name, bytes)) {
        // The request runs after this call has returned, so it holds copies of the services and
        // the key.
        UILoop::Post([services, key] { RequestDownload(services, key); });
        return nullptr;
    }
    // The type follows from the extension of the stored name, not from the bytes.
    return boost::make_shared<CIDInfo_t>(CIDInfo_t{key, MimeUtils::GetMimeType(FileActionUtils::GetExt(name)),
                                                   name, new CMemoryFileStream(bytes)});
}

} // namespace Varnu
