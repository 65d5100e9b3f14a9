#include "Postwerk/context/ContextManager.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/LazyInstance.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/AccountFolder.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/helper/TraceService.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/json11/ParseOrNull.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>

namespace Varnu {
namespace {

std::wstring AccountListFile() {
    return CGlobalPathManager::GetAppFolderFile("emails.json");
}

void RecordCacheLogin(PluginNS::IEMailAccountManager& account) {
    TraceService::Post({{"OS", "mac"},
                        {"action", "cache login"},
                        {"channel_id", TraceService::GetChannelId()},
                        {"detail_info", "login success"},
                        {"domain_id", account.GetDomainId()},
                        {"module", "Postwerk"},
                        {"type", "MacActivity"},
                        {"user_email", account.GetAccount()},
                        {"zorvan_id", ""}});
}

// Who fails on one account's damaged database must not leave the window without an account, or with a deleted
// one.
void TellListChanged() {
    GuardedCall([] { G::GlobalNotificationManager()->onContextListChanged.Fire(); });
}

class ContextManagerImpl : public IContextManager, public CLazyInstanceT<ContextManagerImpl> {
public:
    context_ptr CreateOne(const std::string& folder) override;
    context_ptr GetContext(int id) override;
    context_ptr GetCurrentContext() override { return m_current; }
    void SetCurrentContext(const context_ptr& context) override;
    bool IsCurrentContext(int id) override { return m_current && m_current->GetContextId() == id; }
    std::vector<context_ptr> GetList() override;
    void LoadFromCache() override;
    context_ptr CreateTmpContext() override;
    void UpdateContext(const context_ptr& context) override;
    void Delete(const context_ptr& context) override;
    void SetDefault(const context_ptr& context) override;
    void StopAll() override;
    void SetPos(const context_ptr& context, bool up) override;
    bool IsBeingDeleted(const std::string& folder) override;
    void DeleteAccountFolder(const std::string& folder) override;

private:
    void __Add(const context_ptr& context);
    bool __UsesFolder(const std::string& folder);
    bool __Remove(const context_ptr& context);
    void __SaveLater(int id);
    bool __SaveAllContext();
    static void __NotifyChangedList(const context_ptr& newCurrent);

    std::atomic<int> m_lastId = 0;
    context_ptr m_current; // UI thread

    std::mutex m_listMutex; // for the two that always hold the same contexts
    std::map<int, context_ptr> m_map;
    std::vector<context_ptr> m_list;

