// Changes to mails that are stored.
#include "Postwerk/email/sync/writer/EMailSyncToDbLoopActionImpl.h"

#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/sync/action/ActionDelivery.h"
#include "Postwerk/email/sync/action/ActionJournal.h"

namespace Varnu::PluginNS {

using namespace EMailNS;
using Writer = EMailSyncToDbLoopActionImpl;

// The callback is registered last, after the text row and the mail are written. A mail that is no
// longer stored ends the task before that, so nothing is written and done is not called.
void Writer::AsyncTextSaved(int mailId, const std::string&, text_t text, text_t plainText, done_t done) {
    __SafePost([=](write_task_t& task) {
        auto mail = task.Database().GetEMailContent(mailId);
        if (!mail.IsValid())
            return;
        auto row = task.Database().GetOrCreateEMailTextPart(mailId);
        row->m_text = *text;
        row.Update();
        mail->m_hastext = 1;
        // A summary that is a single blank counts as missing. One that has words stays, even when
        // the new plain text differs from it.
        if (plainText && (mail->m_summary.empty() || mail->m_summary == " "))
            mail->m_summary = StringFormatUtils::TruncForSummary(*plainText);
        mail.Update();
        task.AfterCommit(done);
    });
}

// The common path of what the person does to mails: the work writes into a journal inside one
// urgent task, and the delivery starts after the commit, once the journal's changes are stored.
// The result callback travels with the post, so the work itself never sees it.
void Writer::__DoForPerson(std::function<void(CActionJournal&)> work, result_t done) {
    const auto run = [=](write_task_t& task) {
        CActionJournal journal(task);
        work(journal);
        task.AfterCommit([delivery = task.Services().ActionDelivery()] { delivery->CarryOut(); });
    };
    __PostWithResult(run, std::move(done), kUrgent);
}

// One task and one delivery serve the whole list, however many mails it marks.
void Writer::ASyncSetEMailListReaded(const std::vector<CEMailContentBeanID>& mailIds, bool read) {
    __DoForPerson([=](CActionJournal& journal) {
        for (const int mailId : mailIds)
            journal.Mark(mailId, kMailRead, read);
    });
}

void Writer::ASyncMakeStarred(const id_list_t& mailIds, bool starred) {
    __DoForPerson([=](CActionJournal& journal) {
        for (const int mailId : mailIds)
            journal.Mark(mailId, kMailStarred, starred);
    });
}

void Writer::AsyncDeleteLinks(const id_set_t& linkIds, result_t done) {
    // The task needs its own copy, as it runs after the caller has returned. The ordered set also
    // has the links worked off by ascending id.
    const std::set ids(linkIds.begin(), linkIds.end());
    __DoForPerson(
        [=](CActionJournal& journal) {
            for (const int linkId : ids)
                journal.Delete(linkId);
        },
        std::move(done));
}

void Writer::AsyncMoveLinks(const id_set_t& linkIds, int folderId, result_t done) {
    const std::set ids(linkIds.begin(), linkIds.end());
    __DoForPerson(
        [=](CActionJournal& journal) {
            for (const int linkId : ids)
                journal.Move(linkId, folderId);
        },
        std::move(done));
}

// Moves only those links the journal does not find on the server; the others stay where they are.
void Writer::AsyncModifyLinks(const id_set_t& linkIds, int folderId) {
    const std::set ids(linkIds.begin(), linkIds.end());
    __DoForPerson([=](CActionJournal& journal) {
        for (const int linkId : ids) {
            if (!journal.IsOnServer(linkId))
                journal.Move(linkId, folderId);
        }
    });
}

// This goes past the journal, so no deletion is noted or delivered from here. With 0 for both UIDs
// the query is the one that clears a whole folder elsewhere.
void Writer::ASyncDeleEMailInFolder(int folderId, unsigned firstUid, unsigned endUid) {
    __SafePost([=](write_task_t& task) {
        task.SyncDeleteLinksImpl(task.Database().QueryEMailFolderLinkList(folderId, firstUid, endUid));
    });
}

void Writer::AsyncRepairGroup(int groupId) {
    __SafePost([=](write_task_t& task) { task.SyncUpdateGroupInfo(groupId); });
}

void Writer::ASyncDeleteEMailContent(int mailId) {
    __SafePost([=](write_task_t& task) {
        auto mail = task.Database().GetEMailContent(mailId);
        if (!mail.IsValid())
            return;
        task.SyncUpdateGroupInfo(mail->groupid);
        // A mail that was read adds nothing to a folder's unseen number, so only an unread one
        // calls for a recount.
        if (!mail->IsReaded())
            task.RecountFoldersOf(*mail.GetBean());
        mail.Delete();
    });
}

} // namespace Varnu::PluginNS
