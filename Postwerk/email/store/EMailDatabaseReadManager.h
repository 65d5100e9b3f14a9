#pragma once

#include "Postwerk/email/store/ConversationPlace.h"
#include "Postwerk/email/store/EMailDatabase.h"
#include "Postwerk/email/store/Writing.h"
#include "Postwerk/email/store/bean/EMailAccountBeans.h"
#include "Postwerk/email/store/bean/EMailAddressBeans.h"
#include "Postwerk/email/store/bean/EMailContentBean.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"
#include "Postwerk/email/store/bean/EMailFolderBean.h"
#include "Postwerk/email/store/bean/EMailFolderLinkBean.h"
#include "Postwerk/email/store/bean/EMailGroupBean.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/email/store/bean/PendingActionBean.h"

#include <functional>
#include <optional>
#include <set>
#include <tuple>
#include <unordered_map>

namespace Varnu::PluginNS::EMailNS {

// Reads an account's "emails.db" through a connection of its own; the account's instance belongs to the UI
// thread. Failures throw CDatabaseError. A handle isn't valid when nothing was found; a negative limit is
// none; "latest" means the highest display priority.
class IEMailDatabaseReadManager : public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailDatabaseReadManager>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    explicit IEMailDatabaseReadManager(const boost::shared_ptr<CEMailContext>& context);

    // After the write instance, which makes the tables.
    void InitForRead();
    // In its place, when a database of the account could not be opened.
    void InitAfterFailure();
    virtual void Close();

    // Conversations, the latest first.
    BeanPointerT<CEMailGroupBean> QueryEMailGroupById(int groupId);
    BeanListT<CEMailGroupBean> QueryGroupListForFolder(int folderId, int limit = -1);
    BeanListT<CEMailGroupBean> GetGroupListByIdList(const std::vector<std::string>& groupIds);
    BeanListT<CEMailGroupBean> GetGroupListByContentIdList(const std::vector<std::string>& contentIds);
    // All with an unread mail of a VIP, whatever the second argument.
    BeanListT<CEMailGroupBean> QueryGroupListForVIPUnread(int folderId, int);
    // Those with another mail than that; hidden senders in other categories don't count.
    BeanListT<CEMailGroupBean> QueryGroupListForCustomized(int folderId, int limit);
    // The places of those that lie in the folder, among the next `count` of all conversations below `last`,
    // which moves on and is nothing at the end.
    conversation_places_t GetPlacesInFolder(int folderId, std::optional<conversation_place_t>& last,
                                            int count);
    // In folder 0 lies all mail.
    conversation_places_t GetPlaces(const id_set_t& groupIds, int folderId = 0);
    id_set_t GetGroupIdsOfMails(const std::vector<std::string>& contentIds);
    // Ids of those that have mails in the folder, all of which are among these.
    id_set_t GetGroupsWithin(const std::vector<int>& mailIds, int folderId);
    // Ids of the starred ones.
    std::vector<int> QueryEMailFavList(int limit);
    // Ids, by their latest unread mail in the folder, and by their latest mail from the category's senders.
    std::vector<int> GetUnseenGroupList(int folderId, int limit);
    std::vector<int> GetContactGroupThreadList(int categoryId, int limit);
    // Ids of those with an unread mail from these senders in the folder.
    id_set_t GetUnreadGroupsFrom(const id_set_t& senderIds, int folderId);
    BeanPointerT<CEMailRefIdBean> GetEMailByRefId(const std::string& refId);
    BeanListT<CEMailRefIdBean> GetRefIdList(int groupId);

    // Mails; lists have the latest first.
    BeanPointerT<CEMailContentBean> GetEMailContent(int contentId);
    BeanPointerT<CEMailContentBean> GetEMailByUniqueId(const std::string& uniqueId);
    BeanListT<CEMailContentBean> GetEMailContentList(const id_set_t& ids);
    BeanListT<CEMailContentBean> GetEMailListByGroupIdList(const id_set_t& groupIds);
    BeanListT<CEMailContentBean> GetAllUnreadEMails();
    BeanListT<CEMailContentBean> QueryEmailsByMeetingId(const std::string& meetingId); // in no order
    int CountEMails();
    // Of all mails, and of those whose text has come. Both read the whole table.
    std::vector<int> GetAllEMailIds();
    id_set_t GetEMailIdsWithSummary();
    id_set_t GetEMailIdListByGroupId(int groupId);
    id_set_t GetUnreadEMails(int folderId);
    id_set_t GetEMailIdsInFolder(int folderId);
    // Of these conversations. In folder 0 lies all mail.
    std::vector<int> GetEMailIdsInFolder(const std::vector<int>& groupIds, int folderId);
    bool HasUnread(const std::vector<int>& ids);
    // Where all of these lie, and nowhere else, or 0.
    int GetOnlyFolder(const std::vector<int>& ids);
    // The n with the newest header date in the inbox, and in the Sent folder.
    id_set_t QueryLatestNInboxList(int n);
    id_set_t QueryLatestNDraftList(int n);

