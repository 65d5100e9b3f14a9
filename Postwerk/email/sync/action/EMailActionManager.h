#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <string>
#include <vector>

namespace Varnu::PluginNS {

namespace EMailNS {
struct CEMailContentBeanID;
struct CEMailFolderLinkBeanID;
} // namespace EMailNS

// Carries out what a person asks of an account's mails and folders, in the store and on the server. The
// cached objects follow through the listeners. Unknown ids are skipped. UI thread.
class CEMailActionManager : public CBaseContextObject {
public:
    using mail_ids_t = std::vector<EMailNS::CEMailContentBeanID>;
    using link_ids_t = std::vector<EMailNS::CEMailFolderLinkBeanID>;
    using CBaseContextObject::CBaseContextObject;

    void MakeEMailAsReaded(const mail_ids_t& mailIds, bool read);
    void MakeAllReaded(int folderId, unsigned endUid = 0); // with one: what has a lower UID
    void MakeStarred(const mail_ids_t& mailIds, bool starred);
    // Stars the mail that the conversation's row in the folder shows, or unstars all of them.
    void MakeStarredForGroup(int groupId, int folderId, bool starred);

    // Of a mail with several copies, the one in the source folder is meant. Where that has none, or is 0, all
    // but the one in Sent are.
    void MoveToTrash(int fromFolderId, const mail_ids_t& mailIds);
    void MoveToTypedFolder(int folderType, int fromFolderId, const mail_ids_t& mailIds);
    // Whether moving them to the archive would move any.
    bool CanBeArchived(int fromFolderId, const mail_ids_t& mailIds) const;
    void MoveToFolder(int fromFolderId, const mail_ids_t& mailIds, int toFolderId);
    void MoveToFolder(const link_ids_t& linkIds, int toFolderId);

    // Whether the mail stays on the server when it is taken out of this folder.
    bool IsLabel(const EMailNS::CEMailContentBeanID& mailId, int folderId) const;
    // Takes the mail out of this folder alone: to the trash, unless that is a label.
    void RemoveLabel(const EMailNS::CEMailContentBeanID& mailId, int folderId);

    // For good. `folderId` is the one that the person sees, or 0.
    void DeleteEMailList(const mail_ids_t& mailIds, int folderId);
    void DeleteOneEMail(const EMailNS::CEMailContentBeanID& mailId, int folderId);
    void DeleteAllIn(int folderId, unsigned endUid = 0); // as above
    void DeleteFolder(int folderId);

    // Each opens a compose window in a later turn of the UI loop.
    void Reply(int mailId);
    void ReplyAllUsingEMail(int mailId);
    void Forward(int mailId);
    void ReEdit(int mailId);
    void ReplyUsingChat(int /*mailId*/, bool) {}

    // The program doesn't call what follows.
    void TryReplyUsingChatWith(const std::string& /*address*/, bool) {}
};

// What writes the answers to an account's mails: its reply manager. UI thread.
class IEMailReplyAction {
public:
    virtual ~IEMailReplyAction() = default;

    virtual void ReplyEMail(int mailId) = 0;
    virtual void ReplyAllEMail(int mailId) = 0;
    virtual void ForwardEMail(int mailId) = 0;
    virtual void ReEditEmail(int mailId) = 0;
};

} // namespace Varnu::PluginNS
