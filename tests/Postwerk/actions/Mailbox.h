#pragma once

#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "tests/Postwerk/support/ServerAccount.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/mailwire/servers/Line.h"
#include "tests/mailwire/servers/Provider.h"

#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

using Actions = Varnu::PluginNS::CEMailActionManager;
using Ids = Actions::mail_ids_t;

// Where mails lie and how they are marked: "INBOX/subject", with " read" and " starred".
using mailbox_t = std::multiset<std::string>;

// A person's account, at the other end of a line of the test's.
class CMailbox {
public:
    CMailbox(const std::string& address, int serverPort, int smtpPort = 1);
    virtual ~CMailbox();

    // Also synchronises the inbox; Sync does so with the other folders. The line may be another process's.
    void Start(int linePort = 0);
    void Sync(const std::string& folder);
    virtual mailbox_t OnServer() const = 0;

    // As the person does, for the mails of that folder. All of them without a subject.
    using Action = std::function<void(Actions& actions, const Ids& mailIds, int folderId)>;
    void Do(const std::string& folder, const std::string& subject, const Action& action);

    void Quit();
    void KillAndLeaveTheLineCut(); // what lies on the disk at this moment is what the next start finds
    void StartAgain();
    void StartAgain(const std::string& accountFolder);

    int FolderId(const std::string& name) const;
    mailbox_t InStore() const;
    void SetPassword(const std::string& password); // which the person gives to the program
    bool BecomesOnServer(const mailbox_t& expected) const;
    bool BecomesInStore(const mailbox_t& expected) const;
    // What is waiting for the server.
    int CountPending() const;

    Line& GetLine() { return m_line; }
    const boost::shared_ptr<Varnu::CEMailContext>& Context() const { return m_context; }

private:
    std::filesystem::path GetFolder() const;
    bool WaitInAHurry(const std::function<bool()>& condition) const;

    const std::string m_address;
    const int m_smtpPort;
    std::string m_password = "secret";
    Line m_line;
    std::optional<ServerAccount> m_account;
    boost::shared_ptr<Varnu::CEMailContext> m_context;
};

struct dovecot_t {
    Dovecot m_imap{{.settings = "ssl = no"}};
};

// It has the folders Sent, Trash, Junk, Archive and Work.
class CDovecotMailbox : private dovecot_t, public CMailbox {
public:
    CDovecotMailbox();

    void Save(const std::string& folder, const std::string& subject, const std::string& flags = {});
    void Save(const std::string& folder, const std::string& subject, const std::string& flags,
              const std::string& mail);
    mailbox_t OnServer() const override;
    Dovecot& GetServer() { return m_imap; }

    static constexpr const char* kAddress = "person@example.org";
};

struct provider_t {
    explicit provider_t(const std::string& arguments) : m_provider(arguments) {}
    const Provider m_provider;
};

// At a provider's server, with labels unless the arguments say otherwise.
class CProviderMailbox : public provider_t, public CMailbox {
public:
    static constexpr const char* kPlainFolders =
        "folders={n: '' for n in ['INBOX', 'Sent', 'Trash', 'Junk', 'Archive', 'Work']}, labels=False, "
        "caps='IMAP4rev1 IDLE UIDPLUS MOVE'";

    explicit CProviderMailbox(const std::string& arguments = {});
    mailbox_t OnServer() const override;
};
