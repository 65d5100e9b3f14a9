/*
 * Lists a stored mail's attachments as draft files and skips its inline parts. A stored part gives
 * its local path as cid and its MIME type as content. For a cloud part the local path becomes the
 * content, and the cid is a new random one. With the default empty draft id, IsHandled is false
 * for the files until SetGuid names a draft.
 */
#include "Postwerk/email/send/draft/CarriedFiles.h"

#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"

namespace Varnu::PluginNS {

draft_attachment_list_t CarriedFiles(CEMailInfo& mail, const std::string& draftId) {
    email_part_list_t parts;
    mail.GetAttachmentPartList(parts);
    draft_attachment_list_t files;
    for (const auto& part : parts) {
        if (part->IsInline())
            continue;
        const bool inCloud = part->GetBeanType() == EMailNS::kCloudPart;
        EMailNS::DraftAttachmentBean file;
        file.filename = part->GetFileName();
        file.guid = draftId;
        file.bAttachment = 1;
        file.fileType = inCloud ? draft_file_cloud : draft_file_stored_part;
        file.cid = inCloud ? "cloud_" + UUIDHelper::RandomOne() : part->GetLocalPath();
        file.content = inCloud ? part->GetLocalPath() : part->GetMIMEType();
        files.push_back(CDraftAttachmentInfo::CreateNew(file));
    }
    return files;
}

} // namespace Varnu::PluginNS
