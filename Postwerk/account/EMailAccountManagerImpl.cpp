#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/cipher/TeaHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/account/EMailDomainManager.h"
#include "Postwerk/context/AccountFolder.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "platform/json11/Json.h"

#include <mutex>
#include <optional>

namespace Varnu::PluginNS {
namespace {

using json11::Json;

constexpr char kAccountFile[] = "account.json";
constexpr char kExtraFile[] = "accountEx.json";

struct accountInfo_t {
    std::string address, password, domainId, imapAddress, smtpAddress, imapFeature, smtpFeature;
    std::set<std::string> secureServers; // as "host:port"

    bool Uses(const std::string& server) const { return server == imapAddress || server == smtpAddress; }
};

struct extraInfo_t {
    std::string nickName;
};

constexpr std::pair<const char*, std::string accountInfo_t::*> kKeys[] = {
    {"email", &accountInfo_t::address},
    {"pwd", &accountInfo_t::password},
    {"domainId", &accountInfo_t::domainId},
    {"imap_address", &accountInfo_t::imapAddress},
    {"smtp_address", &accountInfo_t::smtpAddress},
    {"imap_feature", &accountInfo_t::imapFeature},
    {"stmp_feature", &accountInfo_t::smtpFeature}, // so spelled in every stored file
};

constexpr char kSecureServers[] = "secure_servers"; // only where there are any

// In the file the password is enciphered under the address. One that can't be converted becomes empty.
void ConvertPassword(accountInfo_t& info,
                     bool (CTeaHelper::*convert)(const std::string&, std::string&) const) {
    CTeaHelper cipher;
    cipher.SetKey(info.address);
    const std::string from = std::exchange(info.password, {});
    (cipher.*convert)(from, info.password);
}

Json ToJson(accountInfo_t info) {
    ConvertPassword(info, &CTeaHelper::Encrypt);
    Json::object stored;
    for (const auto& [key, field] : kKeys)
        stored[key] = info.*field;
    if (!info.secureServers.empty())
        stored[kSecureServers] = info.secureServers;
    return stored;
}

accountInfo_t FromJson(const Json& stored) {
    accountInfo_t info;
    for (const auto& [key, field] : kKeys)
        info.*field = stored[key].string_value();
    for (const Json& server : stored[kSecureServers].array_items())
        info.secureServers.insert(server.string_value());
    ConvertPassword(info, &CTeaHelper::Decrypt);
    return info;
}

std::optional<Json> ReadJson(const std::string& folder, const char* name) {
    const std::wstring path = PathUtils::Combine(CGlobalPathManager::GetAppDataFolder(), folder, name);
    std::string error;
    const Json stored = Json::parse(FileContentHelper::Load(path), error);
    return error.empty() ? std::optional(stored) : std::nullopt;
}

std::string LocalPart(const std::string& address) {
    return address.substr(0, address.rfind('@'));
}

class CEMailAccountManager : public IEMailAccountManager {
public:
    using IEMailAccountManager::IEMailAccountManager;

    std::string GetAccount() override { return __Get(m_info.address); }
    std::string GetDomainId() override { return __Get(m_info.domainId); }
    std::string GetPassword() override { return __Get(m_info.password); }
    std::string GetNickName() override {
        const std::string nickName = __Get(m_extra.nickName);
        return nickName.empty() ? LocalPart(GetAccount()) : nickName;
    }
    boost::shared_ptr<EMailDomainInfo> GetDomainInfo() override;

    void SetInfo(const std::tuple<std::string, std::string, std::string>& info) override;
    void SetIMapInfo(const boost::shared_ptr<EMailDomainInfo>& record) override;
    void UpdateDomainId(const std::string& domainId) override { __Change(m_info.domainId, domainId); }
    bool SetExtraInfo(const std::string& nickName) override;
    bool SetPassword(const std::string& password) override;
    std::set<std::string> GetSecureServers() override { return __Get(m_info.secureServers); }
    void KeepSecureServer(const std::string& server) override;

    bool LoadFromFolder(const std::string& folder) override;
    bool Save() override;
    bool SaveExtraInfo() override;
    void Clear() override;

private:
    template <class Field>
    Field __Get(const Field& field) {
        const std::lock_guard lock(m_mutex);
        return field;
    }
    bool __Change(std::string& field, const std::string& value) {
        const std::lock_guard lock(m_mutex);
        return std::exchange(field, value) != value;
    }
    std::wstring __GetFile(const char* name);
    bool __Write(const char* name, const Json& content);

