/*
 * Carries out what a person orders for an account's mails and folders by handing it to the
 * connection, with folder ids turned into server names where needed. Signing in goes by password
 * or by OAuth, and a failed password sign-in may lead over to OAuth. Results that others must hear
 * of pass through WhileAccountRuns to the UI thread, where the store is told of new or renamed
 * folders and a notification is fired. Other results go to the caller's callback.
 */
#include "Postwerk/email/sync/connection/EMailLogic.h"

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/account/oauth/GMailoAuthWrapperAction.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/connection/IEMailSendInfo.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu {
namespace {

using namespace PluginNS;
using context_ptr = boost::shared_ptr<CEMailContext>;

// Codes for errors that arise here and not on the server: the sent folder has no name, or a
// sign-in succeeded without giving a token.
constexpr int kNoFolderName = 1;
constexpr int kNoToken = 16;

// Gets a token first, then signs in to the mail server with it. Both callers have made sure that
// there is a network manager, which is used here without a check.
void LoginByOAuth(const context_ptr& context, const result_callback_t& callback) {
    const auto network = IEMailNetworkManager::Of(context);
    const auto config = network->GetCurrentConfig();
    // Read before the person signs in and set again together with the token, so the servers stay
    // those in use now.
    const auto record = config->GetDomainInfo();
    IGMailoAuthWrapperAction::StartOAuth(config->GetAccount(), [=](const mail_result_t& result) {
        // A success without a token is turned into an error, so that the callback doesn't take it
        // for a finished sign-in.
        const auto signedIn = oauth_token_t::From(*result);
        if (!signedIn)
            return CallCopy(callback,
                            result->IsSuccess() ? CreateLocalEMailErrorInfo(kNoToken, nullptr) : result);
        if (!signedIn->uid.empty())
            network->SetOAuthName(signedIn->uid);
        // The token has to be in place before Login, which is to sign in with it.
        network->SetConfig(signedIn->name, signedIn->token, record);
        IEMailOneSolution::Of(context)->Login(callback);
    });
}

// Runs from the UI loop some time after the failed sign-in, so the network manager may be gone by
// now; the callback is told even then.
void SwitchToOAuth(const context_ptr& context, const result_callback_t& callback) {
    const auto network = IEMailNetworkManager::Of(context);
    if (!network)
        return CallCopy(callback, CreateStoppedEMailErrorInfo());
    // Comes before LoginByOAuth, which copies the record and sets it again with the token: the
    // copy should carry the OAuth id already.
    network->GetCurrentConfig()->SwitchToOAuth();
    network->RefreshConfig();
    LoginByOAuth(context, callback);
}

// A callback that goes on with the result on the UI thread, unless the account has stopped by then.
template <class Function>
result_callback_t WhileAccountRuns(const context_ptr& context, Function function) {
    // The connection is looked for when the posted work runs, not when the result comes in, as the
    // account may stop in between. Without one the function is dropped and nothing is announced.
    return [=](const mail_result_t& result) {
        PostToAccount(context, [=](CApplicationResource& services) {
            if (context->NetworkSolution<CBaseContextObject>())
                function(result, services, *context->UINotifyManager());
        });
    };
}

// Has no state besides its context: connection, services and folders are looked up anew for each
// order.
class CEMailLogic : public IEMailLogic {
public:
    using IEMailLogic::IEMailLogic;

    void StartLogin(const result_callback_t& callback) override;
    void Stop() override;

    // A mail that lies in several folders is marked in each of them, with one order to the
    // connection per folder.
    void MarkReadForGroup(const mail_list_t& mails, bool read) override {
        for (const auto& [folder, uids] : __UidsByFolder(mails))
            __Connection()->SetEMailListReaded(folder, uids, read);
    }
    void MakeStarred(const mail_list_t& mails, bool starred) override {
        for (const auto& [folder, uids] : __UidsByFolder(mails))
            __Connection()->MakeStarred(folder, uids, starred);
    }
    // The callback gets a single number, 0 for success. The result's own code goes first, and the
    // response code counts only when that is 0.
    void MoveToFolder(const std::string& fromFolder, const std::string& toFolder, const uid_list_t& uids,
                      const boost::function<void(int)>& callback) override {
        __Connection()->AsyncMoveEMailTo(fromFolder, toFolder, uids, [callback](const mail_result_t& result) {
            CallCopy(callback, result->GetCode() ? result->GetCode() : result->GetResponseCode());
        });
    }
    void DeleteEMailList(const std::string& folder, const uid_list_t& uids,
                         const result_callback_t& callback) override {
        __Connection()->DeleteEMailList(folder, uids, callback);
    }
    void GetRawEMail(int folderId, unsigned uid) override;
    void AppendSentDraft(const boost::shared_ptr<CEMailDraftItemInfo>& draft,
                         const result_callback_t& callback) override;

    void CreateEMailFolder(const std::string& name) override;
    void RenameFolder(const boost::shared_ptr<CEMailFolder>& folder, const std::string& newName) override;
    void DeleteFolder(const std::string& name, const result_callback_t& callback) override {
        __Connection()->AsyncDeleteFolder(name, callback);
    }

private:
    boost::shared_ptr<IEMailOneSolution> __Connection() const { return IEMailOneSolution::Of(GetContext()); }
    boost::shared_ptr<CEMailFolder> __FindFolder(int folderId) const;
    std::vector<std::pair<std::string, uid_list_t>> __UidsByFolder(const mail_list_t& mails) const;
};

// There are three ways. An OAuth account gets a token first; one that can't switch signs in with
// what is set; one that can tries its password and goes over to OAuth if that fails.
void CEMailLogic::StartLogin(const result_callback_t& callback) {
    const auto network = IEMailNetworkManager::Of(GetContext());
    if (network && network->GetCurrentConfig()->IsOAuth())
        return LoginByOAuth(GetContext(), callback);
    if (!network || !network->GetCurrentConfig()->CanSwitchToOAuth())
        return __Connection()->Login(callback);
    // The failure isn't passed on: the callback is called once, with how the OAuth sign-in ends.
    // The context is captured instead of this object, so the object needn't outlive the sign-in.
    __Connection()->Login([context = GetContext(), callback](const mail_result_t& result) {
        if (result->IsSuccess())
            CallCopy(callback, result);
        else
            UILoop::Post([=] { SwitchToOAuth(context, callback); });
    });
}

// Ends the work of the full-text index only; the connection isn't touched here. Without services
// or an index there is nothing to stop.
void CEMailLogic::Stop() {
    const auto services = GetContext()->AppRes();
    if (const auto index = services ? services->EMailFullTextSearchDatabase() : nullptr)
        index->Stop();
}

// Null stands for an unknown folder as well as for services that are gone, so callers need one
// check.
boost::shared_ptr<CEMailFolder> CEMailLogic::__FindFolder(int folderId) const {
    const auto services = GetContext()->AppRes();
    return services ? services->EMailFolderManager()->GetFolderByRecordId(folderId) : nullptr;
}

std::vector<std::pair<std::string, IEMailLogic::uid_list_t>>
CEMailLogic::__UidsByFolder(const mail_list_t& mails) const {
    // Collected by folder id, as one mail can have links to several folders. Mail A in folder 3 as
    // UID 10 and in folder 5 as UID 7, with mail B in folder 3 as UID 11, gives 3: 10, 11 and 5:
    // 7.
    std::map<int, uid_list_t> byId;
    for (const auto& mail : mails)
        for (const auto& link : mail->GetLinkList())
            byId[link->GetFolderId()].push_back(link->GetUID());
    std::vector<std::pair<std::string, uid_list_t>> byName;
    // UIDs of a folder that isn't found are left out without a word. The lists are moved, as byId
    // isn't used again.
    for (auto& [folderId, uids] : byId)
        if (const auto folder = __FindFolder(folderId))
            byName.emplace_back(folder->GetFolderName(), std::move(uids));
    return byName;
}

void CEMailLogic::GetRawEMail(int folderId, unsigned uid) {
    const auto folder = __FindFolder(folderId);
    if (!folder)
        return;
    const auto announce = [=](const mail_result_t& result, CApplicationResource&,
                              CEMailUINotifyManager& notify) {
        // Stays null when the request failed or brought no data. The notification is fired all the
        // same, so whoever waits for the source learns that none comes.
        boost::shared_ptr<std::string> source;
        if (CMiniComPointerT<IDllJsonData> data; result->IsSuccess() && result->GetData(data.Receive()))
            source =
                boost::make_shared<std::string>(data->GetStringData(nullptr), data->GetStringLen(nullptr));
        notify.onGetEMailRawSource.Fire(folderId, uid, source);
    };
    __Connection()->GetRawEMail(folder->GetFolderName(), uid, WhileAccountRuns(GetContext(), announce));
}

void CEMailLogic::AppendSentDraft(const boost::shared_ptr<CEMailDraftItemInfo>& draft,
                                  const result_callback_t& callback) {
    const auto services = GetContext()->AppRes();
    const auto sent = services ? services->EMailFolderManager()->GetFolderByFolderType(folder_sent) : nullptr;
    if (!sent)
        return;
    // The folder is known here but has no name to append to, so the callback gets an error at
    // once.
    if (sent->GetFolderName().empty())
        return CallCopy(callback, CreateLocalEMailErrorInfo(kNoFolderName, nullptr));
    // Putting a mail with its attachments together takes too long for this thread.
    LoopNS::CDbLoop::GetInstance()->Check().Post(
        [connection = __Connection(), folder = sent->GetFolderName(), draft, callback] {
            // Runs on the database loop. Connection and folder name were fetched before posting,
            // so the context isn't needed here. The draft is shared, not copied, so nobody should
            // change it until this is done.
            const auto message = connection->CreateSendInfo(draft);
            connection->AppendMessage(folder, message ? message->GetSendingData() : nullptr, callback);
        });
}

void CEMailLogic::CreateEMailFolder(const std::string& name) {
    // The store hears of the folder only after the server has made it, so a refused one doesn't
    // show up here. The notification goes out either way and carries the result.
    const auto done = [name](const mail_result_t& result, CApplicationResource& services,
                             CEMailUINotifyManager& notify) {
        if (result->IsSuccess())
            services.EMailSyncToDbLoop()->ASyncCreateFolder(name, "");
        notify.onEMailFolderCreated.Fire(name, result);
    };
    __Connection()->AsyncCreateFolder(name, WhileAccountRuns(GetContext(), done));
}

void CEMailLogic::RenameFolder(const boost::shared_ptr<CEMailFolder>& folder, const std::string& newName) {
    // Holds the id and the new name by value, as the answer comes after this method has returned.
    const auto done = [folderId = folder->GetRecordId(), newName](const mail_result_t& result,
                                                                  CApplicationResource& services,
                                                                  CEMailUINotifyManager& notify) {
        // The store takes the new name only once the server has; after a failure it keeps the old
        // one.
        if (result->IsSuccess())
            services.EMailSyncToDbLoop()->ASyncRenameFolder(folderId, newName, newName);
        // First, as the window that waits for this would stand over the message.
        notify.onFolderChanged.Fire(folderId, FolderRenamed);
        if (result->IsSuccess())
            return;
        // The reason may be empty; then the message is the bare title, without a line break after
        // it.
        const std::wstring reason = CCodecConvertHelper::Utf8ToUnicode(result->GetErrorInfo());
        CAppActions::Table().showError(LangUtils::GetMText("Rename Folder Failed") +
                                       (reason.empty() ? L"" : L"\n" + reason));
    };
    // The server is asked by the name that the folder still has, as nothing has been renamed here
    // yet.
    __Connection()->AsyncRenameFolder(folder->GetFolderName(), newName, WhileAccountRuns(GetContext(), done));
}

} // namespace

// The class is local to this file, so others get one only here and know it by its interface.
boost::shared_ptr<IEMailLogic> IEMailLogic::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailLogic>(context);
}

} // namespace Varnu
