/*
 * Sets up accounts against local Dovecot and Postfix servers and takes them down again within the
 * same test. Construction loads the mail layer, clears the account's folder and makes the account
 * current; deletion lets the database loops work off what is queued before it carries on the stop.
 * Both wait on the calling thread for work done on other loops.
 */
#include "tests/Postwerk/support/ServerAccount.h"

#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "kernel/Extcore.h"
#include "platform/viewkit/Testing.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/mailwire/servers/Postfix.h"

#include <gtest/gtest.h>

#include <filesystem>

using namespace Varnu;

void LoadMailLayer() {
    // The static runs this once per process, however many accounts ask; a load that failed is not
    // tried again.
    [[maybe_unused]] static const bool loaded = [] {
        setenv("TEST_TRUST_FILE", Dovecot::GetTrustFile().c_str(), 1);
        GetExtcore()->Unregister("com.zorvan.email.solution"); // the shipped plug-in may be there already
        const std::filesystem::path resources = ExtcoreNS::BundleResourceFolder();
        return GetExtcore()->LoadPlugin((resources / "../tests/trusting_mailwire.dylib").wstring().c_str());
    }();
}

PluginNS::EMailDomainInfo RecordFor(const Dovecot& imap, const Postfix* smtp) {
    const auto address = [](int port) { return "localhost:" + std::to_string(port); };
    // With no Postfix the outgoing address becomes localhost:1, so the record still has one.
    return {"", address(imap.GetTlsPort()), address(smtp ? smtp->GetTlsPort() : 1), "ssl", "ssl", ""};
}

ServerAccount::ServerAccount(const PluginNS::EMailDomainInfo& servers, const std::string& address,
                             const std::string& password) {
    LoadMailLayer();
    // Files that an earlier run left under this address would otherwise still be there; Add alone
    // keeps them.
    std::filesystem::remove_all(CGlobalPathManager::GetAppFolderFile(address));
    m_context = Add(servers, address, password);
}

boost::shared_ptr<CEMailContext> ServerAccount::Add(const PluginNS::EMailDomainInfo& servers,
                                                    const std::string& address, const std::string& password) {
    const auto context = G::ContextManager()->CreateTmpContext();
    context->EMailAccountManager()->SetInfo({address, password, servers.domainId});
    context->EMailAccountManager()->SetIMapInfo(boost::make_shared<PluginNS::EMailDomainInfo>(servers));
    LoopNS::CDbLoop::GetInstance()->Post([context] { G::ContextManager()->UpdateContext(context); });
    // A time-out only records a failure, so the caller gets the context even if it never became
    // current.
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return G::ContextManager()->GetCurrentContext() == context; }));
    return context;
}

ServerAccount::~ServerAccount() {
    Delete(m_context);
}

void ServerAccount::Delete(const boost::shared_ptr<CEMailContext>& context) {
    G::ContextManager()->Delete(context);
    LoopNS::CDbLoop::GetInstance()->Run([] {});
    EXPECT_TRUE(PluginNS::EMailNS::CEMailWriteDatabaseLoop::GetInstance()->RunOut(std::chrono::minutes(2)));
    ZQ::Testing::Settle();
    // AppRes is null once the services are gone, so the stop is carried on only if it has not
    // ended yet.
    if (const auto services = context->AppRes())
        services->ContinueStop();
}
