#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/file/MemoryFileStream.h"

#include <string>

// A stored part as the browser gets it.
struct CIDInfo_t {
    std::string key;
    std::string mime;
    std::string fileName;
    CMiniComPointerT<IMiniStream> content;
};

namespace Varnu {

// Serves stored parts to pages and to outgoing mail. Any thread.
class IEMailAttachmentManager : public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailAttachmentManager>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // Null for a part that is not stored. Its download is asked for then, and onAttachmentDownloaded follows.
    boost::shared_ptr<CIDInfo_t> GetItem(const std::string& key);
};

} // namespace Varnu
