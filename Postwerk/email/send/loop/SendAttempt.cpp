/*
 * Makes one attempt to deliver one mail and reports its outcome. The message is put together on
 * the database loop and judged on the UI thread, which sends it, assembles it again, waits for a
 * missing file or gives up. Journal stages are written around the transfer, so that after a broken
 * connection or a sudden end of the program it is known whether the server may have the mail. The
 * paths meet in __Finish, which passes on the result, or null when the draft was deleted.
 */
#include "Postwerk/email/send/loop/SendAttempt.h"

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailPartManager.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendInfo.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/TipMessagePanel.h"
#include "platform/mailwire/Sender.h"
#include "platform/mailwire/record/Result.h"

namespace Varnu::PluginNS {
namespace {

constexpr int kDownloadPatience = 20'000; // milliseconds, for each file; the next mails wait as well
constexpr int kFolderPatience = 600;      // seconds, for a mail that another program may have moved

constexpr char kFullDisk[] = "The disk may be full, so the mail was held back.";

void ShowProgress(int percent) {
    G::TipMessagePanel()->ShowMessage(LangUtils::GetMText("Sending email"), percent);
}

mail_result_t Failure(const std::wstring& reason, int code = -1) {
    return CreateLocalEMailErrorInfo(
        code, json11::Json::object{{"msg", CCodecConvertHelper::UnicodeToUtf8(reason)}});
}

// The mail goes by itself later.
mail_result_t NotYet(const std::wstring& reason) {
    // Only the code sets this apart from a failure for good, which has -1.
    return Failure(reason, int(Mailwire::Fault::Busy));
}

// Lets a plain function serve as the handover hook of the mail layer. When the function returns
// false, the mail is held back.
class CHandoverNote : public CBaseMiniComImplT<CHandoverNote, ISendHandover> {
public:
    explicit CHandoverNote(std::function<bool()> note) : m_note(std::move(note)) {}
    bool OnHandover() override { return m_note(); }

private:
    const std::function<bool()> m_note;
};

// Notes that the server is about to have the mail. Where that fails, the record is as before, and the mail
// must not go: the next start would send it again.
bool NoteHandover(CSendJournal& journal, const std::string& draftId, const std::string& recipient) {
    // Read before Reach, which may have changed the record in memory although it could not be
    // stored. If a record at not_sent can't be written, it is put back to not_sent, so that nobody
    // later takes the mail for one that the server may have.
    const send_record_t former = journal.Get(draftId, recipient);
    const bool isNoted = journal.Reach(draftId, recipient, send_record_t::handed_over);
    if (!isNoted)
        journal.Put(draftId, recipient, former);
    return isNoted;
}

// Whoever has got the mail, too, can send another one with its id, but not back then.
std::string DateAndIdOf(CEMailInfo& mail) {
    // A date of 1700000000 and the id abc give "1700000000 abc". The number has no space in it, so
    // __FollowOriginal gets the id back by cutting after the first one.
    return std::to_string(mail.GetDate()) + " " + mail.GetHeader()->GetMessageId();
}

class CSendAttempt : public boost::enable_shared_from_this<CSendAttempt> {
public:
    CSendAttempt(const draft_ptr& draft, const std::string& recipient,
                 const boost::shared_ptr<CSendJournal>& journal, const result_callback_t& done)
        : m_draft(draft)
        , m_recipient(recipient)
        , m_journal(journal)
        , m_done(done) {}

    void Start() {
        // What tries again by itself shows nothing until something moves.
        if (!m_journal->Get(m_draft->GetEMailId()).again)
            ShowProgress(0);
        // Listening starts before the first assembly, or a file that arrives during it would go
        // unnoticed.
        __WatchDownloads();
        Assemble();
    }

