/*
 * Words an account's connection trouble for the person, with the time since when it has lasted.
 */
#include "Postwerk/email/sync/connection/AccountLine.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"

namespace Varnu {

std::wstring account_line_t::GetText() const {
    // Unknown and SignedIn end here, so that Refused alone is left for the last text below.
    if (!IsDown())
        return L"";
    return AnyFormatString(LangUtils::GetMText(state == Away       ? "offline_since"
                                               : state == Insecure ? "insecure_since"
                                                                   : "signed_out_since"),
                           TimeHelper::GetTimeReadableString(static_cast<int>(since), true));
}

} // namespace Varnu
