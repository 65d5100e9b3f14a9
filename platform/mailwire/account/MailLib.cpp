#include "platform/mailwire/account/MailLib.h"

#include "platform/mailwire/account/Download.h"
#include "platform/mailwire/account/sync/FolderReport.h"
#include "platform/mailwire/account/sync/FolderSync.h"
#include "platform/mailwire/imap/Folders.h"
#include "platform/mailwire/imap/Mails.h"
#include "platform/mailwire/mime/MailReading.h"

#include <algorithm>
#include <utility>

namespace Mailwire {

namespace {

using json11::Json;

constexpr int kRepeatsOfDownload = 3;
constexpr int kRepeatsOfList = 30; // which the program asks for only once

std::string Text(const char* text) {
    return text ? text : "";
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

Json::array ToRecord(const Uids& uids) {
    Json::array numbers;
    for (const uint32_t uid : uids)
        numbers.push_back(static_cast<int>(uid));
    return numbers;
}

Json ToRecord(const Copied& copied) {
    if (copied.to.empty())
        return nullptr;
    return Json::object{{"uidvalidity", static_cast<int>(copied.uidValidity)},
                        {"from", ToRecord(copied.from)},
                        {"to", ToRecord(copied.to)}};
}

const char* NameOfFlag(int flag) {
    if (flag != 1 && flag != 4)
        throw Failure(Refused(Refusal::Layer, "There is no such mark"));
    return flag == 1 ? "\\Seen" : "\\Flagged";
}

} // namespace

Link::Task MailLib::MakeTask(const std::shared_ptr<Reply>& reply, Operation operation) const {
    Link::Task task;
    task.run = [reply, operation = std::move(operation)](Session& session) {
        reply->Answer(operation(session));
    };
    task.onFailure = [reply](const Result& result) { reply->Answer(result); };
    task.isRepeatable = true;
    task.client = m_isStopped;
    return task;
}

void MailLib::Run(ICommonSyncCallback* callback, Operation operation) {
    m_account->GetWork().Run(MakeTask(Reply::To(callback), std::move(operation)));
}

void MailLib::RunWithMails(const char* folder, const unsigned* uids, int count, ICommonSyncCallback* callback,
                           std::function<Result(Session&, const Uids&)> operation) {
    const Uids serverUids = ServerUids(uids, count);
    if (serverUids.empty()) // nothing to do, so no need for a connection either
        return m_account->GetWork().Post([reply = Reply::To(callback)] { reply->Answer(Succeeded()); });
    // What is read of them until the server has been told is out of date too.
    m_account->GetFolders().AddChanged(Text(folder), serverUids);
    Run(callback, [account = m_account, folder = KnownFolder(m_account, Text(folder)), serverUids,
                   operation = std::move(operation)](Session& session) {
        folder.Open(session, serverUids.back());
        account->GetFolders().AddChanged(folder.GetName(), serverUids);
        try {
            return operation(session, serverUids);
        } catch (const Failure&) {
            if (!session.IsBroken()) { // or the folder has got another name while it was open
                session.ForgetFolder();
                folder.Open(session, serverUids.back());
            }
            throw;
        }
    });
}

void MailLib::RunWithFolder(const char* folder, ICommonSyncCallback* callback,
                            std::function<Result(Session&, const std::string&)> operation) {
    Run(callback,
        [account = m_account, name = Text(folder), operation = std::move(operation)](Session& session) {
            return operation(session, account->GetFolderNames().GetRawName(session, name));
        });
}

void MailLib::Transfer(const char* from, const char* to, const unsigned* uids, int count,
                       ICommonSyncCallback* callback,
                       std::function<Copied(Session&, const Uids&, const std::string&)> operation) {
    RunWithMails(from, uids, count, callback,
                 [account = m_account, to = Text(to), operation = std::move(operation)](Session& session,
                                                                                        const Uids& uids) {
                     const Copied copied =
                         operation(session, uids, account->GetFolderNames().GetRawName(session, to));
                     account->GetFolders().AddArrived(to, copied.to);
                     return Succeeded(ToRecord(copied));
                 });
}

void MailLib::ChangeFolder(const char* name, ICommonSyncCallback* callback, FolderChange change,
                           FolderCheck isDone) {
    RunWithFolder(name, callback,
                  [change = std::move(change), isDone = std::move(isDone),
                   hasBegun = std::make_shared<bool>(false)](Session& session, const std::string& rawName) {
                      const bool isRepeated = std::exchange(*hasBegun, true);
                      try {
                          change(session, rawName);
                      } catch (const Failure&) {
                          if (!isRepeated || session.IsBroken() || !isDone(session, rawName))
                              throw;
                      }
                      return Succeeded();
                  });
}

void MailLib::Login(ICommonSyncCallback* callback) {
    m_account->GetWork().Login(MakeTask(Reply::To(callback), [](Session&) { return Succeeded(); }));
}

void MailLib::CreateSyncFolder(const char* folder, IFolderSyncPolicy* policy, IEMailFolderSync** out) {
    *out = CMiniComPointerT<IEMailFolderSync>(new FolderSync(m_account, Text(folder), policy)).Detach();
}

void MailLib::ListFolder(ICommonSyncCallback* callback) {
    Link::Task task = MakeTask(Reply::To(callback), [account = m_account](Session& session) {
        const Json::array folders = ReportFolders(*account, session);
        // The program would delete every folder.
        return folders.empty() ? Refused(Refusal::No, "The mail server lists no folders")
                               : Succeeded(folders);
    });
    task.repeats = kRepeatsOfList;
    task.isPatient = true;
    m_account->GetWork().Run(std::move(task));
}

void MailLib::Download(const char* folder, unsigned uid, const char* partId, const char*, const char* charset,
                       ICommonSyncBinaryCallback* callback, ICommonProgressCallback* progress,
                       bool attachment) {
    const auto reply = Reply::To(callback);
    const DownloadRequest request{
        {m_account, Text(folder)},           uid, Text(partId), Text(charset), attachment,
        std::make_shared<Progress>(progress)};
    Link::Task task;
    task.run = [reply, request, account = m_account,
                held = attachment ? m_account->BeginLongDownload() : nullptr](Session& session) {
        DownloadPart(session, request, account->GetTexts(), *reply);
    };
    task.onFailure = [reply](const Result& result) { reply->Answer(DownloadFailure(result)); };
    task.repeats = kRepeatsOfDownload;
    task.isRepeatable = true;
    task.client = m_isStopped;
    (attachment ? m_account->GetFetch() : m_account->GetLinkForText()).Run(std::move(task));
}

void MailLib::CreateFolder(const char* name, ICommonSyncCallback* callback) {
    ChangeFolder(name, callback, Mailwire::CreateFolder, IsListed);
}

void MailLib::CountEMail(const char* folder, ICommonSyncCallback* callback) {
    RunWithFolder(folder, callback, [](Session& session, const std::string& rawName) {
        const FolderState folder = session.Reopen(rawName);
        return Succeeded(Json::object{{"count", static_cast<int>(folder.exists)},
                                      {"uidnext", static_cast<int>(folder.uidNext)}});
    });
}

void MailLib::DeleteFolder(const char* name, ICommonSyncCallback* callback) {
    m_account->GetTexts().Forget(Text(name));
    const auto change = [account = m_account, name = Text(name)](Session& session,
                                                                 const std::string& rawName) {
        Mailwire::DeleteFolder(session, rawName);
        account->GetFolders().SetDeleted(name);
    };
    ChangeFolder(name, callback, change, std::not_fn(IsListed));
}

void MailLib::RenameFolder(const char* from, const char* to, ICommonSyncCallback* callback) {
    m_account->GetTexts().Forget(Text(from));
    const auto keepMails = [account = m_account, from = Text(from), to = Text(to)] {
        account->GetFolders().Rename(from, to, account->GetFolderNames().GetDelimiter());
        return true;
    };
    const auto rename = [=, account = m_account, to = Text(to)](Session& session,
                                                                const std::string& rawName) {
        Mailwire::RenameFolder(session, rawName, account->GetFolderNames().GetRawName(session, to));
        keepMails();
    };
    const auto isRenamed = [=, account = m_account, to = Text(to)](Session& session,
                                                                   const std::string& rawName) {
        return !IsListed(session, rawName) &&
               IsListed(session, account->GetFolderNames().GetRawName(session, to)) && keepMails();
    };
    ChangeFolder(from, callback, rename, isRenamed);
}

void MailLib::DeleteEMail(const char* folder, const unsigned* uids, int count,
                          ICommonSyncCallback* callback) {
    RunWithMails(folder, uids, count, callback,
                 [unmarked = std::make_shared<Uids>()](Session& session, const Uids& uids) {
                     DeleteMails(session, uids, *unmarked);
                     return Succeeded();
                 });
}

void MailLib::CopyEMailTo(const char* from, const char* to, const unsigned* uids, int count,
                          ICommonSyncCallback* callback) {
    Transfer(from, to, uids, count, callback, CopyMails);
}

void MailLib::MoveEMailTo(const char* from, const char* to, const unsigned* uids, int count,
                          ICommonSyncCallback* callback) {
    Transfer(from, to, uids, count, callback,
             [unmarked = std::make_shared<Uids>()](Session& session, const Uids& uids,
                                                   const std::string& rawTarget) {
                 return MoveMails(session, uids, rawTarget, *unmarked);
             });
}

void MailLib::DoEMailFlag(const char* folder, const unsigned* uids, int count, int operation, int flag,
                          ICommonSyncCallback* callback) {
    RunWithMails(folder, uids, count, callback, [operation, flag](Session& session, const Uids& uids) {
        const Uids gone =
            MarkMails(session, uids, operation == 1 ? FlagChange::Add : FlagChange::Remove, NameOfFlag(flag));
        return gone.empty() ? Succeeded() : Succeeded(Json::object{{"gone", ToRecord(gone)}});
    });
}

void MailLib::AppendMessage(const char* folder, const void* message, int length,
                            ICommonSyncCallback* callback) {
    RunWithFolder(folder, callback,
                  [bytes = std::string(static_cast<const char*>(message), std::max(length, 0))](
                      Session& session, const std::string& rawName) {
                      const bool isNew = AppendMail(session, rawName, bytes);
                      return Succeeded(json11::Json::object{{"known", isNew ? 0 : 1}});
                  });
}

void MailLib::GetRawEMail(const char* folder, unsigned uid, ICommonSyncCallback* callback) {
    Link::Task task =
        MakeTask(Reply::To(callback),
                 [folder = KnownFolder(m_account, Text(folder)), uid, held = m_account->BeginLongDownload()](
                     Session& session) { return Succeeded(DownloadMessage(session, folder, uid)); });
    task.repeats = kRepeatsOfDownload;
    m_account->GetFetch().Run(std::move(task));
}

void MailLib::SetUidValidity(const char* folder, unsigned validity) {
    m_account->GetFolders().SetUidValidity(Text(folder), validity);
}

void MailLib::FindEMail(const char* folder, const char* messageId, const char* recipient,
                        ICommonSyncCallback* callback) {
    RunWithFolder(folder, callback,
                  [id = Text(messageId), to = Text(recipient)](Session& session, const std::string& rawName) {
                      return Succeeded(Json::object{{"known", HoldsMail(session, rawName, id, to) ? 1 : 0}});
                  });
}

void MailLib::TellAgain(const char* folder, const unsigned* uids, int count) {
    const Uids serverUids = ServerUids(uids, count);
    m_account->GetFolders().AddChanged(Text(folder), serverUids);
    m_account->GetFolders().AddArrived(Text(folder), serverUids); // it may have told that they are gone
}

void MailLib::IdentifyEMail(const char* folder, const unsigned* uids, int count,
                            ICommonSyncCallback* callback) {
    RunWithMails(folder, uids, count, callback, [](Session& session, const Uids& uids) {
        Json::array records;
        for (const auto& [uid, mail] : FetchIdentities(session, session.GetFolder(), uids).mails)
            records.push_back(Json::object{{"uid", static_cast<int>(uid)},
                                           {"serverdate", mail.date},
                                           {"header", ReadHeader(mail.section.value_or(""))}});
        return Succeeded(records);
    });
}

void MailLib::Stop() {
    *m_isStopped = true;
    m_account->GetWork().CancelStopped();
    m_account->GetFetch().CancelStopped();
}

} // namespace Mailwire
