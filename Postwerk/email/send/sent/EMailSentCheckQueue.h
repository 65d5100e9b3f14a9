#pragma once

#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

namespace Varnu {
class CApplicationResource;
}

namespace Varnu::PluginNS {

// Among the options of a server that files a copy of what is sent through it.
inline constexpr char kSMTPSaveTag[] = "copy=saved";

// Sees to it that the server's Sent folder holds each sent mail once, and then deletes its draft. That the
// server files all copies itself is only believed if its options say so: a mail that lies there may as well
// have come from an upload whose answer was lost, or from another program. UI thread.
class CEMailSentCheckQueue : public CBaseContextObject {
public:
    // Unknown: each mail is looked for when the server has had its time, and uploaded if it isn't there.
    enum method_t : int { method_unknown, method_server_files, method_upload };
    static constexpr int kFirstPause = 60; // seconds

    static boost::shared_ptr<CEMailSentCheckQueue> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    explicit CEMailSentCheckQueue(const boost::shared_ptr<CEMailContext>& context);

    // At the account's start: takes up the mails that an earlier run has sent and not seen filed.
    void Resume();
    // One that this program may have uploaded before doesn't tell what the server does.
    void Push(const draft_ptr& sent, bool mayBeUploaded = false);
    // When the server has had its time to file the mail.
    void PushLater(const draft_ptr& sent, bool mayBeUploaded, int seconds = kFirstPause);
    // When an upload has failed. It is repeated ever more rarely, and when the person asks for new mail.
    // `pause`: the one before that upload, in seconds.
    void PushAgain(const draft_ptr& sent, int pause);
    // The stored draft whose individual copies are all delivered: one copy stands for them.
    void FileIndividual(const std::string& draftId);
    // A draft that may have been sent goes when the server's Sent folder turns out to hold its mail.
    void LookFor(const std::string& draftId);
    // Asks the server itself whether its Sent folder holds the draft's mail, and to this recipient unless
    // that is empty. "No" also when it doesn't tell soon.
    void AskServerFor(const std::string& draftId, const std::string& recipient,
                      const std::function<void(bool isThere)>& answer);
    void SetAutoSaveMethod(int method) { m_method = method; }

private:
    void __CheckLater(const std::string& key, int seconds,
                      const std::function<void(CApplicationResource&)>& check);
    void __MakeSentFolder(const draft_ptr& sent);
    void __FileAgain(const draft_ptr& sent, bool lacksCopy, bool mayBeUploaded);
    void __UploadFailed();

    int m_method = method_unknown;
    std::set<std::string> m_failed; // uploads, by draft id
    UI::CTypedNotifyWrapper m_receiveMail;
};

} // namespace Varnu::PluginNS
