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
#include <set>

namespace Varnu::PluginNS {

namespace {

std::map<int, std::set<DatabaseTrouble>> s_told; // by account

void Tell(CEMailContext& context, DatabaseTrouble trouble) {
    static const std::map<DatabaseTrouble, const char*> kTexts{
        {DatabaseTrouble::Damaged, "database_damaged"},
        {DatabaseTrouble::Unwritable, "database_unwritable"},
        {DatabaseTrouble::Full, "database_full"},
        {DatabaseTrouble::Newer, "database_newer"}};
    const auto account = context.EMailAccountManager();
    if (!account || !s_told[context.GetContextId()].insert(trouble).second)
        return;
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

bool CEMailDatabaseLifeCycle::HasTrouble(const CEMailContext& context) {
    return s_told.contains(context.GetContextId());
}

} // namespace Varnu::PluginNS
