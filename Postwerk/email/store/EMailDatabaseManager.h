#pragma once

#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <map>

namespace Varnu::PluginNS::EMailNS {

// Reads and writes an account's "emails.db". Once it is open, only the write loop uses it. "Create" inserts a
// copy and gives the handle of that.
class CEMailDatabaseManager : public IEMailDatabaseReadManager {
public:
    using IEMailDatabaseReadManager::IEMailDatabaseReadManager;

    // Opens the file, and makes or migrates its tables.
    void Init();
    // From any thread: it happens on the write loop, between two tasks.
    void Close() override;

    // They don't nest: a second begin does nothing, and the first commit counts.
    void BeginTransaction();
    // Throws nothing. False: the file has not taken it, and all of it is undone as by Atomically.
    bool CommitTransaction();
    void RollbackTransaction();
    // All of the work or nothing, inside a transaction or as one. When it throws, its rows, what the
    // listeners noted of them and the session's beans are gone, and the exception goes on: drop the beans
    // that you hold.
    void Atomically(const std::function<void()>& work);

    // Conversations.
    using IEMailDatabaseReadManager::QueryGroupListForFolder;
    // The page after the conversation with this priority and id; bound 0 gives the first.
    BeanListT<CEMailGroupBean> QueryGroupListForFolder(int folderId, unsigned long long bound, int groupId,
                                                       int limit);
    BeanListT<CEMailGroupBean> GetEMailGroupByRefIdList(const std::vector<std::string>& refIds);
    BeanPointerT<CEMailGroupBean> CreateEMailGroup(const CEMailGroupBean& group = {});
    // For a server with conversations of its own. A local one becomes the server's if that is new here.
    BeanPointerT<CEMailGroupBean> GetOrCreateGroupByThreadId(const std::string& threadId, int localId = 0);
    // The server's conversation with the newest of these mails. 0: none, or thousands are newer.
    int FindThreadOf(const std::vector<std::string>& messageIds);
    // A reference id stays with the first conversation that it was stored for.
    BeanPointerT<CEMailRefIdBean> GetOrCreateEMailRefId(const std::string& refId, int groupId);
    BeanPointerT<CEMailRefIdBean> CreateEMailRefId(const std::string& refId, int groupId);
    void RemoveAllGroup(); // no listener hears of it

    // Mails.
    BeanPointerT<CEMailContentBean> CreateEMailContent(const CEMailContentBean& mail);
    // One that has a link without a UID.
    BeanPointerT<CEMailContentBean> GetLocalSameEMail(const std::string& uniqueId);
    // Some of them: anybody can send any number.
    BeanListT<CEMailContentBean> GetEMailsByMessageId(const std::string& messageId, unsigned int date);
    BeanListT<CEMailContentBean> GetSentMailsByMessageId(const std::string& messageId);
    BeanPointerT<CEMailContentBean> GetEMailContentByFolderAndUID(int folderId, unsigned int uid);
    // What is no number finds nothing.
    BeanListT<CEMailContentBean> GetEMailContentByFolderAndUIDList(int folderId,
                                                                   const std::vector<std::string>& uids);
    BeanListT<CEMailContentBean> GetEMailListByGroupId(int groupId);
    BeanListT<CEMailContentBean> QueryEMailBySubject(const std::string& text, int limit);
    void RemoveAllEMail(); // no listener hears of it

    // Folders and their links.
    BeanPointerT<CEMailFolderBean> CreateFolderByName(const std::string& rawName);
    // Takes over only the count, the version and syncAll; a folder that isn't stored is inserted.
    void UpdateFolder(const CEMailFolderBean& folder);
    int GetUnseenCount(int folderId); // by the flag word; reads the whole folder
    BeanPointerT<CEMailFolderLinkBean> GetEMailLinkItem(int recordId) { return GetEMailLink(recordId); }
    BeanPointerT<CEMailFolderLinkBean> GetOrCreateLinkItem(int emailRecordId, int folderId, unsigned int uid);
    BeanPointerT<CEMailFolderLinkBean> CreateFolderLinkItem(int emailRecordId, int folderId,
                                                            unsigned int uid);
    // Appends those of the UIDs that the folder has.
    bool GetEMailIdList(int folderId, const std::vector<unsigned int>& uids,
                        std::vector<unsigned int>& found);

