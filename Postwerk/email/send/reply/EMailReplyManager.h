#pragma once

#include "Postwerk/email/sync/action/EMailActionManager.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace json11 {
class Json;
}

namespace Varnu::PluginNS {

class CEMailDraftItemInfo;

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

    // A reply typed into a reading page: {"emailId", "toList": [{"address", "nickName"}], "subject", "body",
    // "quote"}. Without a quote it takes the answered mail's text as it is stored; with an empty one, none.
    // False when the answered mail is gone and no draft is kept, so that the page can keep the text.
    // The page may have kept it as a draft, whose key it then names.
    bool FastReply(const json11::Json& info, const std::string& key = {});
    bool SwitchToFullEditor(const json11::Json& info, const std::string& key = {});
    // While it is being typed it is a draft like any other. The page makes up its key, 32 hexadecimal digits.
    // An empty "body" drops it. False when it can't be kept under this key any more.
    bool KeepReply(const json11::Json& info, const std::string& key);
    // Whether the draft that was kept under this key is still such a reply.
    bool IsKept(const std::string& key) const;
    // What was kept in answer to one of these mails: {"key", "emailId", "toList", "body"}, or null.
    json11::Json FindKeptReply(const std::vector<int>& mailIds);
    // By which a page knows a draft of that kind: {"draftKey", "body"}.
    static json11::Json Identify(const CEMailDraftItemInfo& reply);

    // Sends a mail that asks somebody to use this program.
    void InviteUser(const std::string& address);
    void ChatWith(int, bool) {}

private:
    boost::shared_ptr<CEMailDraftItemInfo> __TakeReply(const json11::Json& info, const std::string& key);
    std::set<std::string>& __KeptReplies();
    bool __IsReplyTo(const CEMailDraftItemInfo& reply, int mailId) const;
    bool __IsHandedOver(const std::string& key) const; // sent, or a compose window has it or saved it

    std::optional<std::set<std::string>> m_keptReplies; // the ids of drafts that were such replies
    // By their keys, the typed texts of those that were sent. A second page may still show one, and what it
    // makes of that is another mail.
    std::map<std::string, std::string> m_sent;
};

} // namespace Varnu::PluginNS
