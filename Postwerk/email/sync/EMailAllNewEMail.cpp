#include "Postwerk/email/sync/EMailAllNewEMail.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"

namespace Varnu::PluginNS {

void CEMailAllNewEMail::GetAllNewEMails() {
    const auto context = G::ContextManager()->GetCurrentContext();
    const auto services = context ? context->AppRes() : nullptr;
    if (!services)
        return;
    IEMailOneSolution::Of(context)->TryAgain();
    for (const auto& folder : services->EMailFolderManager()->GetSystemFolderList())
        services->EMailFolderSyncManager()->ReSyncFolder(folder->GetRecordId());
    services->EMailFolderSyncManager()->SyncAllFolders();
}

} // namespace Varnu::PluginNS
