/*
 * Brings each sent mail into the server's Sent folder and deletes its draft once the copy is
 * accounted for. Push picks the way by m_method: leave it to the server, upload at once, or wait
 * and look, after which LearnFrom and Upload settle the method for later mails. A failed upload
 * returns through PushAgain with a longer pause. Resume and FileIndividual feed in mails through
 * __FileAgain, which rebuilds the message first. Decisions are made on the UI thread, while
 * assembling and timers belong to the application loop. Until a way succeeds the draft stays, and
 * the next start can take it up from there.
 */
#include "Postwerk/email/send/sent/EMailSentCheckQueue.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/send/loop/EMailSendInfo.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/send/sent/EmailDraftHandler.h"
#include "Postwerk/email/send/sent/TimeoutCheckQueue.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"
#include "Postwerk/email/sync/connection/EMailLogic.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <boost/algorithm/string/predicate.hpp>
#include <boost/algorithm/string/replace.hpp>

#include <sys/stat.h>

namespace Varnu::PluginNS {
namespace {

using account_task_t = std::function<void(CApplicationResource&)>;

constexpr int kLongestPause = 3600; // seconds, between two uploads
constexpr int kPatience = 20'000;   // milliseconds, for a question to the server; mails wait for its answer

// A task for the UI thread that does nothing once the account is gone.
boost::function<void()> ForAccount(int contextId, const account_task_t& task) {
    // Only the id is captured, and the context is looked up when the task runs, which may be long
    // after it was made.
    return [contextId, task] {
        const auto context = G::ContextManager()->GetContext(contextId);
        if (const auto services = context ? context->AppRes() : nullptr)
            task(*services);
    };
}

void ResyncSentFolder(CApplicationResource& services) {
    services.EMailFolderSyncManager()->ResyncSentbox();
}

// The mail layer leaves out a mail that the folder holds already. `pause`: the last one.
void Upload(CApplicationResource& services, const draft_ptr& sent, bool mayBeUploaded, int pause) {
    const int contextId = services.GetContext()->GetContextId();
    services.EMailLogic()->AppendSentDraft(sent, [=](mail_result_t result) {
        CMiniComPointerT<IDllJsonData> answer;
        // Read here, so that only the finished flag travels to the UI thread.
        const bool wasThere = result->GetData(answer.Receive()) && answer->GetInt32("known") != 0;
        if (result->IsSuccess())
            UILoop::Post(ForAccount(contextId, [=](auto& account) {
                // Only a mail that can't have been uploaded before teaches anything. If the server
                // had it nonetheless, it files mails itself, and the next one should wait first;
                // if not, the next is uploaded at once. After an earlier attempt, its presence
                // could be the work of that attempt.
                if (!mayBeUploaded)
                    account.EMailSentCheckQueue()->SetAutoSaveMethod(
                        wasThere ? CEMailSentCheckQueue::method_unknown
                                 : CEMailSentCheckQueue::method_upload);
                // The draft goes only after the server's yes; the new synchronisation then fetches
                // the copy that replaces it.
                account.EMailDraftManager()->Delete(sent->GetEMailId());
                ResyncSentFolder(account);
            }));
        else // the server may have it all the same, or takes it when the mailbox has room again
            UILoop::Post(ForAccount(
                contextId, [=](auto& account) { account.EMailSentCheckQueue()->PushAgain(sent, pause); }));
    });
}

bool IsInServersSentFolder(CApplicationResource& services, const std::string& draftId) {
    const int folderId = services.EMailFolderMapping()->GetFolderId(folder_sent);
    // The draft's id serves as the sent mail's unique id, by which the server's copy is
    // recognised.
    return folderId != 0 &&
           services.EMailFolderLinkManager()->GetEMailByUniqueIdAndFolder(folderId, draftId) != nullptr;
}

// The person may have moved the server's copy on within the minute.
bool HasLeftSentFolder(CApplicationResource& services, int sentFolderId, const std::string& draftId) {
    const auto mail = services.EMailDatabaseManager()->GetEMailByUniqueId(draftId);
    if (!mail.IsValid())
        return false;
    const auto places = services.EMailFolderLinkManager()->GetEMailLinkList(mail->contentid);
    // all_of is true for an empty list, hence the first test. A mail that is only in another
    // folder with UID 12 has left; one place in the Sent folder, or one with UID 0, is enough to
    // say no.
    return !places.empty() && std::ranges::all_of(places, [&](const auto& place) {
        return place->GetFolderId() != sentFolderId && place->GetUID() != 0;
    });
}

// Runs when the wait is over, and again after each failed upload, so a copy that has turned up
// meanwhile spares another upload.
void LearnFrom(CApplicationResource& services, const draft_ptr& sent, bool mayBeUploaded, int pause) {
    const auto check = services.EMailSentCheckQueue();
    const int folderId = services.EMailFolderMapping()->GetFolderId(folder_sent);
    if (folderId == 0) { // it has been renamed or deleted since
        // Push finds no folder either and has one made first.
        check->Push(sent, mayBeUploaded);
    } else if (IsInServersSentFolder(services, sent->GetEMailId()) ||
               HasLeftSentFolder(services, folderId, sent->GetEMailId())) {
        // The copy came without an upload, so later mails keep waiting before anything is
        // uploaded.
        if (!mayBeUploaded)
            check->SetAutoSaveMethod(CEMailSentCheckQueue::method_unknown);
        services.EMailDraftManager()->Delete(sent->GetEMailId());
    } else { // or the folder has not been looked at yet
        Upload(services, sent, mayBeUploaded, pause);
    }
}

bool HasChangedFile(CEMailDraftItemInfo& sent) {
    return std::ranges::any_of(sent.GetAttachmentList(), [&](const auto& file) {
        struct stat status {};
        // Files the program keeps itself are left out. One that stat can't find doesn't count as
        // changed; AssembleAgain asks for missing files separately.
        const bool mayChange = file->GetFileType() == draft_file_local &&
                               !CKeptFiles::IsKept(CCodecConvertHelper::Utf8ToUnicode(file->GetFullPath()));
        return mayChange && stat(file->GetFullPath().c_str(), &status) == 0 &&
               status.st_mtime > sent.GetCreateDate();
    });
}

// Application loop. False when the mail would no longer be what was sent.
bool AssembleAgain(const draft_ptr& sent) {
    // On false, __FileAgain goes no further: nothing is uploaded, and the draft stays stored as it
    // is.
    if (HasChangedFile(*sent))
        return false;
    const auto message = boost::dynamic_pointer_cast<CEMailSendInfo>(
        IEMailOneSolution::Of(sent->GetContext())->CreateSendInfo(sent));
    // It must be whole before several threads read it.
    if (!message || message->GetMissingFile() || !message->GetSendingData())
        return false;
    sent->SetAssembled(message);
    return true;
}

// A copy of the draft as it was sent, or null when it has gone.
draft_ptr MarkAsSent(CApplicationResource& services, const std::string& draftId) {
    // The state is stored before the copy is made, so that the sent mail is found by Resume if the
    // program ends before the filing is done.
    services.EMailDraftManager()->Change(draftId, [](CEMailDraftItemInfo& stored) {
        stored.SetState(send_state_sent);
        stored.SetReady(false);
    });
    const auto stored = services.EMailDraftManager()->GetExists(draftId);
    return stored ? CopyForSending(stored) : nullptr;
}

// The person may have taken them out before the rest was sent.
void NameAllServed(CEMailDraftItemInfo& sent, std::set<std::string> served) {
    // `served` is a copy that gets used up: whoever is still in To is struck off, and the rest are
    // added. If ann and ben were served and To names only Ann, ben is added. The comparison relies
    // on lower case addresses in the set.
    const auto to = sent.GetTo();
    for (const auto& entry : to->GetList())
        served.erase(AsciiText::Lower(entry->GetEMail()));
    for (const std::string& address : served)
        to->AddAddress(address, address);
    sent.SetTo(to);
}

// A pending look at one mail. Running out of time and an acknowledgement with true do the same, so
// an Ack can bring the check forward; one with false does nothing. The check itself is posted to
// the UI thread.
class CCheckSentSyncAction : public Queue::ITimeoutCheckAction {
public:
    CCheckSentSyncAction(int contextId, const account_task_t& check)
        : m_check(ForAccount(contextId, check)) {}