    void Assemble() {
        const auto self =
            shared_from_this(); // while a file is awaited, the post in m_giveUp is the only owner
        m_giveUp.Reset();
        m_isStale = false;
        m_assembling = true;
        // If the building throws, `message` stays null and __OnAssembled reports a failure, so the
        // attempt still comes to an end.
        LoopNS::CDbLoop::GetInstance()->Check().Post([self] {
            boost::shared_ptr<CEMailSendInfo> message;
            GuardedCall([&] { message = self->__Build(); });
            UILoop::Post([self, message] { self->__OnAssembled(message); });
        });
    }

private:
    void __WatchDownloads() {
        const auto signals = m_draft->GetContext()->UINotifyManager();
        if (!signals)
            return;
        // The signal is taken for any attachment, not just the missing one. A needless assembly
        // does no harm: it finds the same file missing and the wait begins anew. The handler holds
        // a bare `this`, as a shared pointer kept in the attempt's own member would keep it alive.
        m_downloads = signals->onAttachmentDownloaded.Add([this](int, const std::string&) {
            m_isStale = true;
            if (!m_assembling)
                Assemble();
        });
    }

    // Application loop.
    boost::shared_ptr<CEMailSendInfo> __Build() {
        const auto message = boost::dynamic_pointer_cast<CEMailSendInfo>(
            IEMailOneSolution::Of(m_draft->GetContext())->CreateSendInfo(m_draft));
        // The size is needed for the percentages only. It stays 0 when a file is missing or there
        // is no data, and __OnProgress then shows nothing.
        if (message && !message->GetMissingFile())
            if (const auto data = message->GetSendingData())
                m_total = std::int64_t(data->size());
        return message;
    }

    void __OnAssembled(const boost::shared_ptr<CEMailSendInfo>& message) {
        m_assembling = false;
        // Asked after each assembly, since the person may have deleted the draft while a file was
        // awaited.
        if (__IsDeleted())
            return __FinishDeleted();
        if (!message)
            return __Finish(Failure(LangUtils::GetMText("The mail could not be put together.")));
        const auto& missing = message->GetMissingFile();
        if (!missing)
            return __Send(message);
        const std::wstring name = CCodecConvertHelper::Utf8ToUnicode(missing->name);
        const mail_result_t notYet = NotYet(TextWith("The file %1% has not been downloaded yet.", name));
        // The order matters. If the original is still on the server, its date and id are noted and
        // the download is awaited. If it is found under another record, the draft is pointed there
        // and assembled again. If it may still turn up, the mail goes later. Only then is it a
        // failure for good.
        if (const auto original = __FindOriginal(missing->part))
            __Remember(*original);
        else if (__FollowOriginal(*missing))
            return Assemble();
        else if (__MayOriginalCome(*missing))
            return __Finish(notYet);
        else
            return __Finish(Failure(TextWith("The mail was not sent: the file %1% can't be read.", name)));
        // A file that came during the assembly only set the flag, and its signal won't come again.
        // Without this second assembly the attempt would wait for a file that is already here.
        if (m_isStale)
            return Assemble();
        const auto network = m_draft->GetContext()->NetworkSolution();
        // Offline no download can arrive, so the delay is 0 and the attempt ends as soon as the UI
        // loop comes to the post. Otherwise it waits 20 seconds, and each new assembly starts that
        // time afresh.
        const bool isOffline = network && network->GetLine().IsDown();
        m_giveUp.Reset(UILoop::DelayPost([self = shared_from_this(), notYet] { self->__Finish(notYet); },
                                         isOffline ? 0 : kDownloadPatience));
    }

    // Any thread.
    bool __IsDeleted() const {
        const auto drafts = EMailNS::CEMailDraftManager::Of(m_draft->GetContext());
        return drafts && drafts->IsDeleted(m_draft->GetEMailId());
    }

    void __FinishDeleted() {
        G::TipMessagePanel()->ShowMessage(LangUtils::GetMText("The mail was deleted and not sent."), 100);
        // Null tells the caller that there is no outcome to record, and it keeps __Finish from
        // covering the message just shown with one about a failure.
        __Finish(nullptr);
    }

