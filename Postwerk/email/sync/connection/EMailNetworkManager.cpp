/*
 * Turns an account's name, password and provider record into the settings that its connection
 * works with. A change of these goes through __Configure, which stores it in m_config and then
 * sends the JSON generated from there to the connection; SetOAuthName and RefreshOAuthToken stop
 * at m_config. Two records are kept side by side: the one in use, perhaps with a relay's
 * addresses, and the one it came from. InitPlugin covers the opposite direction: a report of new
 * mail from the connection starts the inbox's synchronisation on the UI thread.
 */
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"

#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/account/EMailDomainManager.h"
#include "Postwerk/account/oauth/GMailoAuthWrapperAction.h"
#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/connection/GMailServerManager.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"

#include <boost/algorithm/string/predicate.hpp>

namespace Varnu {
namespace {

using namespace PluginNS;
using record_ptr = IEMailNetworkManager::record_ptr;

// A copy with the relay's addresses for those servers that ask for it.
record_ptr ThroughRelay(const record_ptr& record) {
    // Without a known relay, or with the setting off, the caller gets back the very record it
    // passed, so the result may be changed only if the original may be too.
    email_server_t relay;
    if (!G::GMailServerManager()->GetBestServerInfo(relay) ||
        !ConfigNS::CAppSettingManager::GetInstance()->setting.bEnableGmailCustomize)
        return record;
    // IMAP and SMTP are decided separately. If only imapFeature contains "customize" and the relay
    // has both addresses, imapAddress becomes relay.imap and imapRelayed true, while the SMTP
    // address and flag stay as copied.
    const auto route = [](const std::string& features, const std::string& to, std::string& address,
                          bool& relayed) {
        // The classic locale keeps the comparison independent of the language settings of the
        // system.
        if (to.empty() || !boost::icontains(features, "customize", std::locale::classic()))
            return;
        address = to;
        relayed = true;
    };
    // SetConfig passes the original on as the origin, so the relay's addresses must go into a
    // copy.
    const auto routed = boost::make_shared<EMailDomainInfo>(*record);
    route(routed->imapFeature, relay.imap, routed->imapAddress, routed->imapRelayed);
    route(routed->smtpFeature, relay.smtp, routed->smtpAddress, routed->smtpRelayed);
    return routed;
}

// Runs some time after the report that caused it, when the account may have stopped or gone. So
// each step from the context to the folder manager is checked, and a late report does nothing.
void SyncNewMail(const boost::weak_ptr<CEMailContext>& account) {
    const auto context = account.lock();
    const auto services = context && context->NetworkSolution() ? context->AppRes() : nullptr;
    if (const auto folders = services ? services->EMailFolderSyncManager() : nullptr)
        folders->SyncInboxToLatest();
}

class EMailNetworkManagerImpl : public IEMailNetworkManager {
public:
    using IEMailNetworkManager::IEMailNetworkManager;

    void InitPlugin() override {
        // The connection keeps this callback and itself belongs to the context, so a shared
        // pointer here would keep the context alive for good.
        const boost::weak_ptr<CEMailContext> account = GetContext();
        IEMailOneSolution::Of(GetContext())->InstallCheck([account](int) {
            UILoop::Post([account] { SyncNewMail(account); });
        });
    }
    boost::shared_ptr<IEMailInfoConfig> GetCurrentConfig() override { return m_config; }

    void SetConfig(const std::string& account, const std::string& password,
                   const record_ptr& record) override {
        if (record)
            __Configure(account, password, ThroughRelay(record), record);
    }
    void ChangeAuthInfo(const std::string& account, const std::string& password) override {
        // The record in use is taken over as it is, without another pass through ThroughRelay, and
        // becomes the origin as well.
        if (const auto current = m_config->GetDomainInfo())
            __Configure(account, password, current, current);
    }
    void RefreshConfig() override {
        // If the database no longer knows the provider, the record is null, SetConfig ignores it
        // and the present settings stay.
        if (const auto current = m_config->GetDomainInfo())
            __ChangeRecord(G::EMailDomainManager()->GetDomainInfoByDomainId(current->domainId));
    }
    void SetServerAddress(const std::string& host) override {
        const auto record = m_config->GetDomainInfo();
        if (!record)
            return;
        // These are the ports for IMAP and SMTP over TLS: "mail.example.org" gives
        // "mail.example.org:993" and "mail.example.org:465", so the host must come without a port.
        // The record then passes through SetConfig, where a relay that applies replaces these
        // addresses again.
        record->imapAddress = host + ":993";
        record->smtpAddress = host + ":465";
        __ChangeRecord(record);
    }
    void HandleAsBridge() override {
        if (const auto current = m_config->GetDomainInfo())
            __ChangeRecord(ThroughRelay(current));
    }

    void SetOAuthName(const std::string& name) override { m_config->SetOAuthName(name); }
    void RefreshOAuthToken() override {
        if (const auto record = G::EMailDomainManager()->GetDomainInfoByDomainId(kOAuthDomainId))
            m_config->SetDomainInfo(ThroughRelay(record));
    }
    void Logout() override { IGMailoAuthWrapperAction::ResetToken(m_config->GetAccount()); }

private:
    void __Configure(const std::string& account, const std::string& password, const record_ptr& current,
                     const record_ptr& origin) {
        // The order matters: GenerateJson reads what SetConfig has just stored. The connection
        // needs no check for null, because Of returns an object that ignores the settings when the
        // account has none.
        m_config->SetConfig(account, password, current, origin);
        IEMailOneSolution::Of(GetContext())->SetConfig(m_config->GenerateJson());
    }
    // Keeps the stored name and password and changes only the record. Going through SetConfig
    // applies the relay and drops a null record.
    void __ChangeRecord(const record_ptr& record) {
        std::string account, password;
        m_config->GetAccountInfo(account, password);
        SetConfig(account, password, record);
    }

    // The pointer is set once and never replaced, which is why GetCurrentConfig can return it on
    // any thread without a lock.
    const boost::shared_ptr<IEMailInfoConfig> m_config = boost::make_shared<IEMailInfoConfig>();
};

} // namespace

boost::shared_ptr<IEMailNetworkManager>
IEMailNetworkManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<EMailNetworkManagerImpl>(context);
}

boost::shared_ptr<IEMailNetworkManager>
IEMailNetworkManager::Of(const boost::shared_ptr<CEMailContext>& context) {
    const auto network = context ? context->NetworkSolution() : nullptr;
    return network ? network->EMailNetworkManager() : nullptr;
}

} // namespace Varnu
