#pragma once

#include "platform/mailwire/Solution.h"
#include "platform/mailwire/account/Account.h"
#include "platform/mailwire/account/Reply.h"
#include "platform/mailwire/imap/Mails.h"

namespace Mailwire {

// Turns the program's requests into tasks for the account's connections.
class MailLib : public CBaseMiniComImplT<MailLib, IEMailLib> {
public:
    explicit MailLib(std::shared_ptr<Account> account) : m_account(std::move(account)) {}

    void Login(ICommonSyncCallback* callback) override;
    void CreateSyncFolder(const char* folder, IFolderSyncPolicy* policy, IEMailFolderSync** out) override;
    void ListFolder(ICommonSyncCallback* callback) override;
    void Download(const char* folder, unsigned uid, const char* partId, const char* encoding,
                  const char* charset, ICommonSyncBinaryCallback* callback, ICommonProgressCallback* progress,
                  bool attachment) override;
    void CreateFolder(const char* name, ICommonSyncCallback* callback) override;
    void CountEMail(const char* folder, ICommonSyncCallback* callback) override;
    void DeleteFolder(const char* name, ICommonSyncCallback* callback) override;
    void RenameFolder(const char* from, const char* to, ICommonSyncCallback* callback) override;
    void DeleteEMail(const char* folder, const unsigned* uids, int count,
                     ICommonSyncCallback* callback) override;
    void CopyEMailTo(const char* from, const char* to, const unsigned* uids, int count,
                     ICommonSyncCallback* callback) override;
    void MoveEMailTo(const char* from, const char* to, const unsigned* uids, int count,
                     ICommonSyncCallback* callback) override;
    void DoEMailFlag(const char* folder, const unsigned* uids, int count, int operation, int flag,
                     ICommonSyncCallback* callback) override;
    void AppendMessage(const char* folder, const void* message, int length,
                       ICommonSyncCallback* callback) override;
    void GetRawEMail(const char* folder, unsigned uid, ICommonSyncCallback* callback) override;
    void Stop() override;
    void SetUidValidity(const char* folder, unsigned validity) override;
    void FindEMail(const char* folder, const char* messageId, const char* recipient,
                   ICommonSyncCallback* callback) override;
    void TellAgain(const char* folder, const unsigned* uids, int count) override;
    void IdentifyEMail(const char* folder, const unsigned* uids, int count,
                       ICommonSyncCallback* callback) override;

private:
    using Operation = std::function<Result(Session&)>;

    Link::Task MakeTask(const std::shared_ptr<Reply>& reply, Operation operation) const;
    void Run(ICommonSyncCallback* callback, Operation operation);
    // Runs it in the open folder, with those UIDs that name mails of the server.
    void RunWithMails(const char* folder, const unsigned* uids, int count, ICommonSyncCallback* callback,
                      std::function<Result(Session&, const Uids&)> operation);
    void RunWithFolder(const char* folder, ICommonSyncCallback* callback,
                       std::function<Result(Session&, const std::string& rawName)> operation);
    // Copies or moves.
    void Transfer(const char* from, const char* to, const unsigned* uids, int count,
                  ICommonSyncCallback* callback,
                  std::function<Copied(Session&, const Uids&, const std::string& rawTarget)> operation);
    // `isDone` tells, after a connection has died, whether the server had made the change that it now
    // refuses.
    using FolderChange = std::function<void(Session&, const std::string& rawName)>;
    using FolderCheck = std::function<bool(Session&, const std::string& rawName)>;
    void ChangeFolder(const char* name, ICommonSyncCallback* callback, FolderChange change,
                      FolderCheck isDone);

    const std::shared_ptr<Account> m_account;
    const Link::Client m_isStopped = std::make_shared<std::atomic<bool>>(false);
};

} // namespace Mailwire