    void OnTimeout() override { UILoop::Post(m_check); }
    void OnAck(bool ok) override {
        if (ok)
            OnTimeout();
    }

private:
    const boost::function<void()> m_check;
};

} // namespace

boost::shared_ptr<CEMailSentCheckQueue>
CEMailSentCheckQueue::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailSentCheckQueue>(context);
}

CEMailSentCheckQueue::CEMailSentCheckQueue(const boost::shared_ptr<CEMailContext>& context)
    : CBaseContextObject(context) {
    const auto network = IEMailNetworkManager::Of(context);
    const auto servers = network ? network->GetCurrentConfig()->GetDomainInfo() : nullptr;
    // The server announces that it files sent mails itself, so nothing has to be learned.
    // Otherwise m_method keeps its initial value.
    if (servers && boost::icontains(servers->smtpFeature, kSMTPSaveTag))
        m_method = method_server_files;
}

void CEMailSentCheckQueue::Resume() {
    const auto services = GetContext()->AppRes();
    if (const auto signals = GetContext()->UINotifyManager())
        m_receiveMail = signals->onReceiveMail.Add([this] { __UploadFailed(); });
    // These were marked as sent in an earlier run, which may have uploaded them before it ended;
    // so they may not teach the method. They come before the outbox, whose loop below marks
    // further drafts as sent that this query could then return as well.
    for (const auto& row : services->EMailDatabaseManager()->QuerySentDraftList())
        if (const auto stored = services->EMailDraftManager()->GetExists(row->m_guid))
            __FileAgain(CopyForSending(stored), false, true);
    // The program ended between the server's yes and the note of it in the draft.
    EMailNS::BeanListT<EMailNS::CEMailDraftBean> outbox;
    services->EMailDatabaseManager()->QueryDraftList(outbox);
    // The journal has the server's yes, but filing had not begun: a local copy is still due, and
    // no upload can have happened.
    for (const auto& row : outbox)
        if (services->EMailSendLoop()->GetJournal()->Get(row->m_guid).stage == send_record_t::delivered)
            __FileAgain(MarkAsSent(*services, row->m_guid), true, false);
}

