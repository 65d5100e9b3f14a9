#include "Postwerk/account/oauth/GMailoAuthWrapperAction.h"

#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/LazyInstance.h"
#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/account/ChromeInit.h"
#include "Postwerk/account/oauth/EMailProxyConfig.h"
#include "Postwerk/account/oauth/TokenFile.h"
#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "kernel/Extcore.h"

#include <boost/algorithm/string/predicate.hpp>
#include <boost/enable_shared_from_this.hpp>
#include <boost/make_shared.hpp>

#include <algorithm>
#include <set>

namespace Varnu {
namespace {

using namespace PluginNS;
using result_t = boost::shared_ptr<IEMailErrorInfoWrapper>;

constexpr int kRetryDelay = 1000;

bool UsesRelay() {
    return ConfigNS::CAppSettingManager::GetInstance()->setting.bEnableGmailCustomize;
}

result_t Failure(const char* textId) {
    return CreateStoppedEMailErrorInfo(CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText(textId)));
}

// One sign-in for one address.
class GMailoAuthWrapper : public boost::enable_shared_from_this<GMailoAuthWrapper> {
public:
    GMailoAuthWrapper(const std::string& address, bool untilSuccess, const std::string& refusedToken,
                      const IGMailoAuthWrapperAction::callback_t& callback)
        : m_address(address)
        , m_untilSuccess(untilSuccess)
        , m_refusedToken(refusedToken)
        , m_callback(callback) {}

    const std::string& GetAddress() const { return m_address; }
    void Start();
    void AskAgain();
    bool HasAskedPerson() { return m_untilSuccess && m_client && m_client->HasAskedPerson(); }
    void DoWhenSuccess();
    void DoWhenFailed(int round, const result_t& error);
    void End(const result_t& result);

private:
    bool __CheckClient();
    bool __HasUsableToken();
    void __StartOAuth(int round);
    void __LeaveRelay();

    const std::string m_address;
    const bool m_untilSuccess;
    const std::string m_refusedToken;
    const IGMailoAuthWrapperAction::callback_t m_callback;
    CMiniComPointerT<IGMailoAuthLib> m_client;
    bool m_onRelay = false;
    int m_round = 0; // how often the person has wanted to be asked again
};

// Holds the sign-ins until they end, or until the program does.
struct CRunningSignIns : CLazyInstanceT<CRunningSignIns> {
    std::set<boost::shared_ptr<GMailoAuthWrapper>> all;
};

// Brings the component's outcomes to the UI thread.
class GMailoAuthCallbackImpl : public CBaseMiniComImplT<GMailoAuthCallbackImpl, IGMailoAuthCallback> {
public:
    GMailoAuthCallbackImpl(const boost::weak_ptr<GMailoAuthWrapper>& wrapper, int round)
        : m_wrapper(wrapper)
        , m_round(round) {}

