#pragma once

#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "tests/Postwerk/support/ServerAccount.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/mailwire/servers/Line.h"

#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

// Where mails lie and how they are marked: "INBOX/subject", with " read" and " starred".
using mailbox_t = std::multiset<std::string>;

// A person's account at a Dovecot, at the other end of a line of the test's.
class CMailbox {
public:
    explicit CMailbox(const std::string& address);
    ~CMailbox();

    // These go before Start. The inbox is synchronised by it, the other folders by Sync.
    void Save(const std::string& folder, const std::string& subject, const std::string& flags = {});
    void Start();
    void Sync(const std::string& folder);

    // As the person does, for the mails of that folder. All of them without a subject.
    using Action = std::function<void(Varnu::PluginNS::CEMailActionManager&,
                                      const Varnu::PluginNS::CEMailActionManager::mail_ids_t&, int folderId)>;
    void Do(const std::string& folder, const std::string& subject, const Action& action);

    void Quit();
    void KillAndLeaveTheLineCut(); // what lies on the disk at this moment is what the next start finds
    void StartAgain();

    int FolderId(const std::string& name) const;
    mailbox_t InStore() const;
    mailbox_t OnServer() const;
    bool BecomesOnServer(const mailbox_t& expected, int limit = 60'000) const;
    // What is waiting for the server.
    int CountPending() const;

    Line& GetLine() { return m_line; }
    const Dovecot& GetServer() const { return m_imap; }
    const boost::shared_ptr<Varnu::CEMailContext>& Context() const { return m_context; }

private:
    std::filesystem::path GetFolder() const;

    const std::string m_address;
    const Dovecot m_imap{{.settings = "ssl = no"}};
    Line m_line{m_imap.GetPort()};
    std::optional<ServerAccount> m_account;
    boost::shared_ptr<Varnu::CEMailContext> m_context;
};
