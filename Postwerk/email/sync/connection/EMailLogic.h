#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/sync/connection/ResultCallback.h"

#include <string>
#include <vector>

namespace Varnu {

namespace PluginNS {
class CEMailDraftItemInfo;
class CEMailFolder;
class CEMailInfo;
} // namespace PluginNS

// Signing in, and the server's side of what the person does to mails and folders. What reads mails or folders
// belongs on the UI thread; callbacks come on any thread.
class IEMailLogic : public CBaseContextObject {
public:
    using mail_list_t = std::vector<boost::shared_ptr<PluginNS::CEMailInfo>>;
    using uid_list_t = std::vector<unsigned>;

    static boost::shared_ptr<IEMailLogic> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // With the password or by OAuth, as the network manager is configured. The callback comes once.
    virtual void StartLogin(const result_callback_t& callback) = 0;
    virtual void Stop() = 0;

    // Fires onGetEMailRawSource, without a source when the server gives none.
    virtual void GetRawEMail(int folderId, unsigned uid) = 0;
    // Does nothing, and doesn't call back, for an account without a Sent folder.
    virtual void AppendSentDraft(const boost::shared_ptr<PluginNS::CEMailDraftItemInfo>& draft,
                                 const result_callback_t& callback) = 0;

    // Fires onEMailFolderCreated, also for a failure.
    virtual void CreateEMailFolder(const std::string& name) = 0;
    // Fires onFolderChanged, also for a failure, which it shows.
    virtual void RenameFolder(const boost::shared_ptr<PluginNS::CEMailFolder>& folder,
                              const std::string& newName) = 0;
    virtual void DeleteFolder(const std::string& name, const result_callback_t& callback) = 0;

    // Nothing has to be done for these.
    void CheckAndLogin() {}
    void InitPostwerkEnv(const boost::function<void(int, bool)>&) {}
    void Reset() {}
    void DeleteRawOneEMail(int /*folderId*/, unsigned /*uid*/) {}
    void MoveRawOneToFolder(int /*fromFolderId*/, int /*toFolderId*/, unsigned /*uid*/) {}

    // The program doesn't call what follows: what the person does goes by CActionDelivery.
    virtual void MakeStarred(const mail_list_t& mails, bool starred) = 0;
    // The callback gets 0 for a success.
    virtual void MoveToFolder(const std::string& fromFolder, const std::string& toFolder,
                              const uid_list_t& uids, const boost::function<void(int)>& callback) = 0;
    virtual void DeleteEMailList(const std::string& folder, const uid_list_t& uids,
                                 const result_callback_t& callback) = 0;
    virtual void MarkReadForGroup(const mail_list_t& mails, bool read) = 0;
};

} // namespace Varnu
