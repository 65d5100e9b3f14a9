#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/Forward.h"

namespace Varnu::PluginNS {

// Fetches the attachments, inline pictures and invitations of an account's mails, one at a time: the smallest
// priority number first, and among equals the newest request. onAttachmentDownloaded tells that a part is
// stored. UI thread.
class CEMailPartRequestQueue : public CBaseContextObject, public IEMailPartRequests {
public:
    static constexpr int kUserPriority = 1, kBackgroundPriority = 10;

    static boost::shared_ptr<CEMailPartRequestQueue>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // In the background. A folder id of 0 means any folder that holds the mail.
    void Push(int mailId, int folderId, const std::string& partId) override = 0;
    void Push(int mailId, const std::string& partId) override {
        PriorityPush(mailId, partId, kBackgroundPriority);
    }
    // For a part that has just been stored; only invitations are fetched so.
    virtual void Push(int folderId, unsigned int uid, const EMailNS::CEMailAttachmentPartBean& row) = 0;
    void PriorityPush(int mailId, const std::string& partId, int priority) override = 0;

    // The files that are here, or on their way, came from a folder that no longer counts.
    virtual void FetchAgain(int mailId) = 0;

    // For the invitations whose download was cut short, or never begun. After each sign-in.
    virtual void FetchMissingMeetings() = 0;

    virtual void Stop() = 0; // for good
};

} // namespace Varnu::PluginNS
