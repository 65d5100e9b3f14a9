#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

#include <boost/function.hpp>

namespace Varnu::PluginNS {

// One entry of an account's send loop. UI thread.
class IEMailSendingOpInfo {
public:
    virtual ~IEMailSendingOpInfo() = default;
    virtual void OnBeforeSending() = 0; // before it is queued
    // Called once. `done` follows exactly once, whatever the outcome, on any thread.
    virtual void Send(boost::function<void()> done) = 0;
    virtual std::string GetKey() = 0; // the draft's id
};

boost::shared_ptr<IEMailSendingOpInfo> CreateOneEMailSendOp(const boost::shared_ptr<CEMailContext>& context,
                                                            const draft_ptr& draft);
// The copies of the draft `key`, one for each recipient.
boost::shared_ptr<IEMailSendingOpInfo> CreateBatchEMailSendOp(const boost::shared_ptr<CEMailContext>& context,
                                                              const std::vector<draft_ptr>& copies,
                                                              const std::string& key);

} // namespace Varnu::PluginNS
