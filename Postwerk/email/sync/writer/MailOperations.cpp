// Changes to mails that are stored.
#include "Postwerk/email/sync/writer/EMailSyncToDbLoopActionImpl.h"

#include "DllUIWrapper/helper/format/StringFormatUtils.h"

namespace Varnu::PluginNS {

using namespace EMailNS;
using Writer = EMailSyncToDbLoopActionImpl;

namespace {

BeanListT<CEMailFolderLinkBean> LoadLinks(CEMailDatabaseManager& database, const Writer::id_set_t& linkIds) {
    BeanListT<CEMailFolderLinkBean> links;
    for (const int linkId : std::set(linkIds.begin(), linkIds.end())) {
        if (const auto link = database.GetEMailLink(linkId); link.IsValid())
            links.push_back(link);
    }
    return links;
}

} // namespace

void Writer::AsyncTextSaved(int mailId, const std::string&, text_t text, text_t plainText, done_t done) {
    __SafePost([=](write_task_t& task) {
        auto mail = task.Database().GetEMailContent(mailId);
        if (!mail.IsValid())
            return;
        auto row = task.Database().GetOrCreateEMailTextPart(mailId);
        row->m_text = *text;
        row.Update();
        mail->m_hastext = 1;
        if (plainText && (mail->m_summary.empty() || mail->m_summary == " "))
            mail->m_summary = StringFormatUtils::TruncForSummary(*plainText);
        mail.Update();
        task.AfterCommit(done);
    });
}

void Writer::ASyncSetEMailListReaded(const std::vector<CEMailContentBeanID>& mailIds, bool read) {
    __SafePost([=](write_task_t& task) {
        for (const int mailId : mailIds) {
            if (auto mail = task.Database().GetEMailContent(mailId); mail.IsValid() && mail->SetReaded(read))
                task.SaveFlags(mail, true);
        }
    });
}

void Writer::ASyncMakeStarred(const id_list_t& mailIds, bool starred) {
    __SafePost([=](write_task_t& task) {
        for (const int mailId : mailIds) {
            if (auto mail = task.Database().GetEMailContent(mailId);
                mail.IsValid() && mail->SetStarred(starred))
                task.SaveFlags(mail, false);
        }
    });
}

void Writer::AsyncDeleteLinks(const id_set_t& linkIds, result_t done) {
    __PostWithResult(
        [=](write_task_t& task) { task.SyncDeleteLinksImpl(LoadLinks(task.Database(), linkIds)); },
        std::move(done), kOrdinary);
}

void Writer::AsyncModifyLinks(const id_set_t& linkIds, int folderId) {
    __SafePost([=](write_task_t& task) {
        for (const auto& link : LoadLinks(task.Database(), linkIds)) {
            const auto mail = link->GetEMail();
            if (link->GetUID() == 0 && mail.IsValid() && mail->MoveLocalLink(link, folderId) &&
                !mail->IsReaded()) {
                task.SyncUpdateUnseenFolderInfo(link->folderId);
                task.SyncUpdateUnseenFolderInfo(folderId);
            }
        }
    });
}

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
        if (!mail->IsReaded())
            task.RecountFoldersOf(*mail.GetBean());
        mail.Delete();
    });
}

} // namespace Varnu::PluginNS
