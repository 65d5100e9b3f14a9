#include "Postwerk/email/page/bridge/PageLinks.h"

#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/cipher/AesCbc256Cpp.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "Postwerk/account/EMailUserToken.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/page/bridge/UrlFilterConfigManager.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"

#include <boost/algorithm/hex.hpp>
#include <boost/algorithm/string.hpp>
#include <boost/lexical_cast/try_lexical_convert.hpp>

#include <random>

namespace Varnu::UI::PageLinks {
namespace {

constexpr std::string_view MAIL_TO_PREFIX = "mailto:";

boost::shared_ptr<PluginNS::CEMailReplyManager> RepliesOf(const boost::shared_ptr<CEMailContext>& context) {
    const auto services = context ? context->AppRes() : nullptr;
    return services ? services->EMailReplyManager() : nullptr;
}

// The link of an invitation, which names the inviting person by a token.
bool FollowCallMe(const boost::shared_ptr<CEMailContext>& context, const std::string& url) {
    const std::string& host = CSystemSettings::Get("callHost").string_value();
    const std::string CALL_ME_NOW = "http://" + host + "/call.html?token=";
    if (host.empty() || !boost::istarts_with(url, CALL_ME_NOW))
        return false;
    const std::string hex = url.substr(CALL_ME_NOW.size());
    std::string text;
    int userId = 0;
    if (hex.size() % 2 == 0 && boost::all(hex, boost::is_xdigit()) &&
        CEMailUserToken::Decrypt(boost::algorithm::unhex(hex), text) &&
        boost::conversion::try_lexical_convert(text, userId) && userId >= 1) {
        if (const auto replies = RepliesOf(context))
            replies->ChatWith(userId, true);
    }
    return true;
}

std::string RandomPassword() {
    constexpr std::string_view kLetters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    std::random_device source("/dev/urandom");
    std::uniform_int_distribution<std::size_t> pick(0, kLetters.size() - 1);
    std::string password(6, ' ');
    std::ranges::generate(password, [&] { return kLetters[pick(source)]; });
    return password;
}

} // namespace

bool Follow(const boost::shared_ptr<CEMailContext>& context, const std::string& url) {
    if (CUlrFilterConfigManager::GetInstance()->IsValid(url))
        return false;
    if (boost::istarts_with(url, MAIL_TO_PREFIX)) {
        PostToAccount(context, [url](CApplicationResource& services) {
            services.EMailReplyManager()->SendEMailTo(url); // with the subject that it asks for
        });
    } else if (!FollowCallMe(context, url)) {
        OSCallWrapper::OpenLink(url);
    }
    return true;
}

void OpenSignUp(CEMailContext& context) {
    if (const auto account = context.EMailAccountManager())
        OSCallWrapper::OpenLink(SignUpAddress(account->GetAccount(),
                                              CSystemSettings::Get("signUpHost").string_value(),
                                              CSystemSettings::Get("signUpKey").string_value()));
}

std::string SignUpAddress(const std::string& account, const std::string& host, const std::string& key) {
    if (host.empty() || key.empty())
        return {};
    CAesCbc256Cpp cipher;
    cipher.SetKey(key);
    std::string token;
    cipher.Encrypt("user_name=" + account + "&email=" + account + "&password=" + RandomPassword(), token);
    std::string address = "http://" + host + "/?/account/appregister/?token=";
    for (const char byte : token)
        address += '%' + boost::algorithm::hex(std::string(1, byte));
    return address;
}

} // namespace Varnu::UI::PageLinks
