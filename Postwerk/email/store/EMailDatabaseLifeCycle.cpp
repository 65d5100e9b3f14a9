/*
 * Carries database troubles from whichever thread meets them to the UI thread, where Tell decides
 * whether to show an error. It remembers per account and kind when a trouble last came up, and
 * HasTrouble reads the same map.
 */
#include "Postwerk/email/store/EMailDatabaseLifeCycle.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/AppActions.h"

#include <map>

namespace Varnu::PluginNS {

namespace {

using Clock = std::chrono::steady_clock;

// Has no lock, so it may be touched on the UI thread only. OnTrouble therefore posts instead of
// calling Tell.
std::map<int, std::map<DatabaseTrouble, Clock::time_point>> s_latest; // by account
Clock::duration s_calm = std::chrono::minutes(10); // longer than anybody waits before the next attempt

void Tell(CEMailContext& context, DatabaseTrouble trouble) {
    static const std::map<DatabaseTrouble, const char*> kTexts{
        {DatabaseTrouble::Damaged, "database_damaged"},
        {DatabaseTrouble::Unwritable, "database_unwritable"},
        {DatabaseTrouble::Full, "database_full"},
        {DatabaseTrouble::Newer, "database_newer"}};
    const auto account = context.EMailAccountManager();
    // Returns before an entry is made, so HasTrouble doesn't count a trouble that nobody could be
    // told of.
    if (!account)
        return;
    auto& latest = s_latest[context.GetContextId()];
    const auto known = latest.find(trouble);
    const bool mayPass = trouble == DatabaseTrouble::Full || trouble == DatabaseTrouble::Unwritable;
    // Damaged and Newer are told once per run. The others need a gap of s_calm since the last
    // report, shown or not: with 10 minutes, reports at 0, 6 and 12 show one message, and another
    // at 23 shows a second.
    const bool isTold = known != latest.end() && (!mayPass || Clock::now() - known->second < s_calm);
    // Renewed for silent reports too, or a lasting trouble would be shown again every s_calm.
    latest[trouble] = Clock::now();
    if (isTold)
        return;
    // at() throws for a kind without a text, so a new DatabaseTrouble needs an entry in kTexts.
    CAppActions::Table().showError(AnyFormatString(
        LangUtils::GetMText(kTexts.at(trouble)), CCodecConvertHelper::Utf8ToUnicode(account->GetAccount())));
}

} // namespace

void CEMailDatabaseLifeCycle::OnWriteDbError() {
    LogCaughtException();
}

void CEMailDatabaseLifeCycle::OnTrouble(const boost::shared_ptr<CEMailContext>& context,
                                        DatabaseTrouble trouble) {
    UILoop::Post([context, trouble] { Tell(*context, trouble); });
}

void CEMailDatabaseLifeCycle::SetCalm(std::chrono::milliseconds time) {
    s_calm = time;
}

bool CEMailDatabaseLifeCycle::HasTrouble(const CEMailContext& context) {
    return s_latest.contains(context.GetContextId());
}

} // namespace Varnu::PluginNS
