/*
 * Runs the commands of the folder menus: marking read, receiving, emptying, deleting, renaming and
 * creating folders, and discarding drafts. The local store may know less mail than the server, so
 * deleting a folder depends on the server's count, and marking or emptying acts on the listed
 * mails first and on the rest once it is fetched. The answers come later; by then the account may
 * have stopped, so the callbacks keep ids and names and get the services anew. Questions to the
 * person come before the server is asked.
 */
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "Postwerk/email/ui/folder/EMailFolderAction.h"
#include "Postwerk/email/ui/menu/AccountMenu.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <memory>
#include <utility>

namespace Varnu::PluginNS {
namespace {

using context_ptr = CEMailMenuUtils::context_ptr;

// As in "menu/email_folder.xml".
enum command_t { kMarkRead = 1, kReceive, kEmptyTrash, kEmptySpam, kDelete = 10, kRename, kNew };

// These texts are keys for LangUtils::GetMText, so a changed wording here no longer matches its
// translation.
constexpr const char* kNotEmpty = "Still have email in folder, can not delete.";
constexpr const char* kNotEmptyThere = "Still have email in folder on the server, can not delete.";
constexpr const char* kAway = "The server can't be reached.";
constexpr int kServerPatience = 120'000;

// What the server has answered may come when the person is typing into another window.
void InformLater(const char* textId) {
    CAppActions::Table().showError(LangUtils::GetMText(textId));
}

// A folder takes its mail with it, and the store doesn't know of all mail: the server has the last word. The
// question comes first, or it would take a key that is pressed for something else by then.
void DeleteIfEmpty(const context_ptr& context, CApplicationResource& services, const CEMailFolder& folder) {
    const int folderId = folder.GetRecordId();
    // The store can already refuse without a question or a wait. The person has just chosen the
    // command, so a plain message does here.
    if (services.EMailFolderLinkManager()->GetEMailLinkCountByFolder(folderId) > 0)
        return Inform(kNotEmpty);
    // Copied, because the answer arrives after the folder reference may have ended.
    const std::string name = folder.GetFolderName();
    if (!Confirm("Do you want to delete this folder?") || !context->AppRes())
        return;
    IEMailOneSolution::Of(context)->AsyncCountEMail(name, [=](int count, unsigned) {
        PostToAccount(context, [=](CApplicationResource& now) {
            // 0 deletes the folder, 3 reports mail on the server, -2 reports a failure with the
            // folder's name, and any other negative count, such as -1, says that the server can't
            // be reached.
            if (count == 0)
                now.EMailActionManager()->DeleteFolder(folderId);
            else if (count == -2)
                CAppActions::Table().showError(
                    AnyFormatString(LangUtils::GetMText("Delete Folder Failed:%1%"),
                                    CCodecConvertHelper::Utf8ToUnicode(name)));
            else
                InformLater(count > 0 ? kNotEmptyThere : kAway);
        });
    });
}

using action_t = void (CEMailActionManager::*)(int folderId, unsigned endUid);

// Fetches the folder and then applies the action up to uidNext. Either the end of the sync or the
// timer settles it, whichever comes first.
void DoWhenFetched(const context_ptr& context, CApplicationResource& services, int folderId, unsigned uidNext,
                   action_t action) {
    // Shared, since go must drop the connection but is made before there is one; both callbacks
    // hold the same object.
    const auto waiting = std::make_shared<UI::CTypedNotifyWrapper>();
    const auto go = [=](bool isFetched) {
        const auto now = context->AppRes();
        // Takes the connection out, so the first call wins. If the sync ends and the timer runs
        // out afterwards, the second call finds nothing connected and returns, instead of
        // reporting a failure after a success.
        if (!std::exchange(*waiting, {}).IsConnected() || !now)
            return;
        if (!isFetched)
            return InformLater(kAway);
        (*now->EMailActionManager().*action)(folderId, uidNext); // but for what has come since
    };
    *waiting = context->UINotifyManager()->onEMailInFolderSyncFinished.Add([=](int id, int error) {
        // Posted, so that the connection isn't dropped in the middle of its own notification.
        if (id == folderId)
            UILoop::Post([=] { go(error == 0); });
    });
    // Comes after the subscription, or a sync that ends quickly would be missed.
    services.EMailFolderSyncManager()->RepairFolder(folderId);
    // A later answer would also mean what the person has thrown away or left unread since.
    UILoop::DelayPost([=] { go(false); }, kServerPatience);
}

// To what is listed at once. What was moved there since the folder was last shown is on the server alone, as
// is all of a large one that never was.
void DoToAll(const context_ptr& context, CApplicationResource& services, const CEMailFolder& folder,
             action_t action) {
    const int folderId = folder.GetRecordId();
    // Counted before the action below changes the folder, so that the server's count is compared
    // with what was listed at the start.
    const int listed = services.EMailFolderLinkManager()->GetEMailLinkCountByFolder(folderId);
    // With 40 listed, a count of 40 needs nothing more, and 55 starts a fetch. A failed count
    // below 0 or an unknown uidNext of 0 ends it here, and the listed mails are all that is acted
    // on.
    const auto onCount = [=](int count, unsigned uidNext) {
        if (count > 0 && count != listed && uidNext != 0)
            PostToAccount(context, [=](CApplicationResource& now) {
                DoWhenFetched(context, now, folderId, uidNext, action);
            });
    };
    // Without a line, the answer would also count what is thrown away elsewhere until there is one.
    if (const auto network = context->NetworkSolution(); network && !network->GetLine().IsDown())
        IEMailOneSolution::Of(context)->AsyncCountEMail(folder.GetFolderName(), onCount);
    else if (listed == 0)
        InformLater(kAway);
    // Doesn't wait for the count. Without a line this is all that happens.
    if (listed > 0)
        (*services.EMailActionManager().*action)(folderId, 0);
}

void Empty(const context_ptr& context, CApplicationResource& services, const CEMailFolder& folder) {
    const int type = services.EMailFolderMapping()->GetFolderType(folder.GetRecordId());
    // Goes by the folder's present type and not by the command, as both commands for emptying end
    // here.
    if (IsBinType(type) && Confirm("Do you want to delete those emails?") && context->AppRes())
        DoToAll(context, services, folder, &CEMailActionManager::DeleteAllIn);
}

void DoCommand(const context_ptr& context, CApplicationResource& services, int folderId, int command) {
    // Comes first because it needs no folder; the menu without one passes 0.
    if (command == kNew)
        return EMailFolderAction::CreateNewFolder(context);
    const auto folder = services.EMailFolderManager()->GetFolderByRecordId(folderId);
    // The folder may have been deleted while the menu was open.
    if (!folder)
        return;
    switch (command) {
    case kMarkRead:
        // A fully synced folder has nothing on the server that the store doesn't list, so the
        // detour through the count is spared.
        return folder->IsAllSynced()
                   ? services.EMailActionManager()->MakeAllReaded(folderId)
                   : DoToAll(context, services, *folder, &CEMailActionManager::MakeAllReaded);
    case kReceive:
        return services.EMailFolderSyncManager()->ReceiveFolder(folderId, true);
    case kEmptyTrash:
    case kEmptySpam:
        return Empty(context, services, *folder);
    case kDelete:
        return DeleteIfEmpty(context, services, *folder);
    case kRename:
        return EMailFolderAction::EditFolderName(context, folderId, folder->GetFolderName());
    }
}

} // namespace

void CEMailMenuUtils::PopupEMailFolderMenu(const context_ptr& context, int folderId) {
    const auto services = context->AppRes();
    if (!services || folderId == 0)
        return;
    const int type = services->EMailFolderMapping()->GetFolderType(folderId);
    const auto folder = services->EMailFolderManager()->GetFolderByRecordId(folderId);
    // Folders such as "[Gmail]/Important" belong to the server and can't be renamed or deleted. A
    // folder that isn't found counts as own here, but DoCommand looks it up again and stops.
    const bool own =
        type == folder_normal && (!folder || folder->GetFolderName().find("[Gmail]") == std::string::npos);

    CAccountMenu menu(context, "menu/email_folder.xml");
    menu.KeepOnlyIf(type == folder_normal || type == folder_inbox || type == folder_junk, kMarkRead);
    menu.KeepOnlyIf(type == folder_trash, kEmptyTrash);
    menu.KeepOnlyIf(type == folder_junk, kEmptySpam);
    menu.KeepOnlyIf(own, kDelete);
    menu.KeepOnlyIf(own, kRename);
    menu.Popup([=](CApplicationResource& now, int command) { DoCommand(context, now, folderId, command); });
}

void CEMailMenuUtils::PopupEMailFolderRightMenu(const context_ptr& context) {
    CAccountMenu(context, "menu/email_folder_right.xml")
        .Popup([context](CApplicationResource& services, int command) {
            DoCommand(context, services, 0, command);
        });
}

void CEMailMenuUtils::PopupDraftFolderRightMenu(const context_ptr& context) {
    CAccountMenu(context, "menu/email_draft_right.xml").Popup([context](CApplicationResource& services, int) {
        const auto drafts = services.EMailDraftManager();
        drafts->LoadSentList(); // its list may not have been shown yet
        auto listed = drafts->GetSentList();
        // A window that has saved its text closes without a question.
        const bool isOneEdited = std::erase_if(listed, [&](const auto& draft) {
            return IEMailEditorAction::OpenExistsEditForm(context, draft->GetEMailId());
        });
        // Asks if any draft is left. The services are fetched again after the answer, and the
        // message about sent mail appears when Discard returns false, not when the person
        // declines.
        if (!listed.empty() && Confirm("Do you want to delete those emails?") && context->AppRes() &&
            !context->AppRes()->EMailSendLoop()->Discard(listed))
            Inform("Email sent success");
        // Told last and regardless of the answer, since it concerns the drafts that were left out
        // of the question.
        if (isOneEdited)
            Inform("Still edit the draft, can not delete.");
    });
}

} // namespace Varnu::PluginNS