void CEMailSentCheckQueue::FileIndividual(const std::string& draftId) {
    if (const auto services = GetContext()->AppRes())
        __FileAgain(MarkAsSent(*services, draftId), true,
                    services->EMailSendLoop()->GetJournal()->IsFromEarlierRun(draftId));
}

// Without its local copy, a mail shows in the Sent folder only when the server's has come.
void CEMailSentCheckQueue::__FileAgain(const draft_ptr& sent, bool lacksCopy, bool mayBeUploaded) {
    if (!sent)
        return;
    const auto update = sent->Clone(); // whose recipients stay in a meeting
    // One copy stands for all the single mails, so it names everybody who was served, and the
    // placeholders in text and calendar files become the words for all. This has to precede
    // AssembleAgain, which builds the message from the draft.
    if (sent->GetDraftType() == draft_type_individually) {
        NameAllServed(*sent, IBatchEMailSendOpViewAction::ListServed(sent));
        const auto nameAll = [](const std::string& text) {
            return boost::replace_all_copy(text, IBatchEMailSendOpViewAction::GetTplTagList(),
                                           IBatchEMailSendOpViewAction::GetTextForAll());
        };
        sent->SetSendingContent(nameAll(sent->GetSendingContent()));
        for (const auto& file : sent->GetAttachmentList())
            if (file->IsCalendar())
                file->SetContent(nameAll(file->GetContent()));
        sent->SetRefList(ReplyUtils::MarkAsIndividual(sent->GetRefList(), sent->GetEMailId()));
    }
    // Made here but run only after the message has been assembled; the local copy, too, waits for
    // that.
    const auto push = ForAccount(GetContext()->GetContextId(), [=](auto& account) {
        if (lacksCopy) {
            GuardedCall([&] { MeetingMail::TellWhoIsLeftOut(update); });
            CEmailDraftHandler::CreateByDraftInfo(account.GetContext(), sent);
        }
        account.EMailSentCheckQueue()->Push(sent, mayBeUploaded);
    });
    // Checking and reading the files happens off the UI thread, and the result goes back to it.
    LoopNS::CDbLoop::GetInstance()->Check().Post([sent, push] {
        if (AssembleAgain(sent))
            UILoop::Post(push);
    });
}

// Without one the mail would be gone. Where it can't be made, the draft stays for the next start.
void CEMailSentCheckQueue::__MakeSentFolder(const draft_ptr& sent) {
    // The callback holds the context itself, yet its services may be gone by then. Once there is a
    // folder, the local copy is made and Push starts over.
    GetContext()->AppRes()->EMailFolderSyncManager()->RequireSystemFolder(
        folder_sent, [context = GetContext(), sent](int folderId) {
            const auto services = context->AppRes();
            if (folderId == 0 || !services)
                return;
            CEmailDraftHandler::CreateByDraftInfo(context, sent);
            services->EMailSentCheckQueue()->Push(sent);
        });
}

void CEMailSentCheckQueue::Push(const draft_ptr& sent, bool mayBeUploaded) {
    const auto services = GetContext()->AppRes();
    const int contextId = GetContext()->GetContextId();
    if (!services)
        return;
    // Comes before the choice of method, because each way ends in that folder.
    if (services->EMailFolderMapping()->GetFolderId(folder_sent) == 0)
        return __MakeSentFolder(sent);
    // The one way in which the draft goes without a look at the folder. The short delay gives the
    // server time to file its copy before the synchronisation.
    if (m_method == method_server_files) {
        services->EMailDraftManager()->Delete(sent->GetEMailId());
        UILoop::DelayPost(ForAccount(contextId, ResyncSentFolder), 5000);
    } else if (m_method == method_upload) {
        Upload(*services, sent, mayBeUploaded, kFirstPause);
    } else {
        PushLater(sent, mayBeUploaded);
    }
}

