#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

namespace Varnu::PluginNS {

class CSendJournal;

// The only road by which an account's mail leaves: one mail at a time, in the order given. A draft is sent as
// it is at the call; the outcome goes into its stored row. UI thread.
class IEMailSendLoop : public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailSendLoop> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // The mail that is under way goes on; no other starts.
    virtual void Stop() = 0;
    // Every mail is sent by this, whoever has written it. It stores the draft first, which needs no row of
    // its own before. The mail is then delivered once, or stays whole in the outbox, with the reason. What
    // can't go as the server can't be reached goes later by itself, also after the program's next start.
    virtual void SendEMail(const draft_ptr& draft) = 0;
    // The person throws these away. False where one that was to be sent has gone while they were asked.
    virtual bool Discard(const std::vector<draft_ptr>& drafts) = 0;
    // The individual copies of the stored draft `key`.
    virtual bool SendEMailList(const std::vector<draft_ptr>& drafts, const std::string& key) = 0;
    // Whether this draft waits here or is under way.
    virtual bool IsSending(const std::string& key) = 0;
    // Whether a compose window shows it.
    bool IsBeingEdited(const std::string& draftId);
    // Of one that was to be sent.
    bool HasGone(const std::string& draftId);

    // At the account's start: takes up what an earlier run has not sent. What it may have sent stays, and the
    // person is told.
    virtual void Resume() = 0;
    // Tries again what waits for the server.
    virtual void SendWaiting() = 0;
    // The server has refused the password of the mail that is under way: what waits goes as soon as the
    // account has another one.
    virtual void AwaitPassword() = 0;
    // Whether something is on its way that the person has just sent.
    virtual bool IsBusy() = 0;
    virtual const boost::shared_ptr<CSendJournal>& GetJournal() = 0;

    // The program doesn't call what follows.
    virtual void ResetAccount() {}
};

} // namespace Varnu::PluginNS
