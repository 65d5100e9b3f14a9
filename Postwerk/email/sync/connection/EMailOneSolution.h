#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/sync/connection/ResultCallback.h"

#include <string>
#include <vector>

struct IEMailFolderSync;
struct IFolderSyncPolicy;

namespace json11 {
class Json;
}

namespace Varnu {

namespace PluginNS {
class CEMailDraftItemInfo;
class IEMailSendInfo;
} // namespace PluginNS

// A part of a mail on the server.
struct downloadPartInfo_t {
    std::string folder;
    unsigned uid = 0;
    std::string partId;
    int encoding = 0; // an index into kEncodingArray
    std::string charset;
    bool passCharset = false;
};

// One account's way to its mail servers. Any thread; no call waits. Every result callback is called exactly
// once: on a thread of the mail layer or, with a failure after Stop, at once. Empty callbacks are allowed.
class IEMailOneSolution : public CBaseContextObject {
public:
    using uid_list_t = std::vector<unsigned>;
    using progress_callback_t = boost::function<void(int bytesSinceLastCall)>;
    // The code is 0 for a success; otherwise the data is null.
    using download_callback_t = boost::function<void(int code, boost::shared_ptr<std::string> data)>;
    using draft_ptr = boost::shared_ptr<PluginNS::CEMailDraftItemInfo>;
    using send_info_ptr = boost::shared_ptr<PluginNS::IEMailSendInfo>;

    static boost::shared_ptr<IEMailOneSolution> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    // The account's connection. Never null: that of an account which has stopped fails every request.
    static boost::shared_ptr<IEMailOneSolution> Of(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    virtual void Stop() = 0;
    virtual void SetConfig(const json11::Json& config) = 0;
    // This server gets no password in clear, whatever it offers.
    virtual void ExpectSecureLine(const std::string& server) = 0;
    // The callback tells of new mail in the inbox.
    virtual void InstallCheck(const boost::function<void(int)>& callback) = 0;
    virtual void DownloadText(const downloadPartInfo_t& part, const download_callback_t& callback) = 0;
    virtual void DownloadPart(const downloadPartInfo_t& part, const progress_callback_t& progress,
                              const download_callback_t& callback) = 0;
    // Signs in at once unless it is signed in, and asks for what the server has refused before. UI thread.
    virtual void TryAgain() = 0;
    // Ends the requests that are under way, and signs in.
    virtual void Login(const result_callback_t& callback) = 0;
    // `out` stays as it is after Stop.
    virtual void CreateSyncFolder(const std::string& folder, IFolderSyncPolicy* policy,
                                  IEMailFolderSync** out) = 0;
    // What numbering the folder's stored UIDs belong to (0: unknown). While the server has another, commands
    // for them are refused. A synchronisation keeps it up to date.
    virtual void SetUidValidity(const std::string& folder, unsigned validity) = 0;
    // The next comparison of the folder tells their marks, or that they are gone, also if it did so before.
    virtual void TellAgain(const std::string& folder, const uid_list_t& uids) = 0;

    virtual void AsyncListFolder(const result_callback_t& callback) = 0;
    virtual void AsyncCreateFolder(const std::string& name, const result_callback_t& callback) = 0;
    // How many mails the folder holds; -1 when the server can't be asked, -2 when it refuses to tell. Mail
    // that comes later has the UID `uidNext` or a higher one.
    virtual void AsyncCountEMail(const std::string& folder,
                                 const boost::function<void(int count, unsigned uidNext)>& callback) = 0;
    virtual void AsyncDeleteFolder(const std::string& name, const result_callback_t& callback) = 0;
    virtual void AsyncRenameFolder(const std::string& oldName, const std::string& newName,
                                   const result_callback_t& callback) = 0;

    virtual void AsyncDeleteEMail(const std::string& folder, const uid_list_t& uids,
                                  const result_callback_t& callback) = 0;
    virtual void AsyncMoveEMailTo(const std::string& from, const std::string& to, const uid_list_t& uids,
                                  const result_callback_t& callback) = 0;
    // Operation 1 adds and 2 removes; flag 1 is "seen" and 4 the star.
    virtual void AsyncDoEMailFlag(const std::string& folder, const uid_list_t& uids, int operation, int flag,
                                  const result_callback_t& callback) = 0;
    void SetEMailListReaded(const std::string& folder, const uid_list_t& uids, bool read) {
        AsyncDoEMailFlag(folder, uids, read ? 1 : 2, 1, {});
    }
    void MakeStarred(const std::string& folder, const uid_list_t& uids, bool starred) {
        AsyncDoEMailFlag(folder, uids, starred ? 1 : 2, 4, {});
    }
    void DeleteEMailList(const std::string& folder, const uid_list_t& uids,
                         const result_callback_t& callback) {
        AsyncDeleteEMail(folder, uids, callback);
    }
    virtual void AppendMessage(const std::string& folder,
                               const boost::shared_ptr<std::vector<unsigned char>>& message,
                               const result_callback_t& callback) = 0;
    // Whether the server says that the folder holds a mail with this Message-ID, and to this recipient unless
    // that is empty.
    virtual void AsyncFindEMail(const std::string& folder, const std::string& messageId,
                                const std::string& recipient,
                                const boost::function<void(bool isThere)>& callback) = 0;
    // The data lists those that are there, as IEMailContent reads them, with date, Message-ID and subject.
    virtual void AsyncIdentifyEMail(const std::string& folder, const uid_list_t& uids,
                                    const result_callback_t& callback) = 0;
    virtual void GetRawEMail(const std::string& folder, unsigned uid, const result_callback_t& callback) = 0;

    virtual send_info_ptr CreateSendInfo(const draft_ptr& draft) = 0; // null on failure
    virtual void AsyncSend(const send_info_ptr& message, const result_callback_t& callback,
                           const progress_callback_t& progress) = 0;
    // Renews the token of an OAuth account first.
    virtual void AsyncSend(const draft_ptr& draft, const result_callback_t& callback,
                           const progress_callback_t& progress) = 0;

    // The program doesn't call what follows.
    virtual void AsyncCopyEMailTo(const std::string& from, const std::string& to, const uid_list_t& uids,
                                  const result_callback_t& callback) = 0;
};

} // namespace Varnu