    // Parts.
    BeanPointerT<CEMailTextPartBean> GetOrCreateEMailTextPart(int mailId);
    BeanPointerT<CEMailTextPartBean> CreateEMailTextPart(const CEMailTextPartBean& part);
    // Former releases took a text of a rare type, such as Markdown, for nothing but a file.
    void AddRareTexts();
    // The mails whose text is still to come, the newest last.
    std::vector<int> GetMailsWithoutText();
    BeanPointerT<CEMailAttachmentPartBean> GetAttachmentPart(const std::string& key);
    BeanListT<CEMailAttachmentPartBean> GetInvitations();
    BeanPointerT<CEMailAttachmentPartBean> GetOrCreateAttachmentPart(const std::string& key, int beanType,
                                                                     int mailId);
    BeanPointerT<CEMailAttachmentPartBean> CreateAttachmentPart(const CEMailAttachmentPartBean& part);
    int GetNotInlineAttachmentCount(int mailId);

    // Drafts and accounts.
    BeanPointerT<CEMailDraftBean> GetOrCreateEmailDraft(const std::string& guid);
    void CreateEmailDraft(const CEMailDraftBean& draft);
    BeanPointerT<DraftAttachmentBean> CreateDraftAttachment(const DraftAttachmentBean& attachment);
    BeanPointerT<DraftAttachmentBean> GetEmailDraftAttachment(int recordId);
    BeanPointerT<CEMailAccountBean> GetOrCreateAccount(const std::string& address);

    // Addresses and their categories.
    BeanPointerT<CEMailPureAddressBean>
    GetOrCreatePureEMailAddress(const std::string& address); // case counts
    // Writes the name and what counts its mails. These have no index, so it costs a third of an Update.
    void UpdateStatistics(CEMailPureAddressBean& address);
    BeanPointerT<CEMailAddressLinkBean> CreateAddressLink(const CEMailAddressLinkBean& link);
    BeanPointerT<CEMailAddressLinkBean> FindAddressLink(const CEMailAddressLinkBean& link);
    BeanListT<CEMailAddressLinkBean> GetAddressLinkForType(int mailId, int linkType);
    BeanPointerT<CEMailContactGroupBean> CreateContactGroup(const CEMailContactGroupBean& group);
    // Outside the trash. A mail counts once for each folder; the latest has the highest server date.
    int GetUnseenCountForFrom(int addressId);
    BeanPointerT<CEMailContentBean> GetLatestEmailForAddress(int addressId);

    // What a person has done and the server hasn't confirmed; email/sync/action/ActionJournal.h keeps it.
    // One that has nothing left to do is forgotten.
    void SavePendingAction(const CPendingActionBean& action);
    void ForgetPendingAction(int recordId);
    // Those of mails that leave the folder, change in it or come to it.
    BeanListT<CPendingActionBean> GetPendingActions(int folderId);
    BeanListT<CPendingActionBean> GetPendingActions(const std::vector<int>& recordIds);
    BeanListT<CPendingActionBean> GetPendingActionsOfMail(int mailId);
    BeanPointerT<CPendingActionBean> GetPendingAction(int folderId, unsigned int uid);
    // Those stored since then that may be the mail of such a note.
    BeanListT<CEMailContentBean> GetEMailsByKey(const std::string& mailKey, unsigned int date, int since);
    // The first behind that one that the server can be asked for, and others of the same folder. Behind the
    // newest comes the oldest.
    BeanListT<CPendingActionBean> GetNextPendingActions(int limit, int afterId);
    // Of mails that were sent or moved there, and that no synchronisation has brought yet.
    BeanListT<CEMailFolderLinkBean> GetLinksWithoutUid(int folderId);
    // The mail that a person has moved there and whose UID isn't known yet, of several that look like it
    // rather the awaited one. The date tells them only without a Message-ID.
    BeanPointerT<CEMailContentBean> GetMovedEMail(int folderId, const std::string& messageId,
                                                  const std::string& subject, unsigned int date,
                                                  int awaitedId);

    // For the listeners, which ask once for a whole batch.
    struct mail_priority_t {
        unsigned long long own = 0;
        std::optional<unsigned long long> ofGroup;
    };
    std::map<int, mail_priority_t> GetPriorities(const id_set_t& mailIds);
    // The priorities of these conversations, by the folders that hold their mails.
    std::map<int, std::set<std::uint64_t>> GetGroupPrioritiesByFolder(const id_set_t& groupIds);
    id_set_t GetSenderIds(const id_set_t& mailIds);

private:
    void __Commit();
    void __InSavepoint(const std::function<void()>& work);
    void __ForgetSince(std::uint64_t mark);

    bool m_inTransaction = false;
    std::uint64_t m_markAtBegin = 0;
};

} // namespace Varnu::PluginNS::EMailNS
