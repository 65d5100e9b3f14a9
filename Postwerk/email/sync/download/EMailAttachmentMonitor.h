#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"

#include <string>

namespace Varnu {

// Opens and saves attachments for the person, fetching them first where needed. A key is a part's primary
// key: the mail's record id, "_", the part id. Every operation returns before the person has answered. UI
// thread.
class IEMailAttachmentMonitor : public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailAttachmentMonitor>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    virtual void Download(const std::string& key) = 0; // asks where to save it
    virtual void Open(const std::string& key) = 0;
    // `key` is that of a content in the attachment store.
    virtual void OpenByLocalPath(const std::string& key, const std::wstring& fileName) = 0;
    virtual void DownloadAllInUI(const std::vector<std::string>& keys) = 0; // asks for a folder
    virtual void DownloadInAttCenterWindow(const std::vector<std::string>& keys) = 0;
    virtual void DownloadAllInUI(const boost::shared_ptr<PluginNS::CEMailInfo>& mail) = 0;

    // What was to be done with the file is not done when it comes later: the person has been told that it
    // failed.
    virtual void OnDownloadFailed(const std::string& key) = 0;

    // The program doesn't call what follows.
    virtual void SaveOnePart(int mailId, const std::string& partId, const std::string& fileName) = 0;
    virtual void DownloadAll(int mailId, const std::vector<std::string>& partIds,
                             const std::wstring& folder) = 0;
};

} // namespace Varnu
