#include "platform/mailwire/account/MailLib.h"

#include "platform/mailwire/account/Download.h"
#include "platform/mailwire/account/FolderSync.h"
#include "platform/mailwire/imap/Fetch.h"
#include "platform/mailwire/imap/FolderName.h"
#include "platform/mailwire/imap/Folders.h"
#include "platform/mailwire/imap/Mails.h"

#include <algorithm>

namespace Mailwire {

namespace {

using json11::Json;

std::string Text(const char* text) {
    return text ? text : "";
}

void RequireName(const std::string& folder) {
    if (folder.empty())
        throw Failure(Refused(Refusal::Layer, "The folder has no name"));
}

// UID 0 stands for mail that only lies on this computer.
Uids ServerUids(const unsigned* uids, int count) {
    Uids sorted(uids, uids + std::max(count, 0));
    std::sort(sorted.begin(), sorted.end());
    sorted.erase(std::unique(sorted.begin(), sorted.end()), sorted.end());
    if (!sorted.empty() && sorted.front() == 0)
        sorted.erase(sorted.begin());
    return sorted;
}

mailimap_flag* MakeFlag(int flag) {
    switch (flag) {
    case 1:
        return mailimap_flag_new_seen();
    case 4:
        return mailimap_flag_new_flagged();
    default:
        throw Failure(Refused(Refusal::Layer, "There is no such mark"));
    }
}

Result List(Session& session, FolderBook& book) {
    Json::array folders;
    for (const ListedFolder& folder : ListFolders(session)) {
        const std::string name = DecodeFolderName(folder.rawName);
        book.Learn(name, folder.rawName);
        folders.push_back(Json::object{{"name", name}, {"tag", folder.attributes}});
    }
    if (folders.empty()) // the program would delete every folder
        return Refused(Refusal::No, "The mail server lists no folders");
    return Succeeded(folders);
}

} // namespace

Link::Task MailLib::MakeTask(const std::shared_ptr<Reply>& reply, Operation operation) const {
    Link::Task task;
    task.run = [reply, operation = std::move(operation)](Session& session) {
        reply->Answer(operation(session));
    };
    task.onFailure = [reply](const Result& result) { reply->Answer(result); };
    task.client = m_isStopped;
    return task;
}

void MailLib::Run(ICommonSyncCallback* callback, Operation operation) {
    m_account->GetWork().Run(MakeTask(Reply::To(callback), std::move(operation)));
}

void MailLib::RunWithMails(const char* folder, const unsigned* uids, int count, ICommonSyncCallback* callback,
                           std::function<void(Session&, const Uids&)> operation) {
    const Uids serverUids = ServerUids(uids, count);
    if (serverUids.empty()) // nothing to do, so no need for a connection either
        return m_account->GetWork().Post([reply = Reply::To(callback)] { reply->Answer(Succeeded()); });
    Run(callback,
        [open = OpenFolder(folder), serverUids, operation = std::move(operation)](Session& session) {
            open(session);
            operation(session, serverUids);
            return Succeeded();
        });
}

std::function<void(Session&)> MailLib::OpenFolder(const char* folder) const {
    const FolderBook& book = m_account->GetFolders();
    return [name = Text(folder), rawName = book.GetRawName(Text(folder)),
            validity = book.GetUidValidity(Text(folder))](Session& session) {
        RequireName(name);
        session.Open(rawName);
        const auto isAnother = [&] { return validity != 0 && session.GetUidValidity() != validity; };
        if (isAnother()) // the folder may have been opened before its mails got new numbers
            session.Reopen(rawName);
        if (isAnother())
            throw Failure(Refused(Refusal::Layer, "The mail server has numbered the folder's mails anew"));
    };
}

void MailLib::Login(ICommonSyncCallback* callback) {
    m_account->GetWork().Login(MakeTask(Reply::To(callback), [](Session&) { return Succeeded(); }));
}

void MailLib::CreateSyncFolder(const char* folder, IFolderSyncPolicy* policy, IEMailFolderSync** out) {
    *out = CMiniComPointerT<IEMailFolderSync>(new FolderSync(m_account, Text(folder), policy)).Detach();
}

void MailLib::ListFolder(ICommonSyncCallback* callback) {
    Link::Task task = MakeTask(Reply::To(callback), [account = m_account](Session& session) {
        return List(session, account->GetFolders());
    });
    task.isPatient = true;
    m_account->GetWork().Run(std::move(task));
}

void MailLib::Download(const char* folder, unsigned uid, const char* partId, const char*, const char* charset,
                       ICommonSyncBinaryCallback* callback, ICommonProgressCallback* progress,
                       bool attachment) {
    const auto reply = Reply::To(callback);
    const DownloadRequest request{uid, Text(partId), Text(charset), attachment, progress};
    Link::Task task;
    task.run = [reply, request, open = OpenFolder(folder)](Session& session) {
        open(session);
        reply->Answer(Succeeded(), DownloadPart(session, request));
    };
    task.onFailure = [reply](const Result& result) { reply->Answer(DownloadFailure(result)); };
    task.client = m_isStopped;
    m_account->GetFetch().Run(std::move(task));
}

void MailLib::CreateFolder(const char* name, ICommonSyncCallback* callback) {
    Run(callback,
        [name = Text(name), rawName = m_account->GetFolders().GetRawName(Text(name))](Session& session) {
            RequireName(name);
            Mailwire::CreateFolder(session, rawName);
            return Succeeded();
        });
}

void MailLib::CountEMail(const char* folder, ICommonSyncCallback* callback) {
    Run(callback,
        [name = Text(folder), rawName = m_account->GetFolders().GetRawName(Text(folder))](Session& session) {
            RequireName(name);
            return Succeeded(json11::Json::object{{"count", int(session.Reopen(rawName).exists)}});
        });
}

void MailLib::DeleteFolder(const char* name, ICommonSyncCallback* callback) {
    Run(callback,
        [name = Text(name), rawName = m_account->GetFolders().GetRawName(Text(name))](Session& session) {
            RequireName(name);
            Mailwire::DeleteFolder(session, rawName);
            return Succeeded();
        });
}

void MailLib::RenameFolder(const char* from, const char* to, ICommonSyncCallback* callback) {
    const FolderBook& book = m_account->GetFolders();
    Run(callback,
        [account = m_account, from = Text(from), to = Text(to), rawFrom = book.GetRawName(Text(from)),
         rawTo = book.GetRawName(Text(to))](Session& session) {
            RequireName(from);
            RequireName(to);
            Mailwire::RenameFolder(session, rawFrom, rawTo);
            // The program keeps the folder's mails.
            account->GetFolders().SetUidValidity(to, account->GetFolders().GetUidValidity(from));
            return Succeeded();
        });
}

void MailLib::DeleteEMail(const char* folder, const unsigned* uids, int count,
                          ICommonSyncCallback* callback) {
    RunWithMails(folder, uids, count, callback, DeleteMails);
}

void MailLib::CopyEMailTo(const char* from, const char* to, const unsigned* uids, int count,
                          ICommonSyncCallback* callback) {
    RunWithMails(from, uids, count, callback,
                 [to = Text(to), rawTo = m_account->GetFolders().GetRawName(Text(to))](Session& session,
                                                                                       const Uids& uids) {
                     RequireName(to);
                     CopyMails(session, uids, rawTo);
                 });
}

void MailLib::MoveEMailTo(const char* from, const char* to, const unsigned* uids, int count,
                          ICommonSyncCallback* callback) {
    RunWithMails(from, uids, count, callback,
                 [to = Text(to), rawTo = m_account->GetFolders().GetRawName(Text(to))](Session& session,
                                                                                       const Uids& uids) {
                     RequireName(to);
                     MoveMails(session, uids, rawTo);
                 });
}

void MailLib::DoEMailFlag(const char* folder, const unsigned* uids, int count, int operation, int flag,
                          ICommonSyncCallback* callback) {
    RunWithMails(folder, uids, count, callback, [operation, flag](Session& session, const Uids& uids) {
        ChangeFlag(session, uids, operation == 1 ? FlagChange::Add : FlagChange::Remove, MakeFlag(flag));
    });
}

void MailLib::AppendMessage(const char* folder, const void* message, int length,
                            ICommonSyncCallback* callback) {
    Run(callback,
        [name = Text(folder), rawName = m_account->GetFolders().GetRawName(Text(folder)),
         bytes = std::string(static_cast<const char*>(message), std::max(length, 0))](Session& session) {
            RequireName(name);
            AppendMail(session, rawName, bytes);
            return Succeeded();
        });
}

void MailLib::GetRawEMail(const char* folder, unsigned uid, ICommonSyncCallback* callback) {
    m_account->GetFetch().Run(
        MakeTask(Reply::To(callback), [open = OpenFolder(folder), uid](Session& session) {
            open(session);
            return Succeeded(FetchMessage(session, uid));
        }));
}

void MailLib::SetUidValidity(const char* folder, unsigned validity) {
    m_account->GetFolders().SetUidValidity(Text(folder), validity);
}

void MailLib::Stop() {
    *m_isStopped = true;
    m_account->GetWork().CancelStopped();
    m_account->GetFetch().CancelStopped();
}

} // namespace Mailwire
