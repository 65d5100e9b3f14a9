#pragma once

#include "Postwerk/context/ApplicationResource.h"
#include "tests/Postwerk/support/ServerAccount.h"
#include "tests/mailwire/servers/Dovecot.h"

#include <map>
#include <vector>

// A small plain-text mail from Ann, whose Message-ID is <subject@example.org>. More header lines end with
// "\r\n".
std::string SimpleMail(const std::string& subject, const std::string& text = "text",
                       const std::string& moreHeaders = {});

// An account that has listed its folders at a Dovecot and fetched the headers of its inbox. Give each test an
// address of its own. UI thread.
//
//     SyncedAccount me(imap, "reader@example.org", {SimpleMail("first"), SimpleMail("second")});
//     me.Services().EMailInfoManager()->GetEMail(me.MailId("second"));
class SyncedAccount {
public:
    // The flag words of a folder's mails, by UID.
    using Flags = std::map<unsigned, int>;

    // The mails come into the inbox, unread, after those that the server has for this address already
    // (Dovecot::Fill). Sent, Trash and Junk exist.
    SyncedAccount(const Dovecot& imap, const std::string& address, const std::vector<std::string>& mails = {},
                  const Postfix* smtp = nullptr);

    const boost::shared_ptr<Varnu::CEMailContext>& Context() const { return m_account.GetContext(); }
    Varnu::CApplicationResource& Services() const { return *Context()->AppRes(); }

    // Each returns when the store and the caches have it all.
    void ListFolders() const;
    void Sync(const std::string& folder = "INBOX") const;

    // 0 when there is none.
    int FolderId(const std::string& name = "INBOX") const;
    int MailId(const std::string& subject, const std::string& folder = "INBOX") const;

    Flags Stored(const std::string& folder = "INBOX") const;
    Flags OnServer(const std::string& folder = "INBOX") const;
    // What another client does: Admin({"flags", "add"}, {"\\Seen", "mailbox", "INBOX", "all"}).
    std::string Admin(std::vector<std::string> command, const std::vector<std::string>& arguments) const;

private:
    const Dovecot& m_imap;
    const std::string m_address;
    ServerAccount m_account;
};

// The same for any user of the server.
SyncedAccount::Flags FlagsOnServer(const Dovecot& imap, const std::string& user, const std::string& folder);
