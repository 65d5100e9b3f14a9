/*
 * Passes an account's requests to the mail layer and brings the answers back as plain function
 * callbacks. Most requests go through __Ask to one shared client, which the first of them creates;
 * sending creates its own sender instead. Results of signing in travel from the layer to
 * m_recovery on the UI thread, which can ask for a new connection through __Reconnect or renew an
 * OAuth token before a mail is sent. Start has to come first, and Stop takes the layer's objects
 * away, after which requests with a callback are answered with a "stopped" error.
 */
#include "Postwerk/email/sync/connection/EMailOneSolution.h"

#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/account/oauth/GMailoAuthWrapperAction.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/protocol/EMailUtils.h"
#include "Postwerk/email/sync/connection/CallbackAdapters.h"
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/connection/IEMailSendInfo.h"
#include "Postwerk/email/sync/connection/SignInRecovery.h"
#include "kernel/Extcore.h"
#include "platform/mailwire/Solution.h"

#include <boost/algorithm/string/predicate.hpp>

#include <mutex>

namespace Varnu {
namespace {

using namespace PluginNS;

int Count(const auto& list) {
    return static_cast<int>(list.size());
}

// Until Start, and after Stop, it has no solution and fails every request.
class EMailOneSolutionImpl : public IEMailOneSolution,
                             public boost::enable_shared_from_this<EMailOneSolutionImpl> {
public:
    using IEMailOneSolution::IEMailOneSolution;

    void Start();
    void Stop() override;
    void SetConfig(const json11::Json& config) override;
    void ExpectSecureLine(const std::string& server) override {
        if (const auto solution = __Get(m_solution))
            solution->ExpectSecureLine(server.c_str());
    }
    void InstallCheck(const boost::function<void(int)>& callback) override;
    void TryAgain() override {
        // There is no recovery if Start hasn't run or couldn't create the solution.
        if (m_recovery)
            m_recovery->TryAgain();
    }
    void Login(const result_callback_t& callback) override;

    void DownloadText(const downloadPartInfo_t& part, const download_callback_t& callback) override {
        // The null progress also tells __Download that this is text and not an attachment.
        __Download(part, callback, nullptr);
    }
    void DownloadPart(const downloadPartInfo_t& part, const progress_callback_t& progress,
                      const download_callback_t& callback) override {
        // The adapter exists even if the caller's progress function is empty, so such a part still
        // counts as an attachment.
        __Download(part, callback, new CommonProgressCallbackImpl(progress));
    }
    void CreateSyncFolder(const std::string& folder, IFolderSyncPolicy* policy,
                          IEMailFolderSync** out) override {
        // Without a client, out is left untouched, so the caller can't rely on it being written.
        if (const auto client = __GetClient())
            client->CreateSyncFolder(folder.c_str(), policy, out);
    }
    void SetUidValidity(const std::string& folder, unsigned validity) override {
        if (const auto client = __GetClient())
            client->SetUidValidity(folder.c_str(), validity);
    }
    void TellAgain(const std::string& folder, const uid_list_t& uids) override {
        if (const auto client = __GetClient())
            client->TellAgain(folder.c_str(), uids.data(), Count(uids));
    }

    void AsyncListFolder(const result_callback_t& callback) override {
        __Ask(callback, &IEMailLib::ListFolder);
    }
    void AsyncCreateFolder(const std::string& name, const result_callback_t& callback) override {
        __Ask(callback, &IEMailLib::CreateFolder, name.c_str());
    }
    void AsyncCountEMail(const std::string& folder,
                         const boost::function<void(int, unsigned)>& callback) override {
        // Turns the answer into two numbers. A folder with 12 mails whose next UID is 345 gives
        // (12, 345). A network error gives (-1, 0), and any other failure, including a success
        // without data, gives (-2, 0), so a negative count must be checked before use.
        const auto answer = [callback](const mail_result_t& result) {
            CMiniComPointerT<IDllJsonData> data;
            // UIDs are unsigned 32-bit numbers, so the cast turns a value that arrives negative
            // into the large one with the same bits: -2 becomes 4294967294.
            if (result->IsSuccess() && result->GetData(data.Receive()))
                CallCopy(callback, data->GetInt32("count"), static_cast<unsigned>(data->GetInt32("uidnext")));
            else
                CallCopy(callback, result->IsNetworkError() ? -1 : -2, 0u);
        };
        __Ask(answer, &IEMailLib::CountEMail, folder.c_str());
    }
    void AsyncDeleteFolder(const std::string& name, const result_callback_t& callback) override {
        __Ask(callback, &IEMailLib::DeleteFolder, name.c_str());
    }
    void AsyncRenameFolder(const std::string& oldName, const std::string& newName,
                           const result_callback_t& callback) override {
        __Ask(callback, &IEMailLib::RenameFolder, oldName.c_str(), newName.c_str());
    }
    void AsyncDeleteEMail(const std::string& folder, const uid_list_t& uids,
                          const result_callback_t& callback) override {
        __Ask(callback, &IEMailLib::DeleteEMail, folder.c_str(), uids.data(), Count(uids));
    }
    void AsyncCopyEMailTo(const std::string& from, const std::string& to, const uid_list_t& uids,
                          const result_callback_t& callback) override {
        __Ask(callback, &IEMailLib::CopyEMailTo, from.c_str(), to.c_str(), uids.data(), Count(uids));
    }
    void AsyncMoveEMailTo(const std::string& from, const std::string& to, const uid_list_t& uids,
                          const result_callback_t& callback) override {
        __Ask(callback, &IEMailLib::MoveEMailTo, from.c_str(), to.c_str(), uids.data(), Count(uids));
    }
    void AsyncDoEMailFlag(const std::string& folder, const uid_list_t& uids, int operation, int flag,
                          const result_callback_t& callback) override {
        __Ask(callback, &IEMailLib::DoEMailFlag, folder.c_str(), uids.data(), Count(uids), operation, flag);
    }
    void AppendMessage(const std::string& folder,
                       const boost::shared_ptr<std::vector<unsigned char>>& message,
                       const result_callback_t& callback) override {
        // Only a missing message is refused here; an empty one goes to the layer with a length of
        // 0.
        if (!message)
            return CallCopy(callback, CreateStoppedEMailErrorInfo());
        __Ask(callback, &IEMailLib::AppendMessage, folder.c_str(), message->data(), Count(*message));
    }
    void AsyncFindEMail(const std::string& folder, const std::string& messageId, const std::string& recipient,
                        const boost::function<void(bool)>& callback) override {
        const auto answer = [callback](const mail_result_t& result) {
            CMiniComPointerT<IDllJsonData> data;
            // A failed request gives false just like a mail that wasn't found, so false is no
            // proof that the mail is absent from the folder.
            CallCopy(callback,
                     result->IsSuccess() && result->GetData(data.Receive()) && data->GetInt32("known") != 0);
        };
        __Ask(answer, &IEMailLib::FindEMail, folder.c_str(), messageId.c_str(), recipient.c_str());
    }
    void AsyncIdentifyEMail(const std::string& folder, const uid_list_t& uids,
                            const result_callback_t& callback) override {
        __Ask(callback, &IEMailLib::IdentifyEMail, folder.c_str(), uids.data(), Count(uids));
    }
    void GetRawEMail(const std::string& folder, unsigned uid, const result_callback_t& callback) override {
        __Ask(callback, &IEMailLib::GetRawEMail, folder.c_str(), uid);
    }

    send_info_ptr CreateSendInfo(const draft_ptr& draft) override;
    void AsyncSend(const send_info_ptr& message, const result_callback_t& callback,
                   const progress_callback_t& progress) override;
    void AsyncSend(const draft_ptr& draft, const result_callback_t& callback,
                   const progress_callback_t& progress) override;

private:
    // The mail layer is called outside the lock: its callbacks may come back here.
    template <class Member>
    Member __Get(const Member& member) {
        // The returned copy holds its own reference, so the object stays alive for the caller even
        // if Stop clears the member meanwhile.
        const std::lock_guard lock(m_mutex);
        return member;
    }
    // Returns the former value, so that of several threads exactly one receives a given object and
    // has to stop it. The type_identity_t keeps the second argument out of the deduction, which
    // lets callers pass nullptr.
    template <class Member>
    Member __Exchange(Member& member, const std::type_identity_t<Member>& value) {
        const std::lock_guard lock(m_mutex);
        return std::exchange(member, value);
    }
    // Calls a client's method with the given arguments and the wrapped callback last: for
    // CreateFolder this becomes client->CreateFolder(name, callback object). Without a client the
    // callback gets the "stopped" error, so the caller isn't left waiting. The args may be
    // pointers into the caller's strings and lists, and stay valid only as long as those do.
    template <class Operation, class... Args>
    void __Ask(const result_callback_t& callback, Operation operation, Args... args) {
        if (const auto client = __GetClient())
            (client.Get()->*operation)(args..., new CommonSyncCallbackImpl(callback));
        else
            CallCopy(callback, CreateStoppedEMailErrorInfo());
    }
    CMiniComPointerT<IEMailLib> __GetClient();
    CMiniComPointerT<IEMailSenderLib> __CreateSender();
    void __Download(const downloadPartInfo_t& part, const download_callback_t& callback,
                    const CMiniComPointerT<ICommonProgressCallback>& progress);
    void __SendWithToken(const send_info_ptr& message, const std::string& refused,
                         const result_callback_t& callback, const progress_callback_t& progress);
    void __Reconnect();

    // Set in Start, before CreateOne gives the object to anyone, and not changed afterwards, so it
    // is read without the lock.
    boost::shared_ptr<CSignInRecovery> m_recovery;
    std::mutex m_mutex; // for what follows
    CMiniComPointerT<IEMailSolution> m_solution;
    CMiniComPointerT<IEMailLib> m_client; // made by the first request
    // At most one is kept; InstallCheck stops the former one when it puts in another.
    CMiniComPointerT<IEMailChecker> m_checker;
    // The last settings received, kept even without a solution. SetConfig compares against them,
    // and AsyncSend reads the kind of sign-in from them.
    json11::Json m_config;
};

// Can't be part of the constructor: weak_from_this gives an empty pointer until a shared pointer
// owns the object, and the recovery could then never reconnect. If the component is missing, the
// object stays as if it had not been started.
void EMailOneSolutionImpl::Start() {
    m_solution = ExtcoreNS::CreateComponent<IEMailSolution>("com.zorvan.email.solution");
    if (!m_solution)
        return;
    m_recovery = boost::make_shared<CSignInRecovery>(
        GetContext(), BindWeak(weak_from_this(), &EMailOneSolutionImpl::__Reconnect));
    // This object owns the solution and the solution holds the callbacks, so they get weak
    // pointers; shared ones could keep the account and its recovery alive after their owners let
    // go.
    const boost::weak_ptr<CSignInRecovery> recovery = m_recovery;
    const boost::weak_ptr<CEMailContext> account = GetContext();
    // The callbacks are in place before the solution starts, so that no early result is lost.
    m_solution->SetAuthCallback(new EMailAuthCallbackImpl(
        [recovery] { UILoop::Post(BindWeak(recovery, &CSignInRecovery::OnAuthed)); },
        [recovery, account](const mail_result_t& error) {
            // Until an account is listed, the login form deals with its failures.
            if (const auto context = account.lock(); context && context->GetContextId() != 0)
                UILoop::Post(BindWeak(recovery, &CSignInRecovery::OnAuthError, error));
        },
        [account](const std::string& server) {
            // Unlike the two callbacks above, this one does its work on the thread that the layer
            // calls on.
            const auto context = account.lock();
            if (const auto identity = context ? context->EMailAccountManager() : nullptr)
                identity->KeepSecureServer(server);
        }));
    m_solution->Start();
}

// Client and checker are stopped before the solution they came from. A second call gets only null
// pointers and does nothing.
void EMailOneSolutionImpl::Stop() {
    // Once the solution is gone, nobody makes a new client or checker.
    const auto solution = __Exchange(m_solution, nullptr);
    if (const auto client = __Exchange(m_client, nullptr))
        client->Stop();
    if (const auto checker = __Exchange(m_checker, nullptr))
        checker->Stop();
    if (solution)
        solution->Stop();
}

void EMailOneSolutionImpl::SetConfig(const json11::Json& config) {
    // The layer ignores what it has already; but a password that was refused may be right by now.
    if (__Exchange(m_config, config) == config)
        __Reconnect();
    else if (const auto solution = __Get(m_solution))
        solution->SetConfig(config.dump().c_str());
}

// Also called by the recovery, through the weak binding made in Start.
void EMailOneSolutionImpl::__Reconnect() {
    if (const auto solution = __Get(m_solution))
        solution->Reconnect();
}

void EMailOneSolutionImpl::InstallCheck(const boost::function<void(int)>& callback) {
    CMiniComPointerT<IEMailChecker> checker;
    if (const auto solution = __Get(m_solution))
        solution->CreateChecker(checker.Receive());
    // If the layer gives no checker, the former one keeps running.
    if (!checker)
        return;
    // The former checker stops before the new one starts, so the same mail isn't reported by both.
    // The callback is set before Start for the same reason as in the solution: a report could come
    // at once.
    if (const auto former = __Exchange(m_checker, checker))
        former->Stop();
    checker->SetCallback(new EMailCheckCallbackImpl(callback));
    checker->Start();
}

void EMailOneSolutionImpl::Login(const result_callback_t& callback) {
    // Removing the client makes __Ask create a new one, so the sign-in starts afresh instead of on
    // a client with earlier requests.
    if (const auto former = __Exchange(m_client, nullptr))
        former->Stop();
    __Ask(callback, &IEMailLib::Login);
}

// Here the layer is called with the lock held. Otherwise two first requests could each create a
// client, or Stop could run between the check and the creation and leave a client behind.
// GetMailLib must therefore not call back into this object, as the mutex isn't recursive. If it
// yields nothing, the next request tries again.
CMiniComPointerT<IEMailLib> EMailOneSolutionImpl::__GetClient() {
    const std::lock_guard lock(m_mutex);
    if (m_solution && !m_client)
        m_solution->GetMailLib(m_client.Receive());
    return m_client;
}

void EMailOneSolutionImpl::__Download(const downloadPartInfo_t& part, const download_callback_t& callback,
                                      const CMiniComPointerT<ICommonProgressCallback>& progress) {
    const auto client = __GetClient();
    // This callback takes a code and data rather than a result, so the "stopped" error is reduced
    // to its code.
    if (!client)
        return CallCopy(callback, CreateStoppedEMailErrorInfo()->GetCode(), nullptr);
    const bool isAttachment = static_cast<bool>(progress);
    // The charset is passed only if the part asks for it; otherwise the layer gets null, which
    // differs from an empty name.
    client->Download(part.folder.c_str(), part.uid, part.partId.c_str(),
                     EncodingUtils::ConvertToStr(part.encoding).c_str(),
                     part.passCharset ? part.charset.c_str() : nullptr, new CommonBinaryCallback(callback),
                     progress.Get(), isAttachment);
}

// Gives a new sender on each call, or null once the connection has stopped.
CMiniComPointerT<IEMailSenderLib> EMailOneSolutionImpl::__CreateSender() {
    CMiniComPointerT<IEMailSenderLib> sender;
    if (const auto solution = __Get(m_solution))
        solution->CreateSender(sender.Receive());
    return sender;
}

IEMailOneSolution::send_info_ptr EMailOneSolutionImpl::CreateSendInfo(const draft_ptr& draft) {
    CMiniComPointerT<ISenderEMail> message;
    if (const auto sender = __CreateSender())
        sender->CreateSenderEMail(message.Receive());
    // Null means that there was no sender or it made no message. Callers may pass that on
    // unchecked, since AsyncSend answers it with an error.
    return message ? IEMailSendInfo::Factory()(message.Get(), draft) : nullptr;
}

void EMailOneSolutionImpl::AsyncSend(const send_info_ptr& message, const result_callback_t& callback,
                                     const progress_callback_t& progress) {
    const auto sender = __CreateSender();
    if (!sender || !message)
        return CallCopy(callback, CreateStoppedEMailErrorInfo());
    // The sending itself happens later on this loop. The lambda holds copies of the sender,
    // message and callbacks and uses nothing of this object, so it still works if the connection
    // is released in between.
    LoopNS::CDbLoop::GetInstance()->Check().Post([=] {
        sender->Send(message->GetRaw(), new CommonSyncCallbackImpl(callback),
                     new CommonProgressCallbackImpl(progress));
    });
}

void EMailOneSolutionImpl::AsyncSend(const draft_ptr& draft, const result_callback_t& callback,
                                     const progress_callback_t& progress) {
    if (const auto network = IEMailNetworkManager::Of(GetContext()))
        network->GetCurrentConfig()->NoteSending();
    const send_info_ptr message = CreateSendInfo(draft);
    // Any spelling that contains "oauth2" counts, such as "XOAUTH2", and the IMAP entry decides
    // for sending too. Missing settings read as an empty string in json11, so the mail is then
    // sent without renewing a token.
    if (!boost::icontains(__Get(m_config)["imap"]["auth"].string_value(), "oauth2", std::locale::classic()))
        return AsyncSend(message, callback, progress);
    // The recovery belongs to the UI thread, while this method may be called elsewhere. The shared
    // pointer keeps the connection alive until the posted work has run.
    UILoop::Post([=, self = shared_from_this()] { self->__SendWithToken(message, "", callback, progress); });
}

// A token that the server refuses may have been revoked, so another one is tried, once. UI thread.
void EMailOneSolutionImpl::__SendWithToken(const send_info_ptr& message, const std::string& refused,
                                           const result_callback_t& callback,
                                           const progress_callback_t& progress) {
    if (!m_recovery)
        return CallCopy(callback, CreateStoppedEMailErrorInfo());
    // The first round passes an empty string, as no token has been refused yet. If token "A" is
    // then turned down, the second round passes "A", so that the recovery knows which one not to
    // use again.
    m_recovery->RenewToken(refused, [=, self = shared_from_this()](const mail_result_t& result) {
        const auto network = IEMailNetworkManager::Of(self->GetContext());
        // A failed renewal is reported with its own error; a successful one for an account that
        // has stopped meanwhile gives the "stopped" error.
        if (!result->IsSuccess() || !network)
            return CallCopy(callback, result->IsSuccess() ? CreateStoppedEMailErrorInfo() : result);
        std::string address, token;
        // Read only after the renewal, so this is the token the mail is about to be sent with. It
        // is kept for the second round in case the server refuses it.
        network->GetCurrentConfig()->GetAccountInfo(address, token);
        network->GetCurrentConfig()->NoteSending();
        const auto done = [=](const mail_result_t& sent) {
            // An empty refused marks the first round, which is what limits this to one repetition:
            // in the second round a refusal goes to the caller like any other result. Posting
            // brings the repetition back to the UI thread, and the same message is used again.
            if (refused.empty() && CSignInRecovery::IsSendingRefused(*sent))
                UILoop::Post([=] { self->__SendWithToken(message, token, callback, progress); });
            else
                CallCopy(callback, sent);
        };
        self->AsyncSend(message, done, progress);
    });
}

} // namespace

boost::shared_ptr<IEMailOneSolution>
IEMailOneSolution::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    const auto connection = boost::make_shared<EMailOneSolutionImpl>(context);
    connection->Start();
    return connection;
}

// Never returns null. Without a connection it makes a new object that was never started, so
// callers can send requests unchecked and get the "stopped" error through their callback.
boost::shared_ptr<IEMailOneSolution> IEMailOneSolution::Of(const boost::shared_ptr<CEMailContext>& context) {
    const auto network = context ? context->NetworkSolution() : nullptr;
    const auto connection = network ? network->EMailOneSolution() : nullptr;
    return connection ? connection : boost::make_shared<EMailOneSolutionImpl>(context);
}

} // namespace Varnu