    std::mutex m_fileMutex; // the last one to write a file writes the newest values
    std::mutex m_mutex;     // for what follows
    accountInfo_t m_info;
    extraInfo_t m_extra;
};

boost::shared_ptr<EMailDomainInfo> CEMailAccountManager::GetDomainInfo() {
    const accountInfo_t info = __Get(m_info);
    if (!info.domainId.empty())
        return G::EMailDomainManager()->GetDomainInfoByDomainId(info.domainId);
    return boost::make_shared<EMailDomainInfo>(
        EMailDomainInfo{"", info.imapAddress, info.smtpAddress, info.imapFeature, info.smtpFeature, ""});
}

void CEMailAccountManager::SetInfo(const std::tuple<std::string, std::string, std::string>& info) {
    const std::lock_guard lock(m_mutex);
    std::tie(m_info.address, m_info.password, m_info.domainId) = info;
    m_extra.nickName = LocalPart(m_info.address);
}

void CEMailAccountManager::SetIMapInfo(const boost::shared_ptr<EMailDomainInfo>& record) {
    if (!record)
        return;
    const std::lock_guard lock(m_mutex);
    m_info.imapAddress = record->imapAddress;
    m_info.imapFeature = record->imapFeature;
    m_info.smtpAddress = record->smtpAddress;
    m_info.smtpFeature = record->smtpFeature;
    std::erase_if(m_info.secureServers, [this](const std::string& server) { return !m_info.Uses(server); });
}

bool CEMailAccountManager::SetExtraInfo(const std::string& nickName) {
    const bool changed = __Change(m_extra.nickName, nickName);
    if (changed)
        SaveExtraInfo();
    return changed;
}

bool CEMailAccountManager::SetPassword(const std::string& password) {
    const bool changed = __Change(m_info.password, password);
    if (changed)
        Save();
    return changed;
}

// It may be the server of this session alone: what is changed in the settings is for the next start.
void CEMailAccountManager::KeepSecureServer(const std::string& server) {
    std::unique_lock lock(m_mutex);
    if ((!m_info.imapAddress.empty() && !m_info.Uses(server)) || !m_info.secureServers.insert(server).second)
        return;
    lock.unlock();
    if (GetContext()->GetContextId() != 0) // or it is only being added
        Save();
}

bool CEMailAccountManager::LoadFromFolder(const std::string& folder) {
    const auto extra = ReadJson(folder, kExtraFile);
    const auto account = ReadJson(folder, kAccountFile);
    const std::lock_guard lock(m_mutex);
    if (extra)
        m_extra.nickName = (*extra)["nickname"].string_value();
    if (!account || (*account)["email"].string_value().empty()) // its files would lie in no folder
        return false;
    m_info = FromJson(*account);
    return true;
}

// Empty for an account that has stopped, or whose address names no folder of its own.
std::wstring CEMailAccountManager::__GetFile(const char* name) {
    const auto services = GetContext()->AppRes();
    if (!services || !CAccountFolder::IsUsableName(GetAccount()))
        return {};
    return services->PathManager()->GetFileInPrivateFolder(name);
}

bool CEMailAccountManager::__Write(const char* name, const Json& content) {
    const std::string path = CCodecConvertHelper::UnicodeToUtf8(__GetFile(name));
    return !path.empty() && CSafeFileHelper::WritePrivate(path, content.dump());
}

bool CEMailAccountManager::Save() {
    std::unique_lock lock(m_fileMutex);
    const bool saved = __Write(kAccountFile, ToJson(__Get(m_info)));
    lock.unlock();
    return SaveExtraInfo() && saved;
}

bool CEMailAccountManager::SaveExtraInfo() {
    const std::lock_guard lock(m_fileMutex);
    return __Write(kExtraFile, Json::object{{"nickname", __Get(m_extra.nickName)}});
}

void CEMailAccountManager::Clear() {
    const std::lock_guard fileLock(m_fileMutex);
    for (const char* name : {kAccountFile, kExtraFile})
        if (const std::wstring path = __GetFile(name); !path.empty())
            FileActionUtils::DeleteFile(path);
    const std::lock_guard lock(m_mutex);
    m_info = {};
    m_extra = {};
}

} // namespace

boost::shared_ptr<IEMailAccountManager>
IEMailAccountManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailAccountManager>(context);
}

} // namespace Varnu::PluginNS