    // The latest mails from these addresses or from the account to them, outside the trash.
    id_set_t QueryEMailConversation(const id_set_t& addressIds, int limit);
    id_set_t QueryEMailConversationFromAndToStar(const id_set_t& addressIds, int limit);
    id_set_t QueryEMailConversationFromAndToUnread(const id_set_t& addressIds, int limit);
    id_set_t QueryEMailConversationFromAllUnread(const id_set_t& addressIds);
    id_set_t GetFromEmailsByAddress(int addressId);

    // Folders and their links.
    BeanListT<CEMailFolderBean> GetFolderList();
    BeanPointerT<CEMailFolderBean> GetFolder(int recordId);
    int GetFolderUnseenCount(int folderId);
    int GetEMailLinkCountByFolder(int folderId);
    BeanPointerT<CEMailFolderLinkBean> GetEMailLink(int recordId);
    BeanListT<CEMailFolderLinkBean> GetEMailLinkList(int emailRecordId);
    BeanListT<CEMailFolderLinkBean> GetEMailLinkListByEmailIdList(const id_set_t& ids);
    BeanPointerT<CEMailFolderLinkBean> GetEMailLinkByFolderAndEMailId(int folderId, int emailRecordId);
    BeanPointerT<CEMailFolderLinkBean> QueryEMailLinkItemByFolderAndUID(int folderId, unsigned int uid);
    // These two leave out links without a UID. The range ends before maxUid, or with 0 never.
    BeanPointerT<CEMailFolderLinkBean> GetEMailByUniqueIdAndFolder(int folderId, const std::string& uniqueId);
    BeanListT<CEMailFolderLinkBean> QueryEMailFolderLinkList(int folderId, unsigned int fromUid,
                                                             unsigned int maxUid);

    // Parts.
    BeanPointerT<CEMailTextPartBean> GetEMailTextPart(int mailId);
    BeanListT<CEMailTextPartBean> GetBatchEMailTextPart(const id_set_t& mailIds);
    BeanListT<CEMailAttachmentPartBean> QueryEMailPartList(int mailId); // in stored order
    BeanListT<CEMailAttachmentPartBean> QueryEMailPartListByKeyList(const std::set<std::string>& keys);
    std::set<std::string> QueryEMailPartListByEmailIdList(const id_set_t& mailIds); // their keys
    BeanPointerT<CEMailAttachmentPartBean> GetAttachmentPartListByLocalPath(const std::string& path);
    // The attachments of the latest mails, by a text to look for and file extensions; either may be empty.
    BeanListT<CEMailAttachmentPartBean>
    QueryPartListForShow(int limit, const std::tuple<std::string, std::vector<std::string>>& filter);

    // What a person has done to mails and the server doesn't know of yet.
    int CountPendingActions();

    // Drafts. Listed and counted are those that are ready, the newest first.
    BeanPointerT<CEMailDraftBean> GetEmailDraft(const std::string& guid);
    void QueryDraftList(BeanListT<CEMailDraftBean>& appendTo);
    BeanListT<CEMailDraftBean> QueryDraftListOfType(int type); // those that are listed
    BeanListT<CEMailDraftBean> QuerySentDraftList(); // sent, and not yet known to be in the server's Sent
    int GetDraftCount();
    int GetSendErrorCount();
    BeanListT<DraftAttachmentBean> GetAttachmentList(const std::string& guid);

    // Addresses and their categories.
    BeanPointerT<CEMailPureAddressBean> GetPureEMailAddress(int addressId);
    BeanListT<CEMailPureAddressBean> GetPureEMailAddressList(const id_set_t& addressIds);
    BeanListT<CEMailPureAddressBean> QueryEmailAddressAll();
    BeanListT<CEMailPureAddressBean> QueryAddressListForContactGroup(int groupId, int);
    id_set_t GetAddressIdListAfter(int createDate);
    // Those that have written and were written to.
    id_set_t GetInteractedAddressId();
    // Of these, the ones that only mail in Spam has named.
    id_set_t GetAddressIdsOfSpam(const id_set_t& addressIds);
    // To whom the latest of the account's own mails went, by address id.
    std::unordered_map<int, writing_t> GetWritings(int mailLimit);
    // When the account last wrote one mail to all of them; 0 for never.
    unsigned int GetLastWrittenToAll(const id_set_t& addressIds);
    BeanListT<CEMailAddressLinkBean> GetAddressLinkList(const id_set_t& addressIds, int mailId);
    BeanListT<CEMailContactGroupBean> GetContactGroupList();
    BeanPointerT<CEMailContactGroupBean> GetContactGroup(int groupType);
    BeanPointerT<CEMailContactGroupBean> GetContactGroupById(int groupId);
    // Both ends belong to the period. The busiest correspondent comes first.
    std::vector<contact_report_single> GetContactReportList(unsigned int startTime, unsigned int endTime);

    // 0 when the account has none. Any thread.
    int GetTrashFolderId();

protected:
    // Opens the file and makes the beans known; what follows runs before any other account opens its file.
    void __Open(const std::function<void()>& then);

    CEMailDatabase m_database;

private:
    void __InitModule();
};

} // namespace Varnu::PluginNS::EMailNS
