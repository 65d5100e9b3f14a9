#pragma once

#include "Postwerk/email/sync/action/EMailActionManager.h"

#include <string>

namespace json11 {
class Json;
}

namespace Varnu::PluginNS {

// Turns the wish to answer or pass on a mail into a compose window, which opens in a later task, or into a
// mail on its way. UI thread.
class CEMailReplyManager : public CBaseContextObject, public IEMailReplyAction {
public:
    static boost::shared_ptr<CEMailReplyManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // To `to`, or else to the sender. The person's own mail is answered to all of its recipients.
    void ReplyEMail(int emailId, const std::string& to);
    void ReplyEMail(int emailId) override { ReplyEMail(emailId, ""); }
    void ReplyAllEMail(int emailId) override;
    void ForwardEMail(int emailId) override;
    void ReEditEmail(int emailId) override;
    void SendEMailTo(const std::string& address) { ReplyEMail(0, address); }
    void SendEMailTo(int labelId, const std::string& title);

    // A reply typed into a reading page: {"emailId", "toList": [{"address", "nickName"}], "subject", "body"}.
    // False when the answered mail is gone, so that the page can keep the text.
    bool FastReply(const json11::Json& info);
    bool SwitchToFullEditor(const json11::Json& info);

    // Sends a mail that asks somebody to use this program.
    void InviteUser(const std::string& address);
    void ChatWith(int, bool) {}
};

} // namespace Varnu::PluginNS
