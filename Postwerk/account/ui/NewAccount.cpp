/*
 * Carries a sign-in from the first typed address to a kept or discarded account. The constructor
 * makes a temporary context, and Login hands the identity and servers to its network manager and
 * starts the login there. After a success, TakeOverLogin fills in the identity and Adopt passes
 * the context on; otherwise GiveUp, which the destructor also calls, closes it. Both of these
 * empty m_context, and the other methods use that pointer unchecked, so they must come earlier.
 */
#include "Postwerk/account/ui/NewAccount.h"

#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"
#include "Postwerk/email/sync/connection/EMailLogic.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/helper/TraceService.h"
#include "platform/mailwire/record/AddressLook.h"

namespace Varnu {
namespace {

void RecordLogin(PluginNS::IEMailAccountManager& account, json11::Json::object record) {
    // Insert leaves existing keys alone, so a value that the caller has put into the record wins
    // over one of these.
    record.insert({{"user_email", account.GetAccount()},
                   {"domain_id", account.GetDomainId()},
                   {"module", "IMModule"},
                   {"action", "login"},
                   {"OS", "mac"}});
    TraceService::Post(record);
}

} // namespace

// Older programs stored a host as people write it.
bool CNewAccount::IsListed(const std::string& address) {
    // Only the stored address is brought to the plain form of its host. The argument is compared
    // as it comes and must have that form already.
    return std::ranges::any_of(G::ContextManager()->GetList(), [&](const auto& context) {
        const auto account = context->EMailAccountManager();
        return account && Mailwire::WithPlainHost(account->GetAccount()) == address;
    });
}

CNewAccount::CNewAccount() : m_context(G::ContextManager()->CreateTmpContext()) {}

PluginNS::IEMailAccountManager& CNewAccount::Identity() const {
    return *m_context->EMailAccountManager();
}

void CNewAccount::Login(const boost::shared_ptr<PluginNS::EMailDomainInfo>& servers,
                        const result_callback_t& callback) {
    IEMailNetworkManager::Of(m_context)->SetConfig(Identity().GetAccount(), Identity().GetPassword(),
                                                   servers);
    // The lambda holds a copy of the callback and nothing of this object, so whatever the callback
    // refers to must still be valid when the UI loop gets to it.
    m_context->AppRes()->EMailLogic()->StartLogin(
        [callback](const mail_result_t& result) { UILoop::Post([=] { callback(result); }); });
}

void CNewAccount::TakeOverLogin() {
    const auto config = IEMailNetworkManager::Of(m_context)->GetCurrentConfig();
    const auto servers = config->GetDomainInfo();
    // Without OAuth the identity keeps the address and password with which Login was called. The
    // servers come from the current configuration, so Login must have set one.
    if (std::string address, token; config->IsOAuth() && config->GetAccountInfo(address, token))
        Identity().SetInfo({address, token, servers->domainId});
    // A domain id is enough to find the servers again; without one the identity has to hold the
    // servers themselves.
    if (servers->domainId.empty())
        Identity().SetIMapInfo(servers);
}

void CNewAccount::RecordFailure(const std::string& error) const {
    RecordLogin(Identity(),
                {{"type", "EVENT"}, {"zorvan_id", "0"}, {"detail_info", error}, {"error_code", "1"}});
}

void CNewAccount::Adopt(bool asDefault) {
    // The record needs the identity, so it is made before the context is moved away below.
    RecordLogin(Identity(), {{"type", "MacUser"},
                             {"zorvan_id", Identity().GetAccount()},
                             {"detail_info", "login success"},
                             {"channel_id", TraceService::GetChannelId()}});
    // The move leaves m_context null, so the destructor's GiveUp finds nothing and doesn't
    // disconnect the adopted account. One task does both steps, so the context is made known
    // before it becomes the default.
    LoopNS::CDbLoop::GetInstance()->Check().Post([context = std::move(m_context), asDefault] {
        G::ContextManager()->UpdateContext(context);
        if (asDefault)
            G::ContextManager()->SetDefault(context);
    });
}

// Not by the context's Stop, which would first make all the services that it stops.
void CNewAccount::GiveUp() {
    // Taking the context out first makes a second call harmless, such as the destructor's after an
    // explicit GiveUp.
    const auto context = std::move(m_context);
    if (!context)
        return;
    // An OAuth address that is already among the person's accounts is only disconnected here, not
    // logged out.
    if (const auto config = IEMailNetworkManager::Of(context)->GetCurrentConfig();
        config->IsOAuth() && !IsListed(config->GetAccount()))
        CAccountServices::Run(AccountStep::Logout, *context);
    CAccountServices::Run(AccountStep::Disconnect, *context);
    context->ContinueStop();
}

} // namespace Varnu