    // The mail of a stored part, unless it has left the server, as far as is known here.
    boost::shared_ptr<CEMailInfo> __FindOriginal(const std::string& part) const {
        const auto services = m_draft->GetContext()->AppRes();
        const auto file = services ? services->EMailPartManager()->GetPartByLocalPath(part) : nullptr;
        // A mail without a link to any folder counts as gone, even if its record is still stored
        // here.
        const bool isOnServer =
            file && !services->EMailFolderLinkManager()->GetEMailLinkList(file->GetEMailRecordId()).empty();
        return isOnServer ? services->EMailInfoManager()->GetEMail(file->GetEMailRecordId()) : nullptr;
    }

    void __Remember(CEMailInfo& original) const {
        send_record_t record = m_journal->Get(m_draft->GetEMailId());
        const std::string sign = DateAndIdOf(original);
        // Written only when the sign is new, as each assembly with a file missing can lead here
        // again.
        if (std::exchange(record.original, sign) != sign)
            m_journal->Put(m_draft->GetEMailId(), {}, record);
    }

    // Another program may have moved the forwarded mail, which is another one here now. False: it is gone.
    bool __FollowOriginal(const CEMailSendInfo::missing_t& missing) const {
        const auto services = m_draft->GetContext()->AppRes();
        const std::string original = m_journal->Get(m_draft->GetEMailId()).original;
        if (!services || original.empty())
            return false;
        // The id finds one mail of the conversation. The whole group is then searched for mails
        // with the same date and id, as the moved one has a record of its own.
        const auto known =
            services->EMailDatabaseManager()->GetEMailByRefId(original.substr(original.find(' ') + 1));
        if (!known.IsValid())
            return false;
        email_part_list_t files;
        for (const auto& mail : services->EMailInfoManager()->GetEMailListByGroup(known->groupid))
            if (DateAndIdOf(*mail) == original)
                mail->GetAttachmentPartList(files);
        // The name has to match, and the path has to differ from the missing one. With the same
        // path __OnAssembled would assemble the same draft over and over.
        std::erase_if(files, [&](const auto& file) { return file->GetFileName() != missing.name; });
        // Of several it isn't sure which one it is.
        if (files.size() != 1 || files.front()->GetLocalPath() == missing.part)
            return false;
        const auto follow = [&](CEMailDraftItemInfo& draft) {
            for (const auto& file : draft.GetAttachmentList())
                if (file->GetPartKey() == missing.part)
                    file->SetPartKey(files.front()->GetLocalPath());
        };
        follow(*m_draft);
        // The copy in hand serves the next assembly, the stored row any later attempt. With only
        // the first changed, the next start would look for the old part again.
        services->EMailDraftManager()->Change(m_draft->GetEMailId(), follow);
        return true;
    }

    // The folders are compared one after the other, so it may be missed before it is found elsewhere.
    bool __MayOriginalCome(const CEMailSendInfo::missing_t& missing) const {
        const auto network = m_draft->GetContext()->NetworkSolution();
        const account_line_t line = network ? network->GetLine() : account_line_t();
        // An original that was never seen on the server can't be recognised later, so there is
        // nothing to wait for. For a known one there is no limit until the account is signed in,
        // and 600 seconds from then: signed in at 1000, it may still come at 1599, but no longer
        // at 1600.
        const bool isKnown = !missing.part.empty() && !m_journal->Get(m_draft->GetEMailId()).original.empty();
        return isKnown &&
               (line.state != account_line_t::SignedIn || std::time(nullptr) < line.since + kFolderPatience);
    }

