/*
 * Fetches the server's folder list, has the system folder builder go through it, stores it on the
 * write loop and reports back. Sync and Follow run the same path, Ask then Take, and differ only
 * in whether an unchanged list is written. Require creates a folder on the server and then runs
 * Sync, so that its callers get an id from a mapping that has been read again. Answers of the mail
 * layer are posted to the account before they touch the members, which have no lock.
 */
#include "Postwerk/email/sync/folder/ServerFolderList.h"

#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/folder/EMailSystemFolderBuilder.h"
#include "Postwerk/email/protocol/EMailDllFolderInfo.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/writer/Outcome.h"

#include <algorithm>
#include <utility>

namespace Varnu::PluginNS {

namespace {

// The system folder builder knows these names, and the mail layer marks them for other programs.
const char* NameForNewFolder(int type) {
    static const std::map<int, const char*> names{{folder_sent, "Sent"},
                                                  {folder_allmail, "Archive"},
                                                  {folder_trash, "Trash"},
                                                  {folder_junk, "Junk"},
                                                  {folder_drafts, "Drafts"}};
    // A type without a name here gives null, which Require answers with 0 without asking the
    // server.
    const auto found = names.find(type);
    return found == names.end() ? nullptr : found->second;
}

bool AreStored(CApplicationResource& services, const CServerFolderList::folders_t& folders) {
    const auto all = services.EMailFolderManager()->GetAll();
    std::map<std::string, CEMailFolder*> stored;
    for (const auto& folder : all)
        stored[folder->GetFolderName()] = folder.get();
    // The sizes are compared because the walk goes over the listed folders only: with five stored
    // and four listed it would miss the one that is gone. A listed uidValidity of 0 agrees with
    // whatever version is stored, while 8 against a stored 7 counts as a change.
    return all.size() == folders.size() && std::ranges::all_of(folders, [&](const auto& listed) {
               const auto found = stored.find(listed->name);
               const CEMailFolder* const folder = found == stored.end() ? nullptr : found->second;
               return folder && folder->GetFolderType() == listed->boxType &&
                      folder->GetKind() == listed->kind && folder->CanSelected() == listed->selectable &&
                      (listed->uidValidity == 0 || folder->GetVersion() == listed->uidValidity) &&
                      folder->IsOfOthers() == listed->isOfOthers;
           });
}

} // namespace

void CServerFolderList::Sync(const done_t& done) {
    Ask(false, done);
}

void CServerFolderList::Follow(const done_t& done) {
    Ask(true, done);
}

void CServerFolderList::Ask(bool isFollowing, const done_t& done) {
    // The callback holds this object weakly. If it is gone when the answer comes, nothing is
    // stored and `done` isn't called.
    IEMailOneSolution::Of(GetContext())
        ->AsyncListFolder([=, weak = weak_from_this(), context = GetContext()](const auto& result) {
            CMiniComPointerT<IDllJsonData> list;
            if (!result->IsSuccess() || !result->GetData(list.Receive()))
                list = nullptr;
            PostToAccount(context, [=](CApplicationResource&) {
                if (const auto self = weak.lock())
                    self->Take(list.Get(), isFollowing, done);
            });
        });
}

void CServerFolderList::Take(IDllJsonData* list, bool isFollowing, const done_t& done) {
    folders_t folders;
    if (!list)
        return done(folders);
    for (const auto& folder : IEMailFolderList(list).GetList())
        folders.push_back(boost::make_shared<EMailDllFolderInfo>(folder));
    const auto services = GetContext()->AppRes();
    // The exchange comes last in the condition, so the flag is used up only when there are rivals
    // and no stored folders. The second round keeps `done` for itself, so the caller hears once.
    const bool hasRivals = services->EMailSystemFolderBuilder()->Build(folders);
    // Of two folders for sent mail, a new account takes the fuller one. Only the second list tells.
    if (hasRivals && services->EMailFolderManager()->IsEmpty() && !std::exchange(m_hasAskedAgain, true))
        return Ask(isFollowing, done);
    if (isFollowing && AreStored(*services, folders))
        return done(folders);
    // This needs nothing of the object, so the caller gets an answer even if the object is gone by
    // then. The mapping is read before `done` runs because Require looks up its id there. A failed
    // write gives the same empty list as a failed request.
    const auto report = [=, context = GetContext()](bool isStored) {
        PostToAccount(context, [=](CApplicationResource& later) {
            if (isStored)
                later.EMailFolderMapping()->SyncFromDb();
            done(isStored ? folders : folders_t());
        });
    };
    services->EMailSyncToDbLoop()->AsyncCheckFolder(
        folders, [outcome = COutcome::For(report)] { outcome->Tell(true); });
}

void CServerFolderList::Require(int type, std::function<void(int)> done) {
    const auto mapping = GetContext()->AppRes()->EMailFolderMapping();
    const char* const name = NameForNewFolder(type);
    if (!name)
        return done(0);
    // Whoever asks for a type while it is being made only joins the queue: three calls in a row
    // make one request and get three answers.
    auto& waiting = m_required[type];
    waiting.push_back(std::move(done));
    if (waiting.size() > 1)
        return;
    // The queue is taken out of the map before anybody is called. A callback that calls Require
    // for the same type thus starts a new queue instead of changing the one being walked. The list
    // itself is ignored, so those who wait are answered after a failed Sync as well.
    const auto tell = [weak = weak_from_this(), mapping, type](const folders_t&) {
        const auto self = weak.lock();
        const auto asked = self ? self->m_required.extract(type) : decltype(m_required)::node_type();
        for (const auto& function : asked ? asked.mapped() : std::vector<std::function<void(int)>>())
            function(mapping->GetFolderId(type));
    };
    // A server that refuses may have it all the same.
    IEMailOneSolution::Of(GetContext())
        ->AsyncCreateFolder(name, [weak = weak_from_this(), tell, context = GetContext()](const auto&) {
            PostToAccount(context, [=](CApplicationResource&) {
                if (const auto self = weak.lock())
                    self->Sync(tell);
            });
        });
}

} // namespace Varnu::PluginNS
