// Drafts exist nowhere else, so they don't wait for mail. All have one priority: an attachment can't be
// stored before its draft.
#include "Postwerk/email/sync/writer/EMailSyncToDbLoopActionImpl.h"

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;
using Writer = EMailSyncToDbLoopActionImpl;

namespace {

// The guid decides between inserting and overwriting, so saving the same draft again doesn't add a
// second row.
void StoreDraft(CEMailDatabaseManager& database, const CEMailDraftBean& draft) {
    auto row = database.GetEmailDraft(draft.m_guid);
    if (!row.IsValid())
        return database.CreateEmailDraft(draft);
    *row.GetBean() = draft;
    // The assignment above replaced the whole bean, so the row is given this database's context
    // again before it is written.
    row->SetContext(database.GetContext());
    row.Update();
}

bool IsSameFile(const BeanPointerT<DraftAttachmentBean>& stored, const DraftAttachmentBean& given) {
    const auto columns = [](const DraftAttachmentBean& of) {
        // The columns that make up a file as the person sees it. Row ids are not among them.
        return std::tie(of.cid, of.fullPath, of.filename, of.guid, of.bAttachment, of.fileType, of.content);
    };
    return columns(*stored.GetBean()) == columns(given);
}

} // namespace

void Writer::ASyncCreateOrUpdateEMailDraft(const CEMailDraftBean& draft, result_t done) {
    __PostWithResult([=](write_task_t& task) { StoreDraft(task.Database(), draft); }, std::move(done),
                     kUrgent);
}

void Writer::AsyncSaveDraft(const CEMailDraftBean& draft, const std::vector<DraftAttachmentBean>& attachments,
                            result_t done) {
    const auto work = [=](write_task_t& task) {
        StoreDraft(task.Database(), draft);
        auto stored = task.Database().GetAttachmentList(draft.m_guid);
        // Compares number and order too, so swapping two files counts as a change. An unchanged
        // list keeps its rows, and with them the ids that AsyncSyncDraftAttachment removes by.
        if (std::ranges::equal(stored, attachments, IsSameFile))
            return;
        // Old rows go before new ones come, in the same transaction as the draft, so a failure
        // restores the former list.
        for (auto& row : stored)
            row.Delete();
        for (const DraftAttachmentBean& attachment : attachments)
            task.Database().CreateDraftAttachment(attachment);
    };
    __PostWithResult(work, std::move(done), kUrgent);
}

void Writer::AsyncDeleteDraft(const std::set<std::string>& guids, result_t done) {
    const auto work = [=](write_task_t& task) {
        // A guid without a row is skipped and doesn't count as a failure: done still hears true
        // once the commit succeeds.
        for (const std::string& guid : guids) {
            if (auto row = task.Database().GetEmailDraft(guid); row.IsValid())
                row.Delete();
        }
    };
    __PostWithResult(work, std::move(done), kUrgent);
}

void Writer::AsyncSyncDraftAttachment(const id_list_t& removedIds,
                                      const std::vector<DraftAttachmentBean>& added, result_t done) {
    const auto work = [=](write_task_t& task) {
        // Removal goes by row id, not by guid, and rows named in neither list stay as they are.
        for (const int id : removedIds) {
            if (auto row = task.Database().GetEmailDraftAttachment(id); row.IsValid())
                row.Delete();
        }
        for (const DraftAttachmentBean& attachment : added)
            task.Database().CreateDraftAttachment(attachment);
    };
    __PostWithResult(work, std::move(done), kUrgent);
}

void Writer::ASyncCreateEMailDraftAttachment(const DraftAttachmentBean& attachment, result_t done) {
    // Goes the same way as the other draft operations, and so keeps their priority.
    AsyncSyncDraftAttachment({}, {attachment}, std::move(done));
}

} // namespace Varnu::PluginNS
