/*
 * Keeps an account's sign-in data and server records behind one mutex and builds the mail layer's
 * configuration from them. SetConfig replaces the data and counts a revision. NoteSending
 * remembers the revision that a mail goes out with, so that comparing it with GetRevision later
 * tells whether the data has been replaced since. Records are copied on the way in and out, so
 * nobody outside can change one without the lock.
 */
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"

#include "Postwerk/account/oauth/GMailoAuthWrapperAction.h"
#include "Postwerk/config/AppSettingManager.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

IEMailInfoConfig::record_ptr Copy(const IEMailInfoConfig::record_ptr& record) {
    return record ? boost::make_shared<EMailDomainInfo>(*record) : nullptr;
}

// Without the word that asks for a relay, unless relays are switched on.
std::string SocketFeatures(const std::string& features) {
    if (ConfigNS::CAppSettingManager::GetInstance()->setting.bEnableGmailCustomize)
        return features;
    // Spaces go first, so that the word matches exactly, and repeated commas count as one: "ssl,
    // customize,,oauth2" becomes "ssl,oauth2".
    std::vector<std::string> words;
    boost::split(words, boost::erase_all_copy(features, " "), boost::is_any_of(","),
                 boost::token_compress_on);
    std::erase(words, "customize");
    return boost::join(words, ",");
}

} // namespace

// Takes the lock itself. The mutex isn't recursive, so this and what calls it must not run with
// the lock held.
bool IEMailInfoConfig::__HasDomainId(const char* domainId) {
    const std::lock_guard lock(m_mutex);
    return m_current && m_current->domainId == domainId;
}

bool IEMailInfoConfig::CanSwitchToOAuth() {
    return __HasDomainId(kGmailDomainId) && IGMailoAuthWrapperAction::IsAvailable();
}

bool IEMailInfoConfig::IsOAuth() {
    return __HasDomainId(kOAuthDomainId);
}

// Changes only the id in the record in use; its addresses, the original record and the revision
// stay.
void IEMailInfoConfig::SwitchToOAuth() {
    const std::lock_guard lock(m_mutex);
    if (m_current)
        m_current->domainId = kOAuthDomainId;
}

IEMailInfoConfig::record_ptr IEMailInfoConfig::GetDomainInfo() {
    const std::lock_guard lock(m_mutex);
    return Copy(m_current);
}

IEMailInfoConfig::record_ptr IEMailInfoConfig::GetOriginDomainInfo() {
    const std::lock_guard lock(m_mutex);
    return Copy(m_origin);
}

std::string IEMailInfoConfig::GetAccount() {
    const std::lock_guard lock(m_mutex);
    return m_account;
}

// Both are read under one lock, so they come from the same SetConfig.
bool IEMailInfoConfig::GetAccountInfo(std::string& account, std::string& password) {
    const std::lock_guard lock(m_mutex);
    account = m_account;
    password = m_password;
    return true;
}

std::string IEMailInfoConfig::GetOAuthName() {
    const std::lock_guard lock(m_mutex);
    return m_oauthName;
}

// The cast comes before the pointer loses its type, as the caller can only turn it back into an
// IOAuth2Info. On false, out is left untouched.
bool IEMailInfoConfig::QueryInterface(const std::string& name, void** out) {
    if (name != "IOAuth2Info" || !IsOAuth())
        return false;
    *out = static_cast<IOAuth2Info*>(this);
    return true;
}

json11::Json IEMailInfoConfig::GenerateJson() {
    const std::lock_guard lock(m_mutex);
    if (!m_current)
        return nullptr;
    // The IMAP features decide for both servers, and they are searched as stored, before
    // SocketFeatures filters them.
    const bool oauth = boost::icontains(m_current->imapFeature, "oauth2", std::locale::classic());
    const auto server = [&](const std::string& address, const std::string& features) {
        return json11::Json::object{{"address", address},
                                    {"sock", SocketFeatures(features)},
                                    {"auth", oauth ? "oauth2" : ""},
                                    {"email", m_account},
                                    {"pwd", m_password}};
    };
    return json11::Json::object{{"imap", server(m_current->imapAddress, m_current->imapFeature)},
                                {"smtp", server(m_current->smtpAddress, m_current->smtpFeature)}};
}

void IEMailInfoConfig::SetConfig(const std::string& account, const std::string& password,
                                 const record_ptr& current, const record_ptr& origin) {
    const std::lock_guard lock(m_mutex);
    const bool isToken = current && current->domainId == kOAuthDomainId;
    // Must come before m_password is overwritten. The same password given twice counts two
    // revisions; the same token given twice counts one at most, for the first time.
    m_revision += !isToken || password != m_password;
    m_account = account;
    m_password = password;
    m_current = Copy(current);
    m_origin = Copy(origin);
}

int IEMailInfoConfig::GetRevision() {
    const std::lock_guard lock(m_mutex);
    return m_revision;
}

void IEMailInfoConfig::NoteSending() {
    const std::lock_guard lock(m_mutex);
    m_sendingRevision = m_revision;
}

int IEMailInfoConfig::GetSendingRevision() {
    const std::lock_guard lock(m_mutex);
    return m_sendingRevision;
}

// Replaces only the record in use. The original and the revision stay as they are.
void IEMailInfoConfig::SetDomainInfo(const record_ptr& current) {
    const std::lock_guard lock(m_mutex);
    m_current = Copy(current);
}

void IEMailInfoConfig::SetOAuthName(const std::string& name) {
    const std::lock_guard lock(m_mutex);
    m_oauthName = name;
}

} // namespace Varnu::PluginNS