    void OnoAuthSuccess() override { UILoop::Post(BindWeak(m_wrapper, &GMailoAuthWrapper::DoWhenSuccess)); }
    void OnoAuthFailed(IDllErrorCode* error) override {
        UILoop::Post(BindWeak(m_wrapper, &GMailoAuthWrapper::DoWhenFailed, m_round,
                              CEMailErrorInfoWrapper::CreateByDll(error)));
    }

private:
    const boost::weak_ptr<GMailoAuthWrapper> m_wrapper;
    const int m_round;
};

void GMailoAuthWrapper::Start() {
    CRunningSignIns::GetInstance()->all.insert(shared_from_this());
    if (!__CheckClient())
        End(Failure("OAuth is not set up"));
    else if (__HasUsableToken())
        DoWhenSuccess();
    else
        __StartOAuth(m_round);
}

// A new client may open the browser.
void GMailoAuthWrapper::AskAgain() {
    __LeaveRelay();
    ++m_round;
    if (__CheckClient())
        __StartOAuth(m_round);
}

bool GMailoAuthWrapper::__HasUsableToken() {
    CMiniComPointerT<IDllJsonData> info;
    if (m_client->HasValidToken())
        m_client->GetTokenInfo(info.Receive());
    return info && info->GetString("token") != m_refusedToken;
}

bool GMailoAuthWrapper::__CheckClient() {
    if (IGMailoAuthWrapperAction::IsAvailable())
        m_client = ExtcoreNS::CreateComponent<IGMailoAuthLib>(kOAuthComponentId);
    if (!m_client)
        return false;
    m_client->SetCallback(new GMailoAuthCallbackImpl(weak_from_this(), m_round));
    if (UsesRelay())
        m_client->SetProxy(CEMailProxyConfigManager::GetInstance()->GetGoogleApiProxy().c_str());
    m_client->SetSerialization(new SerializationImpl(m_address));
    return true;
}

void GMailoAuthWrapper::__StartOAuth(int round) {
    if (!m_client || round != m_round)
        return;
    m_onRelay = UsesRelay() && !CEMailProxyConfigManager::GetInstance()->GetOAuth2Proxy().empty();
    if (m_onRelay)
        CChromeInit::Init();
    m_client->StartOAuth(m_address.c_str());
}

void GMailoAuthWrapper::__LeaveRelay() {
    if (std::exchange(m_onRelay, false))
        CChromeInit::StopForWebToken();
}

void GMailoAuthWrapper::DoWhenSuccess() {
    CMiniComPointerT<IDllJsonData> info;
    if (m_client)
        m_client->GetTokenInfo(info.Receive());
    if (!info)
        return DoWhenFailed(m_round, Failure("Gmail Authentication failed."));
    json11::Json::object data;
    for (const char* key : {"name", "token", "uid"})
        data[key] = info->GetString(key);
    End(CreateLocalEMailErrorInfo(0, data));
}

// A former client's last word must not start the new one again, whose page the person may be reading.
void GMailoAuthWrapper::DoWhenFailed(int round, const result_t& error) {
    if (round != m_round)
        return;
    __LeaveRelay();
    if (m_untilSuccess)
        UILoop::DelayPost(BindWeak(weak_from_this(), &GMailoAuthWrapper::__StartOAuth, m_round), kRetryDelay);
    else
        End(error);
}

void GMailoAuthWrapper::End(const result_t& result) {
    const auto self = shared_from_this();
    if (!CRunningSignIns::GetInstance()->all.erase(self))
        return;
    __LeaveRelay();
    m_client.Reset();
    CallCopy(m_callback, result);
}

} // namespace

std::optional<oauth_token_t> oauth_token_t::From(IEMailErrorInfoWrapper& result) {
    CMiniComPointerT<IDllJsonData> data;
    if (!result.IsSuccess() || !result.GetData(data.Receive()))
        return std::nullopt;
    return oauth_token_t{data->GetString("name"), data->GetString("token"), data->GetString("uid")};
}

bool IGMailoAuthWrapperAction::IsAvailable() {
    return !CSystemSettings::Get("oauthClientId").string_value().empty();
}

void IGMailoAuthWrapperAction::StartOAuth(const std::string& address, const callback_t& callback) {
    boost::make_shared<GMailoAuthWrapper>(address, false, "", callback)->Start();
}

void IGMailoAuthWrapperAction::StartOAuthUntilSuccess(const std::string& address,
                                                      const std::string& refusedToken,
                                                      const callback_t& callback) {
    boost::make_shared<GMailoAuthWrapper>(address, true, refusedToken, callback)->Start();
}

bool IGMailoAuthWrapperAction::HasAskedPerson(const std::string& address) {
    return std::ranges::any_of(CRunningSignIns::GetInstance()->all, [&](const auto& signIn) {
        return boost::iequals(signIn->GetAddress(), address, std::locale::classic()) &&
               signIn->HasAskedPerson();
    });
}

void IGMailoAuthWrapperAction::AskAgain(const std::string& address) {
    for (const auto running = CRunningSignIns::GetInstance()->all; const auto& signIn : running)
        if (boost::iequals(signIn->GetAddress(), address, std::locale::classic()))
            signIn->AskAgain();
}

void IGMailoAuthWrapperAction::ResetToken(const std::string& address) {
    for (const auto running = CRunningSignIns::GetInstance()->all; const auto& signIn : running)
        if (boost::iequals(signIn->GetAddress(), address, std::locale::classic()))
            signIn->End(Failure("Gmail Authentication failed."));
    FileActionUtils::DeleteFile(SerializationImpl::GetPath(address));
}

} // namespace Varnu
