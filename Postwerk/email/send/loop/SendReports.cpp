#include "Postwerk/email/send/loop/SendReports.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"

#include <boost/algorithm/string/replace.hpp>

namespace Varnu::PluginNS {

std::wstring TextWith(const char* textId, const std::wstring& value) {
    return boost::replace_first_copy(std::wstring(LangUtils::GetMText(textId)), L"%1%", value);
}

void AnnounceSending(const CEMailDraftItemInfo& draft) {
    UI::EMailActionMessagePanel::DisplayMessage(LangUtils::GetMText("Sending EMail :") + draft.GetSubject());
}

std::wstring DescribeFailure(IEMailErrorInfoWrapper& error) {
    return LangUtils::GetMText(error.GetSmtpError());
}

void AskForPasswordIfRefused(CEMailContext& context, IEMailErrorInfoWrapper& error) {
    const int reply = error.GetResponseCode();
    if (error.IsNetworkError() || (reply != 535 && reply != 526))
        return;
    UILoop::Post(
        [id = context.GetContextId(), text = CCodecConvertHelper::Utf8ToUnicode(error.GetSmtpError())] {
            CAppActions::Table().askForPassword(id, text, false);
        });
}

} // namespace Varnu::PluginNS