void CEMailSentCheckQueue::PushLater(const draft_ptr& sent, bool mayBeUploaded, int seconds) {
    // The wait is handed on as the pause too, so that a failed upload knows what to double.
    __CheckLater(sent->GetEMailId(), seconds,
                 [=](auto& services) { LearnFrom(services, sent, mayBeUploaded, seconds); });
}

// A large mail that never gets through would keep the line busy; without a line, nothing does.
void CEMailSentCheckQueue::PushAgain(const draft_ptr& sent, int pause) {
    const auto network = GetContext()->NetworkSolution();
    const bool hasLine = !network || !network->GetLine().IsDown();
    // Noted so that __UploadFailed can end the wait early. From here on the mail counts as
    // possibly uploaded, since a failed answer doesn't prove that the server has nothing.
    m_failed.insert(sent->GetEMailId());
    // The pause doubles up to an hour: 900, 1800, 3600 and then 3600 again. With the line down the
    // failure says nothing about the mail, so the pause starts afresh.
    PushLater(sent, true, hasLine ? std::min(2 * pause, kLongestPause) : kFirstPause);
}

// The person may have made room in a full mailbox. What is being uploaded doesn't wait.
void CEMailSentCheckQueue::__UploadFailed() {
    // The set is emptied at once, before the posted task runs, so an upload that fails in between
    // is noted for the next time. The ids are the keys under which PushLater has set its timers.
    LoopNS::CDbLoop::GetInstance()->Check().Post([ids = std::exchange(m_failed, {})] {
        for (const std::string& id : ids)
            G::TimeoutCheckQueue()->Ack(id, true);
    });
}

void CEMailSentCheckQueue::LookFor(const std::string& draftId) {
    // The prefix keeps this timer apart from one that PushLater sets for the same draft, and out
    // of reach of __UploadFailed.
    __CheckLater("look " + draftId, kFirstPause, [draftId](CApplicationResource& services) {
        const auto loop = services.EMailSendLoop();
        // Asked when the time is up, since the mail may have been sent again or opened for editing
        // meanwhile. Only if its fate is still open and the server has a copy does the draft go;
        // otherwise it stays.
        const bool isOpen = loop->GetJournal()->Get(draftId).stage == send_record_t::handed_over;
        if (isOpen && !loop->IsSending(draftId) && !loop->IsBeingEdited(draftId) &&
            IsInServersSentFolder(services, draftId))
            services.EMailDraftManager()->Delete(draftId);
    });
}

void CEMailSentCheckQueue::AskServerFor(const std::string& draftId, const std::string& recipient,
                                        const std::function<void(bool isThere)>& answer) {
    const auto services = GetContext()->AppRes();
    const auto network = GetContext()->NetworkSolution();
    const auto folder =
        services ? services->EMailFolderManager()->GetFolderByFolderType(folder_sent) : nullptr;
    // Without a folder or a line the answer comes at once, before this call returns. False
    // therefore means "not found" as well as "couldn't ask".
    if (!folder || !network || network->GetLine().IsDown())
        return answer(false);
    // The first caller takes the function out, and later ones find it empty. If the server replies
    // after 25 seconds, the waiting mail has had its false at 20 and the reply is dropped. Both
    // callers run on the UI thread, so no lock is needed.
    const auto tell = [once = std::make_shared<std::function<void(bool)>>(answer)](bool isThere) {
        if (const auto waiting = std::exchange(*once, {}))
            waiting(isThere);
    };
    UILoop::DelayPost([tell] { tell(false); }, kPatience);
    IEMailOneSolution::Of(GetContext())
        ->AsyncFindEMail(folder->GetFolderName(), draftId, recipient,
                         [tell](bool isThere) { UILoop::Post([tell, isThere] { tell(isThere); }); });
}

// When a synchronisation of the Sent folder has had its time.
void CEMailSentCheckQueue::__CheckLater(const std::string& key, int seconds,
                                        const std::function<void(CApplicationResource&)>& check) {
    const int contextId = GetContext()->GetContextId();
    LoopNS::CDbLoop::GetInstance()->Check().Post([=] {
        G::TimeoutCheckQueue()->Add(key, seconds, boost::make_shared<CCheckSentSyncAction>(contextId, check));
    });
    // The folder is synchronised half a minute in, so that a check with a longer wait sees its
    // newer state.
    UILoop::DelayPost(ForAccount(contextId, ResyncSentFolder), 30000);
}

} // namespace Varnu::PluginNS
