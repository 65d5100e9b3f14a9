#pragma once

#include "Postwerk/account/EMailDomainInfo.h"
#include "Postwerk/context/EMailContext.h"

#include <string>

class Dovecot;
class Postfix;

// Loads the mail layer, which then trusts the certificates of the tests' servers.
void LoadMailLayer();

// The record of an account that was set up by hand for these servers, with TLS.
Varnu::PluginNS::EMailDomainInfo RecordFor(const Dovecot& imap, const Postfix* smtp = nullptr);

// A listed account with all its services, as the login form leaves it: it has started with an empty folder
// and is the current one. It is deleted with this object, which must go before its servers. Give each test an
// address of its own. UI thread.
class ServerAccount {
public:
    ServerAccount(const Dovecot& imap, const std::string& address, const Postfix* smtp = nullptr)
        : ServerAccount(RecordFor(imap, smtp), address) {}
    ServerAccount(const Varnu::PluginNS::EMailDomainInfo& servers, const std::string& address,
                  const std::string& password = "secret");
    ~ServerAccount();
    // The same, with whatever lies in its folder. It is the caller's to stop.
    static boost::shared_ptr<Varnu::CEMailContext> Add(const Varnu::PluginNS::EMailDomainInfo& servers,
                                                       const std::string& address,
                                                       const std::string& password = "secret");
    // Its files go here, not a second later in the next test.
    static void Delete(const boost::shared_ptr<Varnu::CEMailContext>& context);
    ServerAccount(const ServerAccount&) = delete;
    ServerAccount& operator=(const ServerAccount&) = delete;

    const boost::shared_ptr<Varnu::CEMailContext>& GetContext() const { return m_context; }
    Varnu::CEMailContext* operator->() const { return m_context.get(); }

private:
    boost::shared_ptr<Varnu::CEMailContext> m_context;
};