    std::mutex m_fileMutex;   // the last one to write the file writes the newest list
    std::mutex m_folderMutex; // while an account takes a folder into use, and while one is deleted
    std::vector<boost::weak_ptr<CEMailContext>> m_stopping; // deleted accounts; UI thread
};

} // namespace

IContextManager::context_ptr ContextManagerImpl::CreateOne(const std::string& folder) {
    const auto context = boost::make_shared<CEMailContext>(++m_lastId);
    if (!context->DoInit(folder)) {
        context->ContinueStop(); // its parts hold it
        return nullptr;
    }
    __Add(context);
    return context;
}

void ContextManagerImpl::__Add(const context_ptr& context) {
    const std::lock_guard lock(m_listMutex);
    m_map[context->GetContextId()] = context;
    m_list.push_back(context);
}

IContextManager::context_ptr ContextManagerImpl::GetContext(int id) {
    const std::lock_guard lock(m_listMutex);
    const auto found = m_map.find(id);
    return found == m_map.end() ? nullptr : found->second;
}

void ContextManagerImpl::SetCurrentContext(const context_ptr& context) {
    if (context == m_current)
        return;
    m_current = context;
    G::GlobalNotificationManager()->onCurrentContextChanged.Fire();
}

std::vector<IContextManager::context_ptr> ContextManagerImpl::GetList() {
    const std::lock_guard lock(m_listMutex);
    return m_list;
}

void ContextManagerImpl::LoadFromCache() {
    const auto accounts = json11::ParseOrNull(FileContentHelper::Load(AccountListFile()));
    context_ptr chosen;
    for (const auto& account : accounts.array_items()) {
        const context_ptr context = CreateOne(account["folder"].string_value());
        if (!context)
            continue;
        RecordCacheLogin(*context->EMailAccountManager());
        context->SetDefault(account["default"].bool_value());
        if (!chosen || context->IsDefault())
            chosen = context;
    }
    if (chosen)
        __NotifyChangedList(chosen);
    for (const context_ptr& context : GetList()) // killed right after the note
        CAccountFolder::SetDeleted(context->GetFolder(), false);
    CAccountFolder::DeleteLeftOnes();
}

void ContextManagerImpl::__NotifyChangedList(const context_ptr& newCurrent) {
    UILoop::Post([newCurrent] {
        TellListChanged();
        G::ContextManager()->SetCurrentContext(newCurrent);
    });
}

IContextManager::context_ptr ContextManagerImpl::CreateTmpContext() {
    const auto context = boost::make_shared<CEMailContext>(0);
    context->DoInit("");
    return context;
}

void ContextManagerImpl::UpdateContext(const context_ptr& context) {
    if (context->GetContextId() != 0)
        return;
    const auto account = context->EMailAccountManager();
    if (!account)
        return;
    context->SetContextId(++m_lastId);
    {
        const std::lock_guard lock(m_folderMutex);
        // A deleted account with this address may have taken the folder away during the login.
        CGlobalPathManager::CheckFolderExists(
            PathUtils::Combine(CGlobalPathManager::GetAppDataFolder(), account->GetAccount()));
        CAccountFolder::SetDeleted(account->GetAccount(), false);
        context->UpdateContext(account->GetAccount());
        context->SetDefault(GetList().empty());
        __Add(context);
    }
    if (!__SaveAllContext())
        __SaveLater(context->GetContextId());
    __NotifyChangedList(context);
}

// An account that was added on a full disk. The next start would know nothing of it.
void ContextManagerImpl::__SaveLater(int id) {
    constexpr int kRetryDelay = 5000;
    const auto save = [this, id] {
        const context_ptr context = GetContext(id);
        const auto account = context ? context->EMailAccountManager() : nullptr;
        if (account && !(account->Save() && __SaveAllContext()))
            __SaveLater(id);
    };
    UILoop::DelayPost(save, kRetryDelay);
}

bool ContextManagerImpl::__Remove(const context_ptr& context) {
    const std::lock_guard lock(m_listMutex);
    const auto found = std::ranges::find(m_list, context);
    if (found == m_list.end())
        return false;
    m_list.erase(found);
    m_map.erase(context->GetContextId());
    return true;
}

void ContextManagerImpl::Delete(const context_ptr& context) {
    if (!context || !__Remove(context))
        return;
    if (!__UsesFolder(context->GetFolder()))
        CAccountFolder::SetDeleted(context->GetFolder(), true);
    G::GlobalNotificationManager()->onContextDeleted.Fire(context->GetContextId());
    if (const auto account = context->EMailAccountManager()) {
        CAppActions::Table().updateBadgeCount(account->GetAccount(), 0);
        account->Clear();
    }
    CAccountServices::Run(AccountStep::Logout, *context);
    context->SetDelFolder(true);
    std::erase_if(m_stopping, [](const auto& stopping) { return stopping.expired(); });
    m_stopping.push_back(context);
    context->AsyncStop();
    __SaveAllContext();
    UILoop::Post([this, wasCurrent = context == m_current] {
        TellListChanged();
        if (!wasCurrent)
            return;
        context_ptr first;
        {
            const std::lock_guard lock(m_listMutex);
            if (!m_map.empty())
                first = m_map.begin()->second;
        }
        SetCurrentContext(first);
    });
}

void ContextManagerImpl::SetDefault(const context_ptr& context) {
    if (context->IsDefault() || GetContext(context->GetContextId()) != context)
        return;
    for (const auto& listed : GetList())
        listed->SetDefault(listed == context);
    __SaveAllContext();
    UILoop::Post(
        [id = context->GetContextId()] { G::GlobalNotificationManager()->onDefaultContextChanged.Fire(id); });
}

void ContextManagerImpl::SetPos(const context_ptr& context, bool up) {
    {
        const std::lock_guard lock(m_listMutex);
        const auto found = std::ranges::find(m_list, context);
        if (found == m_list.end() || found == (up ? m_list.begin() : m_list.end() - 1))
            return;
        std::iter_swap(found, up ? found - 1 : found + 1);
    }
    __SaveAllContext();
    UILoop::Post([] { G::GlobalNotificationManager()->onContextOrderChanged.Fire(); });
}

void ContextManagerImpl::StopAll() {
    // Stopping waits for threads that may ask for the list.
    std::map<int, context_ptr> contexts;
    {
        const std::lock_guard lock(m_listMutex);
        contexts = m_map;
    }
    for (const auto& [id, context] : contexts)
        context->Stop();
    for (const auto& stopping : std::exchange(m_stopping, {})) {
        const auto context = stopping.lock();
        if (const auto services = context ? context->AppRes() : nullptr)
            services->ContinueStop();
    }
}

bool ContextManagerImpl::IsBeingDeleted(const std::string& folder) {
    return std::ranges::any_of(m_stopping, [&](const auto& stopping) {
        const auto context = stopping.lock();
        return context && context->AppRes() && CAccountFolder::IsSame(context->GetFolder(), folder);
    });
}

void ContextManagerImpl::DeleteAccountFolder(const std::string& folder) {
    const std::lock_guard lock(m_folderMutex);
    if (!__UsesFolder(folder))
        CAccountFolder::Delete(folder);
}

bool ContextManagerImpl::__UsesFolder(const std::string& folder) {
    return std::ranges::any_of(GetList(), [&](const context_ptr& context) {
        return CAccountFolder::IsSame(context->GetFolder(), folder);
    });
}

bool ContextManagerImpl::__SaveAllContext() {
    const std::lock_guard lock(m_fileMutex);
    json11::Json::array accounts;
    for (const auto& context : GetList()) {
        // At quit, accounts that have stopped already know only their folder.
        const auto account = context->EMailAccountManager();
        accounts.push_back(
            json11::Json::object{{"default", context->IsDefault()},
                                 {"folder", account ? account->GetAccount() : context->GetFolder()}});
    }
    return FileContentHelper::Save(AccountListFile(), json11::Json(accounts).dump());
}

} // namespace Varnu

Varnu::IContextManager* G::ContextManager() {
    return Varnu::ContextManagerImpl::GetInstancePtr();
}