    void __Send(const boost::shared_ptr<CEMailSendInfo>& message) {
        // From here a download must not start another assembly, which would send the mail a second
        // time.
        m_downloads = {};
        m_draft->SetAssembled(message);
        const auto self = shared_from_this();
        const auto note = [journal = m_journal, id = m_draft->GetEMailId(), recipient = m_recipient](
                              send_record_t::stage_t stage) { journal->Reach(id, recipient, stage); };
        // Ahead: the hook has not noted anything, so the server can't have the mail. Unnoted: the
        // journal could not be written and the mail was held back. Noted: the server may have it.
        enum handover_t { Ahead, Unnoted, Noted };
        const auto handover = std::make_shared<handover_t>(Ahead);
        // The reference is weak because the attempt holds the draft, to which this message is
        // attached, and a strong one would close a circle. Once the handover is noted, a further
        // call doesn't look for a deletion any more, as the server may have the mail by then.
        message->GetRaw()->SetHandover(
            new CHandoverNote([handover, weak = weak_from_this(), journal = m_journal,
                               id = m_draft->GetEMailId(), recipient = m_recipient] {
                // There may have been a long wait for the line.
                if (const auto attempt = weak.lock(); *handover == Ahead && attempt && attempt->__IsDeleted())
                    return false;
                *handover = NoteHandover(*journal, id, recipient) ? Noted : Unnoted;
                return *handover == Noted;
            }));
        IEMailOneSolution::Of(m_draft->GetContext())
            ->AsyncSend(
                m_draft,
                [self, note, handover](mail_result_t result) {
                    // Here, as the program may end before the UI thread hears of it.
                    if (result->IsSuccess())
                        note(send_record_t::delivered);
                    else if (!result->IsNetworkError()) // the server has said no
                        note(send_record_t::not_sent);
                    UILoop::Post([self, result, handover] {
                        // A deletion explains the failure only while the handover is not noted.
                        // After that the real result is passed on. Where the note failed, the mail
                        // layer's error only reflects the refusal, so the full disk is given as
                        // the reason instead.
                        if (!result->IsSuccess() && *handover != Noted && self->__IsDeleted())
                            return self->__FinishDeleted();
                        self->__Finish(*handover == Unnoted ? NotYet(LangUtils::GetMText(kFullDisk))
                                                            : result);
                    });
                },
                [self](int bytes) { self->__OnProgress(bytes); });
    }

    // The mail layer's thread.
    void __OnProgress(int bytes) {
        // Each call brings the bytes since the last one: 500 of 2000 show 25. The sum is kept in
        // 64 bits, as 30,000,000 bytes times 100 would not fit into 32. Anything beyond the total
        // is not shown, and a post is made only when the percentage changes.
        m_sent += bytes;
        if (m_total < 1 || m_sent > m_total)
            return;
        const int percent = int(m_sent * 100 / m_total);
        if (std::exchange(m_percent, percent) != percent)
            UILoop::Post([percent] { ShowProgress(percent); });
    }

    void __Finish(const mail_result_t& result) {
        // When the timer ends the attempt, the signal is still connected, and a late file would
        // start it again.
        m_downloads = {};
        // Of a renewed attempt nothing else tells the person.
        if (m_percent > 0 && result && !result->IsSuccess())
            G::TipMessagePanel()->ShowMessage(TellUnsent(*m_draft), 100);
        // Emptied before the call, so that the outcome is reported once even if a second path
        // leads here.
        if (const auto done = std::exchange(m_done, {}))
            done(result);
    }

    const draft_ptr m_draft;
    // Empty for a mail that COneEMailSendOp sends. Stages are noted under draft and recipient
    // together, whereas `again` and `original` are read from the draft's record without one.
    const std::string m_recipient;
    const boost::shared_ptr<CSendJournal> m_journal;
    result_callback_t m_done;

    UI::CTypedNotifyWrapper m_downloads;
    UIPostScope m_giveUp;
    bool m_assembling = false;
    bool m_isStale = false; // a file has come since the assembly began

    std::int64_t m_total = 0;
    std::int64_t m_sent = 0;
    int m_percent = 0;
};

} // namespace

// Nobody keeps the attempt here: the post that Start makes to the database loop holds it. Without
// services `done` is called before this returns.
void AttemptToSend(const draft_ptr& draft, const std::string& recipient, const result_callback_t& done) {
    if (const auto services = draft->GetContext()->AppRes())
        boost::make_shared<CSendAttempt>(draft, recipient, services->EMailSendLoop()->GetJournal(), done)
            ->Start();
    else
        done(nullptr);
}

} // namespace Varnu::PluginNS
