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
    void MakeStarred(const mail_ids_t& mailIds, bool starred);
    // Stars the conversation's first mail, or unstars all of them.
    void MakeStarredForGroup(int groupId, int, bool starred);

    // A mail that doesn't lie in the source folder, which may be 0, is taken out of all of its folders.
    void MoveToTrash(int fromFolderId, const mail_ids_t& mailIds);
    void MoveToTypedFolder(int folderType, int fromFolderId, const mail_ids_t& mailIds);
    void MoveToFolder(int fromFolderId, const mail_ids_t& mailIds, int toFolderId);
    void MoveToFolder(const link_ids_t& linkIds, int toFolderId);

    // For good, from every folder. `folderId` is the one that the person sees.
    void DeleteEMailList(const mail_ids_t& mailIds, int folderId);
    void DeleteOneEMail(const EMailNS::CEMailContentBeanID& mailId, int folderId);
    void DeleteFolder(int folderId);

    // Each opens a compose window in a later turn of the UI loop.
    void Reply(int mailId);
    void ReplyAllUsingEMail(int mailId);
    void Forward(int mailId);
    void ReEdit(int mailId);
    void ReplyUsingChat(int /*mailId*/, bool) {}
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
