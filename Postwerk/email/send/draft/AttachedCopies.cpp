/*
 * Keeps track of attached files whose copies are still being made and points the files to them
 * afterwards. Make records a file in g_copies, and the callback of CopyLater replaces the record
 * with the result, which IsMaking and Follow look up by cid. Await runs the event loop until the
 * copies are made or the time is up. Entries stay in the map after that, so Follow also works for
 * files listed later.
 */
#include "Postwerk/email/send/draft/AttachedCopies.h"

#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"

#include <map>

namespace Varnu::PluginNS {
namespace {

using EMailNS::CEMailDraftManager;

// Has three states: file set while the copy is being made, file null with a path when it worked,
// file null without a path when it failed.
struct copy_t {
    boost::shared_ptr<CDraftAttachmentInfo> file; // null when it is made
    std::string draftId;
    std::wstring path; // empty when the file could not be copied
};
std::map<std::string, copy_t> g_copies; // by the file's cid

// Null when no draft has the file. The person may have chosen another account since.
boost::shared_ptr<CEMailDraftManager> FindDrafts(const std::string& cid, const std::string& draftId) {
    for (const auto& context : G::ContextManager()->GetList())
        if (const auto drafts = CEMailDraftManager::Of(context)) {
            const auto files = drafts->LoadAttachmentList(draftId);
            if (std::ranges::find(files, cid, &CDraftAttachmentInfo::GetCID) != files.end())
                return drafts;
        }
    return nullptr;
}

} // namespace

void CAttachedCopies::Make(const boost::shared_ptr<CDraftAttachmentInfo>& file, const std::string& draftId) {
    // Recorded before the copy is asked for, so this entry cannot overwrite the callback's result.
    g_copies[file->GetCID()] = {file, draftId, {}};
    CKeptFiles::CopyLater(Wide(file->GetFullPath()), [file, draftId](const std::wstring& path) {
        g_copies[file->GetCID()] = {nullptr, draftId, path};
        Follow(*file);
        // Looked up only now, since the draft may have lost the file while the copy was made.
        if (const auto drafts = path.empty() ? nullptr : FindDrafts(file->GetCID(), draftId))
            drafts->Change(draftId, [](CEMailDraftItemInfo&) {}); // storing it follows
    });
}

bool CAttachedCopies::IsMaking(const draft_attachment_list_t& files) {
    return std::ranges::any_of(files, [](const auto& file) {
        const auto copy = g_copies.find(file->GetCID());
        return copy != g_copies.end() && copy->second.file;
    });
}

void CAttachedCopies::Follow(CDraftAttachmentInfo& file) {
    if (const auto copy = g_copies.find(file.GetCID()); copy != g_copies.end() && !copy->second.path.empty())
        file.SetFullPath(copy->second.path);
}

void CAttachedCopies::Await(const draft_attachment_list_t& files) {
    constexpr int kPatience = 8000; // milliseconds
    bool isOver = false;
    // Declared after isOver, so it is destroyed first and the flag outlives it.
    const UIPostScope end(UILoop::DelayPost([&] { isOver = true; }, kPatience));
    while (!isOver && IsMaking(files) && CDllApplication::RunLoop()) {
    }
}

void CAttachedCopies::Finish() {
    draft_attachment_list_t needed;
    // The files are collected before the waiting, because Await handles events and these may
    // change g_copies.
    for (const auto& [cid, copy] : g_copies)
        if (copy.file && FindDrafts(cid, copy.draftId))
            needed.push_back(copy.file);
    Await(needed);
}

} // namespace Varnu::PluginNS
