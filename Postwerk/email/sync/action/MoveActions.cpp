// Moving and deleting. The store is changed at once; where the server then fails, a synchronisation brings
// the mails back.
#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/email/model/RecordIds.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/sync/PostToAccount.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/sync/connection/EMailLogic.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/ProcessingForm.h"

#include <algorithm>

namespace Varnu::PluginNS {

namespace {

struct action_texts_t {
    const char *start, *success, *failure;
};

constexpr action_texts_t kMove{"Start Move email to Folder......", "Move email to Folder Success",
                               "Move email to Folder Error"};
constexpr action_texts_t kTrash{"Start delete email...", "Delete email success...", "Delete email error..."};
constexpr action_texts_t kDelete{"Start permanently delete email...", "Permanently delete email success...",
                                 "Permanently Delete email error..."};

constexpr std::size_t kFewLinks = 10;
constexpr int kShortShowing = 100, kLongShowing = 2000; // milliseconds

void Show(const char* textId) {
    UI::EMailActionMessagePanel::DisplayEMailActionError(LangUtils::GetMText(textId));
}

// Calls `request` with each folder that holds one of the links, the lowest id first, and their UIDs in it.
template <class Request>
void ForEachFolder(CApplicationResource& services, const email_link_list_t& links, const Request& request) {
    std::map<int, std::vector<unsigned>> uidsByFolder;
    for (const auto& link : links)
        uidsByFolder[link->GetFolderId()].push_back(link->GetUID());
    for (const auto& [folderId, uids] : uidsByFolder) {
        if (const auto folder = services.EMailFolderManager()->GetFolderByRecordId(folderId))
            request(*folder, uids);
    }
}

// A small window shows the text meanwhile.
void DeleteLinks(CApplicationResource& services, const email_link_list_t& links, const char* textId) {
    const boost::weak_ptr<CProcessingForm> window =
        IProcessingFormAction::ShowMsg(LangUtils::GetMText(textId));
    const auto close = [window] {
        if (const auto form = window.lock())
            form->Close();
    };
    services.EMailSyncToDbLoop()->AsyncDeleteLinks(
        RecordIdsOf<id_set_t>(links),
        [close, delay = links.size() <= kFewLinks ? kShortShowing : kLongShowing](bool) {
            UILoop::DelayPost(close, delay);
        });
}

// Any thread.
void OnServerAnswer(const boost::shared_ptr<CEMailContext>& context, const action_texts_t& texts,
                    bool isSuccess, int sourceId, const std::vector<int>& changedIds) {
    Show(isSuccess ? texts.success : texts.failure);
    PostToAccount(context, [=](CApplicationResource& services) {
        if (isSuccess)
            services.EMailFolderSyncManager()->SetNeedResync(changedIds);
        else
            services.EMailFolderSyncManager()->RepairFolder(sourceId);
    });
}

} // namespace

void CEMailActionManager::MoveToTrash(int fromFolderId, const mail_ids_t& mailIds) {
    MoveToTypedFolder(folder_trash, fromFolderId, mailIds);
}

void CEMailActionManager::MoveToTypedFolder(int folderType, int fromFolderId, const mail_ids_t& mailIds) {
    const auto services = GetContext()->AppRes();
    const auto target =
        services ? services->EMailFolderManager()->GetFolderByFolderType(folderType) : nullptr;
    if (target && services->EMailFolderMapping()->GetFolderType(fromFolderId) != folderType)
        MoveToFolder(fromFolderId, mailIds, target->GetRecordId());
}

void CEMailActionManager::MoveToFolder(int fromFolderId, const mail_ids_t& mailIds, int toFolderId) {
    const auto services = GetContext()->AppRes();
    if (!services)
        return;
    link_ids_t linkIds;
    for (const int mailId : mailIds) {
        const email_link_list_t links = services->EMailFolderLinkManager()->GetEMailLinkList(mailId);
        const auto isInSource = [&](const auto& link) { return link->GetFolderId() == fromFolderId; };
        const bool takesAll = std::ranges::none_of(links, isInSource);
        for (const auto& link : links) {
            if (takesAll || isInSource(link))
                linkIds.emplace_back(link->GetRecordId());
        }
    }
    if (!linkIds.empty())
        MoveToFolder(linkIds, toFolderId);
}

void CEMailActionManager::MoveToFolder(const link_ids_t& linkIds, int toFolderId) {
    const auto services = GetContext()->AppRes();
    const auto target = services ? services->EMailFolderManager()->GetFolderByRecordId(toFolderId) : nullptr;
    if (!target)
        return;
    const action_texts_t texts = target->GetFolderType() == folder_trash ? kTrash : kMove;
    Show(texts.start);

    email_link_list_t onServer, localOnly;
    for (const int linkId : linkIds) {
        const auto link = services->EMailFolderLinkManager()->GetEMailLink(linkId);
        if (link && link->GetFolderId() != toFolderId)
            (link->GetUID() != 0 ? onServer : localOnly).push_back(link);
    }
    if (!localOnly.empty())
        services->EMailSyncToDbLoop()->AsyncModifyLinks(RecordIdsOf<id_set_t>(localOnly), toFolderId);
    if (onServer.empty())
        return;
    DeleteLinks(*services, onServer, texts.start);
    ForEachFolder(*services, onServer, [&](const CEMailFolder& source, const std::vector<unsigned>& uids) {
        const auto done = [=, context = GetContext(), sourceId = source.GetRecordId()](int error) {
            OnServerAnswer(context, texts, error == 0, sourceId, {toFolderId, sourceId});
        };
        services->EMailLogic()->MoveToFolder(source.GetFolderName(), target->GetFolderName(), uids, done);
    });
}

void CEMailActionManager::DeleteOneEMail(const CEMailContentBeanID& mailId, int folderId) {
    DeleteEMailList({mailId}, folderId);
}

void CEMailActionManager::DeleteEMailList(const mail_ids_t& mailIds, int folderId) {
    const auto services = GetContext()->AppRes();
    if (!services)
        return;
    email_link_list_t links =
        services->EMailFolderLinkManager()->CheckForBatchEmail({mailIds.begin(), mailIds.end()});
    // Who sends a mail to himself has it in Sent too, and has thrown away only one of the two.
    const int type = services->EMailFolderMapping()->GetFolderType(folderId);
    if (type == folder_trash || type == folder_junk)
        std::erase_if(links, [folderId](const auto& link) { return link->GetFolderId() != folderId; });
    if (links.empty())
        return;
    Show(kDelete.start);
    DeleteLinks(*services, links, kDelete.start);
    ForEachFolder(*services, links, [&](const CEMailFolder& source, const std::vector<unsigned>& uids) {
        const auto done = [=, context = GetContext(), sourceId = source.GetRecordId()](const auto& result) {
            OnServerAnswer(context, kDelete, result->IsSuccess(), sourceId,
                           sourceId == folderId ? std::vector<int>() : std::vector{sourceId});
        };
        services->EMailLogic()->DeleteEMailList(source.GetFolderName(), uids, done);
    });
}

void CEMailActionManager::DeleteFolder(int folderId) {
    const auto services = GetContext()->AppRes();
    const auto folder = services ? services->EMailFolderManager()->GetFolderByRecordId(folderId) : nullptr;
    if (!folder)
        return;
    const std::string name = folder->GetFolderName();
    services->EMailLogic()->DeleteFolder(name, [=, context = GetContext()](const auto& result) {
        PostToAccount(context, [=, isDeleted = result->IsSuccess()](CApplicationResource& later) {
            if (!isDeleted)
                return UI::IMessageBoxAction::ShowMessage(
                    AnyFormatString(LangUtils::GetMText("Delete Folder Failed:%1%"),
                                    CCodecConvertHelper::Utf8ToUnicode(name)));
            later.EMailSyncToDbLoop()->ASyncDeleteFolder(folderId);
            context->UINotifyManager()->onFolderChanged.Fire(folderId, FolderDeleted);
        });
    });
}

} // namespace Varnu::PluginNS
