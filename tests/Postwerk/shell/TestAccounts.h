/*
 * Replaces the account manager service with one that keeps address, password and domain id in
 * memory and puts the address alone on disk. A test holds a Use object, which exchanges the entry
 * in the service table; contexts that take the service from the table meanwhile get a Manager. Use
 * must therefore come before such a context, and its end brings the former table back.
 */
#pragma once

#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/AccountServices.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "tests/support/Files.h"

#include <filesystem>
#include <fstream>
#include <string>

// Accounts for tests that need no mail server: an account's file holds nothing but its address.
namespace TestAccounts {

// The name may contain slashes, so this also gives the path of a file within an account's folder.
inline std::filesystem::path Folder(const std::string& name) {
    return Varnu::PathUtils::Combine(Varnu::CGlobalPathManager::GetAppDataFolder(), name);
}

class Manager : public Varnu::PluginNS::IEMailAccountManager {
public:
    using IEMailAccountManager::IEMailAccountManager;

    std::string GetAccount() override { return m_address; }
    std::string GetDomainId() override { return m_domainId; }
    std::string GetPassword() override { return m_password; }
    void SetInfo(const std::tuple<std::string, std::string, std::string>& info) override {
        std::tie(m_address, m_password, m_domainId) = info;
    }
    std::string GetNickName() override { return m_address; }
    void UpdateDomainId(const std::string& id) override { m_domainId = id; }
    void SetIMapInfo(const boost::shared_ptr<Varnu::PluginNS::EMailDomainInfo>&) override {}
    boost::shared_ptr<Varnu::PluginNS::EMailDomainInfo> GetDomainInfo() override { return nullptr; }
    bool LoadFromFolder(const std::string& folder) override {
        // The whole text of the file is taken as the address, despite its name; an empty one means
        // that there is no account.
        m_address = ReadFile(Folder(folder) / "account.json");
        return !m_address.empty();
    }
    bool Save() override {
        // Needs a context with its resources set up, for the path comes from there, whereas
        // loading builds it from the folder's name.
        const auto paths = GetContext()->AppRes()->PathManager();
        return Varnu::FileContentHelper::Save(paths->GetFileInPrivateFolder("account.json"), m_address);
    }
    void Clear() override {
        // The file goes first, because its path is made from the address that is cleared next.
        // Password and domain id stay.
        std::filesystem::remove(Folder(m_address) / "account.json");
        m_address.clear();
    }
    bool SetExtraInfo(const std::string&) override { return false; }
    bool SaveExtraInfo() override { return true; }
    bool SetPassword(const std::string&) override { return false; }
    std::set<std::string> GetSecureServers() override { return {}; }
    void KeepSecureServer(const std::string&) override {}

private:
    std::string m_address, m_password, m_domainId;
};

// Puts them behind the accounts for as long as it lives.
class Use {
public:
    Use() {
        using Varnu::CAccountServices;
        // Exchanges this one entry; the other services remain as they are.
        CAccountServices::Table()[Varnu::AccountService::EMailAccountManager] = {
            CAccountServices::Construct<Manager>, {}};
    }
    // Puts the whole table back, so other changes made to it meanwhile are lost too. Nested
    // objects must end in reverse order.
    ~Use() { Varnu::CAccountServices::Table() = m_former; }

private:
    // A copy, not a reference, taken before the constructor's body changes the table.
    const std::map<Varnu::AccountService, Varnu::account_service_t> m_former =
        Varnu::CAccountServices::Table();
};

} // namespace TestAccounts
