#include "Postwerk/account/ui/LoginTexts.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/account/AddrAuthQueue.h"
#include "Postwerk/account/EMailDomainInfo.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "platform/mailwire/record/Result.h"

namespace Varnu::UI::LoginTexts {
namespace {

using LangUtils::GetMText;
using Mailwire::Fault;

const char* AdviceFor(Fault fault, bool takesPasswords) {
    switch (fault) {
    case Fault::Connect:
        return "login_advice_connect";
    case Fault::Certificate:
        return "login_advice_certificate";
    case Fault::Timeout:
        return "login_advice_silent";
    case Fault::Lost:
    case Fault::Unreadable:
        return "login_advice_lost";
    default:
        return takesPasswords ? "EMail Account Error." : "login_advice_no_password";
    }
}

} // namespace

std::wstring WithAddress(const char* textId, const std::string& address) {
    return AnyFormatString(GetMText(textId), CCodecConvertHelper::Utf8ToUnicode(address));
}

std::wstring ForUnreachableServer(const char* textId, int checkResult) {
    const std::wstring text = GetMText(textId);
    return text + L"\n" +
           GetMText(checkResult == AddrUnknownHost ? "login_advice_host" : "login_advice_port");
}

std::wstring ForFailedLogin(PluginNS::IEMailErrorInfoWrapper& error,
                            const PluginNS::EMailDomainInfo* provider) {
    const bool takesPasswords = !provider || !provider->imapFeature.ends_with("password=refused");
    std::wstring detail = CCodecConvertHelper::Utf8ToUnicode(error.What());
    if (!error.IsNetworkError() && !detail.empty())
        detail = AnyFormatString(GetMText("refused_by_server"), detail);
    return GetMText(AdviceFor(static_cast<Fault>(error.GetCode()), takesPasswords)) +
           (detail.empty() ? L"" : L"\n\n" + detail);
}

} // namespace Varnu::UI::LoginTexts
