// Moving and deleting. The store is changed at once, and CActionDelivery tells the server.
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
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/sync/PostToAccount.h"
#include "Postwerk/email/sync/action/ActionTexts.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/sync/connection/EMailLogic.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/ProcessingForm.h"

#include <algorithm>

namespace Varnu::PluginNS {

namespace {

constexpr std::size_t kFewLinks = 10;
constexpr int kShortShowing = 100, kLongShowing = 2000; // milliseconds

void Show(const char* textId) {
    UI::EMailActionMessagePanel::DisplayEMailActionError(LangUtils::GetMText(textId));
}

CEMailActionManager::link_ids_t ToLinkIds(const email_link_list_t& links) {
    const auto ids = RecordIdsOf(links);
    return {ids.begin(), ids.end()};
}

enum class Purpose { Move, Archive, Delete };

// The copies that a person means who sees the mails in this folder, which may be none.
email_link_list_t FindMeantLinks(CApplicationResource& services,
                                 const CEMailActionManager::mail_ids_t& mailIds, int folderId,
                                 Purpose purpose) {
    const auto folders = services.EMailFolderMapping();
    const auto folder = services.EMailFolderManager()->GetFolderByRecordId(folderId);
    const bool isPlace =
        folder && folder->GetFolderType() != folder_starred; // which shows mails of all others
    std::map<int, email_link_list_t> byMail;
    for (const auto& link :
         services.EMailFolderLinkManager()->CheckForBatchEmail({mailIds.begin(), mailIds.end()}))
        byMail[link->GetEMailRecordId()].push_back(link);
    email_link_list_t meant;
    for (const auto& [mailId, links] : byMail) {
        const auto take = [&](int id, bool isWanted) {
            const auto size = meant.size();
            std::ranges::copy_if(links, std::back_inserter(meant),
                                 [&](const auto& link) { return (link->GetFolderId() == id) == isWanted; });
            return meant.size() > size;
        };
        if (isPlace && (take(folderId, true) || purpose == Purpose::Delete))
            continue;
        if (purpose == Purpose::Archive)
            take(folders->GetFolderId(folder_inbox), true);
        else if (!take(folders->GetFolderId(folder_sent), false))
            take(folders->GetFolderId(folder_sent), true);
    }
    return meant;
}

using links_operation_t = std::function<void(IEMailSyncToDbLoopAction&, IEMailSyncToDbLoopAction::result_t)>;

// A small window shows the text meanwhile.
void Change(CApplicationResource& services, std::size_t count, const char* textId,
            const links_operation_t& operation) {
    Show(textId);
    const boost::weak_ptr<CProcessingForm> window =
        IProcessingFormAction::ShowMsg(LangUtils::GetMText(textId));
    const auto close = [window] {
        if (const auto form = window.lock())
            form->Close();
    };
    operation(*services.EMailSyncToDbLoop(),
              [close, delay = count <= kFewLinks ? kShortShowing : kLongShowing](bool) {
                  UILoop::DelayPost(close, delay);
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
    if (!target || services->EMailFolderMapping()->GetFolderType(fromFolderId) == folderType)
        return;
    const auto purpose = folderType == folder_allmail ? Purpose::Archive : Purpose::Move;
    const auto links = FindMeantLinks(*services, mailIds, fromFolderId, purpose);
    MoveToFolder(ToLinkIds(links), target->GetRecordId());
}

void CEMailActionManager::MoveToFolder(int fromFolderId, const mail_ids_t& mailIds, int toFolderId) {
    if (const auto services = GetContext()->AppRes())
        MoveToFolder(ToLinkIds(FindMeantLinks(*services, mailIds, fromFolderId, Purpose::Move)), toFolderId);
}

void CEMailActionManager::RemoveLabel(const CEMailContentBeanID& mailId, int folderId) {
    const auto services = GetContext()->AppRes();
    const auto row = services ? services->EMailDatabaseManager()->GetEMailContent(mailId)
                              : EMailNS::BeanPointerT<EMailNS::CEMailContentBean>();
    if (!row.IsValid())
        return;
    const int allMailId = services->EMailFolderMapping()->GetFolderId(folder_allmail);
    if (row->HasLabels() && allMailId != 0 && allMailId != folderId)
        MoveToFolder(folderId, {mailId}, allMailId);
    else
        MoveToTrash(folderId, {mailId});
}

void CEMailActionManager::MoveToFolder(const link_ids_t& linkIds, int toFolderId) {
    const auto services = GetContext()->AppRes();
    const auto target = services ? services->EMailFolderManager()->GetFolderByRecordId(toFolderId) : nullptr;
    if (!target || linkIds.empty())
        return;
    const id_set_t ids(linkIds.begin(), linkIds.end());
    Change(*services, ids.size(), (target->GetFolderType() == folder_trash ? kTrashTexts : kMoveTexts).start,
           [&](IEMailSyncToDbLoopAction& writer, const auto& done) {
               writer.AsyncMoveLinks(ids, toFolderId, done);
           });
}

void CEMailActionManager::DeleteOneEMail(const CEMailContentBeanID& mailId, int folderId) {
    DeleteEMailList({mailId}, folderId);
}

void CEMailActionManager::DeleteEMailList(const mail_ids_t& mailIds, int folderId) {
    const auto services = GetContext()->AppRes();
    if (!services)
        return;
    const auto links = FindMeantLinks(*services, mailIds, folderId, Purpose::Delete);
    if (links.empty())
        return;
    Change(*services, links.size(), kDeleteTexts.start,
           [&](IEMailSyncToDbLoopAction& writer, const auto& done) {
               writer.AsyncDeleteLinks(RecordIdsOf<id_set_t>(links), done);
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
