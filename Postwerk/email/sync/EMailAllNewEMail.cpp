/*
 * Starts a synchronisation of the current account on request: the connection is told to try again,
 * then the system folders are asked for one by one, and the others after them.
 */
#include "Postwerk/email/sync/EMailAllNewEMail.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::PluginNS {

void CEMailAllNewEMail::GetAllNewEMails() {
    const auto context = G::ContextManager()->GetCurrentContext();
    const auto services = context ? context->AppRes() : nullptr;
    // Without an account or its services nothing is started, and onReceiveMail doesn't fire
    // either.
    if (!services)
        return;
    IEMailOneSolution::Of(context)->TryAgain();
    const auto syncs = services->EMailFolderSyncManager();
    for (const auto& folder : services->EMailFolderManager()->GetSystemFolderList()) {
        const int id = folder->GetRecordId();
        services->EMailFolderMapping()->IsInbox(id) ? syncs->ReceiveFolder(id, true)
                                                    : syncs->ReSyncFolder(id);
    }
    syncs->SyncAllFolders();
    // Fires whatever became of the requests above, whose outcome isn't looked at here.
    context->UINotifyManager()->onReceiveMail.Fire();
}

} // namespace Varnu::PluginNS
