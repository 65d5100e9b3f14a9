#pragma once

#include "Postwerk/context/AccountServices.h"

#include <boost/enable_shared_from_this.hpp>

#include <atomic>
#include <mutex>
#include <string>

namespace Varnu {

class CApplicationResource;
class CEMailNetworkSolution;

namespace PluginNS {
class CEMailUINotifyManager;
class IEMailAccountManager;
class IEMailSettingManager;
} // namespace PluginNS

// One mail account and the way to all that belongs to it, for any thread. Its parts are null once it has
// stopped. By then no window shows it, so what answers an event in a window needs no test. What runs later,
// a posted task or a callback, takes a part once, tests it and uses it.
class CEMailContext : public boost::enable_shared_from_this<CEMailContext> {
public:
    explicit CEMailContext(int id) : m_id(id) {}

    // Makes the account's parts. An id above 0 also loads the account from its folder and starts it; false
    // when it can't be loaded.
    bool DoInit(const std::string& folder);
    // Gives a new account its folder, saves it there and starts it.
    void UpdateContext(const std::string& folder);

    boost::shared_ptr<PluginNS::IEMailAccountManager> EMailAccountManager();
    boost::shared_ptr<CApplicationResource> AppRes();
    boost::shared_ptr<PluginNS::CEMailUINotifyManager> UINotifyManager();
    // A caller needs the part's own header.
    template <class Part = PluginNS::IEMailSettingManager>
    boost::shared_ptr<Part> EMailSettingManager() {
        return boost::dynamic_pointer_cast<Part>(GetService(AccountService::EMailSettingManager));
    }
    template <class Part = CEMailNetworkSolution>
    boost::shared_ptr<Part> NetworkSolution() {
        return boost::dynamic_pointer_cast<Part>(GetService(AccountService::NetworkSolution));
    }
    boost::shared_ptr<CBaseContextObject> GetService(AccountService id);

    // Valid while the program runs; 0 before the account is listed.
    int GetContextId() const { return m_id; }
    void SetContextId(int id) { m_id = id; }
    // Its name inside the application's data folder.
    std::string GetFolder();
    void SetDefault(bool isDefault) { m_default = isDefault; }
    bool IsDefault() const { return m_default; }
    void SetDelFolder(bool delFolder) { m_delFolder = delFolder; }
    // Whether its folder held no account when it was added: what lay there was left by a deleted one.
    bool IsFolderLeftOver() const { return m_folderLeftOver; }

    // UI thread.
    void Stop();
    void AsyncStop();
    void ContinueStop();

private:
    void __Init();
    void __Start();
    void __Disconnect();

    std::atomic<int> m_id;
    std::atomic<bool> m_default = false;
    std::atomic<bool> m_delFolder = false;
    std::atomic<bool> m_folderLeftOver = false;

    std::mutex m_mutex; // for what follows
    std::string m_folder;
    boost::shared_ptr<CBaseContextObject> m_networkSolution;
    boost::shared_ptr<PluginNS::IEMailAccountManager> m_accountManager;
    boost::shared_ptr<CApplicationResource> m_appRes;
    boost::shared_ptr<CBaseContextObject> m_settingManager;
    boost::shared_ptr<PluginNS::CEMailUINotifyManager> m_notifyManager;
};

} // namespace Varnu
