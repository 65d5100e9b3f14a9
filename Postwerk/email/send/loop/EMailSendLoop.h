#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

namespace Varnu::PluginNS {

// The only road by which an account's mail leaves: one mail at a time, in the order given. A draft is sent as
// it is at the call; the outcome goes into its stored row. UI thread.
class IEMailSendLoop : public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailSendLoop> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // The mail that is under way goes on; no other starts.
    virtual void Stop() = 0;
    virtual void ResetAccount() {}
    virtual void SendEMail(const draft_ptr& draft) = 0;
    // The individual copies of the draft `key`.
    virtual bool SendEMailList(const std::vector<draft_ptr>& drafts, const std::string& key) = 0;
    // Whether this draft waits here or is under way.
    virtual bool IsSending(const std::string& key) = 0;
};

} // namespace Varnu::PluginNS
