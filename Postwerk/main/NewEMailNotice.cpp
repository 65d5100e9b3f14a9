/*
 * Handles mails that have just come into one account's inbox. NotifyNewEMailComing queues a
 * request for each text, then uses RequestParts for the attachments if the sync policy wants them
 * for this folder. The tray message and the sound come last, each under its own setting, so
 * switching them off doesn't touch the downloads.
 */
#include "Postwerk/main/NewEMailNotice.h"

#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/desktop/traymessage/TrayMessageManager.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/sync/folder/PCSyncPolicy.h"
#include "Postwerk/helper/SoundPlayManager.h"

namespace Varnu::PluginNS {
namespace {

// If the mail is not found, the list stays empty and nothing is queued.
void RequestParts(CApplicationResource& services, int mailId, int folderId) {
    email_part_list_t parts;
    if (const auto mail = services.EMailInfoManager()->GetEMail(mailId))
        mail->GetAllPartList(parts);
    for (const auto& part : parts)
        services.EMailPartRequestQueue<IEMailPartRequests>()->Push(mailId, folderId, part->GetPartId());
}

} // namespace

void NotifyNewEMailComing(const boost::shared_ptr<CEMailContext>& context, const std::vector<int>& mailIds) {
    const auto services = context ? context->AppRes() : nullptr;
    if (!services)
        return;
    // The inbox has its number from this account's own mapping, so it must not be reused for
    // another account.
    const int inboxId = services->EMailFolderMapping()->GetFolderId(folder_inbox);
    for (const int mailId : mailIds)
        services->EMailTextRequestQueue<IEMailTextRequests>()->Push(mailId, inboxId);
    // Asked once, as all the mails are in the same folder.
    if (G::PCSyncPolicy()->IsNeedSyncEMailAttachment(inboxId))
        for (const int mailId : mailIds)
            RequestParts(*services, mailId, inboxId);

    const auto& setting = ConfigNS::CAppSettingManager::GetInstance()->setting;
    if (setting.bWinNotifyWhenNewEMail)
        G::TrayMessageManager()->ShowNewEMailMessage(context, mailIds);
    if (setting.bSoundNotifyWhenNewEMail)
        G::SoundPlayManager()->PlaySoundFor(0);
}

} // namespace Varnu::PluginNS
