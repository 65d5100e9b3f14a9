#include "Postwerk/context/EMailContext.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu {

using PluginNS::CEMailUINotifyManager;
using PluginNS::IEMailAccountManager;

namespace {

// For an account whose databases could not be opened. The disk may have been full, and have room by now.
void StartLater(const boost::weak_ptr<CEMailContext>& weak) {
    constexpr int kRetryDelay = 5000;
    const auto start = [weak] {
        const auto context = weak.lock();
        const auto account = context ? context->EMailAccountManager() : nullptr;
        if (!account || !context->AppRes()) // it has stopped
            return;
        try {
            CAccountServices::Run(AccountStep::OpenDatabases, *context);
        } catch (...) {
            LogCaughtException();
            return StartLater(context);
        }
        if (account->GetDomainInfo())
            CAccountServices::Run(AccountStep::Connect, *context);
        // The windows have shown an empty account.
        if (const auto accounts = G::ContextManager(); accounts->GetCurrentContext() == context) {
            accounts->SetCurrentContext(nullptr);
            accounts->SetCurrentContext(context);
        }
    };
    UILoop::DelayPost(start, kRetryDelay);
}

} // namespace

bool CEMailContext::DoInit(const std::string& folder) {
    // No other thread knows this context yet.
    const auto self = shared_from_this();
    m_folder = folder;
    m_networkSolution = CAccountServices::Create(AccountService::NetworkSolution, self);
    m_accountManager = boost::dynamic_pointer_cast<IEMailAccountManager>(
        CAccountServices::Create(AccountService::EMailAccountManager, self));
    m_appRes = boost::make_shared<CApplicationResource>(self);
    m_settingManager = CAccountServices::Create(AccountService::EMailSettingManager, self);
    m_notifyManager = CEMailUINotifyManager::CreateOne(self);
    if (m_id <= 0)
        return true;
    if (!m_accountManager->LoadFromFolder(folder))
        return false;
    __Init();
    return true;
}

void CEMailContext::UpdateContext(const std::string& folder) {
    bool changed;
    {
        const std::lock_guard lock(m_mutex);
        changed = m_folder != folder;
        m_folder = folder;
    }
    if (changed)
        m_folderLeftOver =
            !boost::dynamic_pointer_cast<IEMailAccountManager>(
                 CAccountServices::Create(AccountService::EMailAccountManager, shared_from_this()))
                 ->LoadFromFolder(folder);
    if (const auto account = EMailAccountManager())
        account->Save();
    if (!changed)
        return;
    __Init();
    UILoop::Post([self = shared_from_this()] { CAccountServices::Run(AccountStep::Adopt, *self); });
}

void CEMailContext::__Init() {
    CAccountServices::Run(AccountStep::LoadSettings, *this);
    UILoop::Post([self = shared_from_this()] { self->__Start(); });
}

void CEMailContext::__Start() {
    const auto services = AppRes();
    const auto account = EMailAccountManager();
    if (!services || !account)
        return;
    try {
        services->DoInit();
    } catch (...) {
        LogCaughtException();
        return StartLater(shared_from_this());
    }
    if (account->GetDomainInfo())
        CAccountServices::Run(AccountStep::Connect, *this);
}

boost::shared_ptr<IEMailAccountManager> CEMailContext::EMailAccountManager() {
    const std::lock_guard lock(m_mutex);
    return m_accountManager;
}

boost::shared_ptr<CApplicationResource> CEMailContext::AppRes() {
    const std::lock_guard lock(m_mutex);
    return m_appRes;
}

boost::shared_ptr<CEMailUINotifyManager> CEMailContext::UINotifyManager() {
    const std::lock_guard lock(m_mutex);
    return m_notifyManager;
}

std::string CEMailContext::GetFolder() {
    const std::lock_guard lock(m_mutex);
    return m_folder;
}

boost::shared_ptr<CBaseContextObject> CEMailContext::GetService(AccountService id) {
    if (id < AccountService::EMailAccountManager) {
        const auto services = AppRes();
        return services ? services->GetService(id) : nullptr;
    }
    const std::lock_guard lock(m_mutex);
    if (id == AccountService::EMailAccountManager)
        return m_accountManager;
    return id == AccountService::EMailSettingManager ? m_settingManager : m_networkSolution;
}

void CEMailContext::__Disconnect() {
    CAccountServices::Run(AccountStep::Disconnect, *this);
    const std::lock_guard lock(m_mutex);
    m_networkSolution.reset();
}

void CEMailContext::Stop() {
    __Disconnect();
    if (const auto services = AppRes())
        services->Stop();
}

void CEMailContext::AsyncStop() {
    __Disconnect();
    if (const auto services = AppRes())
        services->AsyncStop();
}

void CEMailContext::ContinueStop() {
    {
        // They are freed outside the lock, and before their folder goes.
        std::unique_lock lock(m_mutex);
        const std::tuple parts{std::move(m_networkSolution), std::move(m_appRes), std::move(m_settingManager),
                               std::move(m_accountManager), std::move(m_notifyManager)};
        lock.unlock();
    }
    if (m_delFolder.exchange(false))
        G::ContextManager()->DeleteAccountFolder(GetFolder());
}

} // namespace Varnu
