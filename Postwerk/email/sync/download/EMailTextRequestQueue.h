#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/Forward.h"

namespace Varnu::PluginNS {

namespace EMailNS {
struct CEMailFolderLinkBeanID;
}

// Fetches the texts of an account's mails, one at a time. UI thread.
class CEMailTextRequestQueue : public CBaseContextObject, public IEMailTextRequests {
public:
    static boost::shared_ptr<CEMailTextRequestQueue>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // What somebody waits for goes to the front. A folder id of 0 means any folder that holds the mail.
    void Push(int mailId, int folderId) override = 0;
    virtual void Push(const EMailNS::CEMailFolderLinkBeanID& linkId) = 0;
    // To the back, for a mail that has just been stored.
    virtual void Push(int folderId, unsigned int uid,
                      const boost::shared_ptr<EMailNS::CEMailTextPartBean>& row) = 0;
    // Asks once more for what somebody waits for and the server couldn't give. It happens by itself, too, but
    // only after a pause.
    virtual void FetchAwaited() = 0;
    // Behind all others, what was still to come when the program last ended. Each is asked for once in a run.
    virtual void FetchMissing() = 0;
    // Replaces a text that may be another's.
    virtual void FetchAgain(int mailId) = 0;
    // For a moment, only what somebody waits for is fetched: the writer is busy with a folder's headers.
    virtual void HoldBack() = 0;

    virtual void Stop() = 0; // for good
};

} // namespace Varnu::PluginNS
