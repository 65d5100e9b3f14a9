/*
 * Tells the mail layer which mails of a folder to fetch, which are known and whether to go on, and
 * passes what arrives to the store. A run begins with OnValidity; DoFilter then takes batches of
 * UIDs from the newest down, and DoWithHeaderList and DoWithFlagList receive what was asked for.
 * OnSyncFinished closes a run, and DoWhenError reports a failed one. Writes are asynchronous, so
 * their callbacks hold counted references and several flags are exchanged atomically. One object
 * serves many runs, and m_isFinished and m_hasEnded carry over from one to the next.
 */
#include "Postwerk/email/sync/folder/EMailFolderSyncPolicy.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/ExtcoreLibHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/RawLogger.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/store/bean/EMailContentBean.h"
#include "Postwerk/email/store/bean/EMailFolderLinkBean.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/email/sync/download/EMailPartRequestQueue.h"
#include "Postwerk/email/sync/download/EMailTextRequestQueue.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/sync/folder/PCSyncPolicy.h"
#include "Postwerk/email/sync/folder/WritesInTurn.h"
#include "Postwerk/email/sync/writer/Outcome.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;
using Policy = EMailFolderSyncPolicyImpl;
using uid_list_t = IEMailSyncToDbLoopAction::uid_list_t;

namespace {

constexpr std::size_t kFirstBatch = 200; // larger ones come only while a whole folder is fetched
constexpr int kChangesAtOnce = 200;

CMiniComPointerT<IDllList> ListOf(IDllJsonData* data) {
    CMiniComPointerT<IDllList> list;
    if (data)
        data->GetList(list.Receive());
    return list;
}

// Calls `use` with lists of a few items each.
void ForEachPortion(IDllList& list, const std::function<void(CMiniComPointerT<IDllList>)>& use) {
    // 450 items give portions of 200, 200 and 50, and an empty list gives none. An item that can't
    // be read is left out, so a portion may be smaller.
    for (int i = 0; i < list.GetCount(); i += kChangesAtOnce) {
        const auto portion = ExtcoreLibHelper::CreateIDllList();
        for (int j = i; j < std::min(i + kChangesAtOnce, list.GetCount()); ++j) {
            CMiniComPointerT<IDllJsonData> item;
            if (list.GetItem(j, item.ReceiveVoid()))
                portion->Add(item.Get());
        }
        use(portion);
    }
}

void Answer(IFolderSyncResponse& response, const uid_list_t& toFetch, const uid_list_t& known) {
    const auto start = [](const uid_list_t& uids) { return uids.empty() ? nullptr : uids.data(); };
    response.Answer(start(toFetch), static_cast<int>(toFetch.size()), start(known),
                    static_cast<int>(known.size()));
}

// The newest mail that both have, 0 for none. `listed` is ascending.
unsigned NewestCommon(const uid_list_t& listed, const uid_list_t& local) {
    // Goes from the back, so local has to be ascending as well. With 3, 5, 9 listed and 3, 5, 7
    // stored, 7 is passed over and 5 is the answer.
    const auto found = std::ranges::find_if(
        local.rbegin(), local.rend(), [&](unsigned uid) { return std::ranges::binary_search(listed, uid); });
    return found == local.rend() ? 0 : *found;
}

// Servers and the Sent folder's copies may differ in one of these. Those of an individual mail are one here.
bool IsOtherMail(const CEMailContentBean& stored, const IEMailContent& record) {
    // Message ID, uniqueId and internal date must all differ, while of subject and date one
    // difference is enough. A record without a message ID or internal date is never taken for
    // another mail.
    const auto header = record.GetHeader();
    return header && !header->GetMessageId().empty() && header->GetMessageId() != stored.m_messageID &&
           record.GetZorvanInfo() != stored.uniqueId &&
           (header->GetSubject() != stored.m_subject ||
            static_cast<unsigned>(header->GetDate()) != stored.m_date) &&
           record.GetInternalDate() != 0 &&
           static_cast<unsigned>(record.GetInternalDate()) != stored.serverdate;
}

// What is fetched of new mails unasked. It is collected on the write loop, to which the mails' beans belong.
struct downloads_t {
    std::vector<std::pair<unsigned, CEMailAttachmentPartBean>> invitations;
    std::vector<std::pair<unsigned, boost::shared_ptr<CEMailTextPartBean>>> texts;

    void Add(CEMailContentBean& mail, int folderId) {
        const auto& links = mail.GetLinks();
        // Parts are requested by folder and UID, so a mail that has no UID in this folder can't be
        // asked for.
        const auto link = std::ranges::find_if(
            links, [&](const auto& other) { return other->folderId == folderId && other->GetUID() != 0; });
        if (link == links.end())
            return;
        for (const auto& part : mail.m_partList.value_or(BeanListT<CEMailAttachmentPartBean>())) {
            // Copied, as Queue runs outside the write loop, to which the beans belong.
            if (part->beantype == kCalendarPart)
                invitations.emplace_back((*link)->GetUID(), *part.GetBean());
        }
        if (mail.m_textPart.IsValid() && mail.m_textPart->m_text.empty() &&
            G::PCSyncPolicy()->IsNeedSyncEMailText(folderId))
            texts.emplace_back((*link)->GetUID(),
                               boost::make_shared<CEMailTextPartBean>(*mail.m_textPart.GetBean()));
    }

    void Queue(CApplicationResource& services, int folderId) const {
        for (const auto& [uid, part] : invitations)
            services.EMailPartRequestQueue()->Push(folderId, uid, part);
        if (texts.size() > kFirstBatch)
            services.EMailTextRequestQueue()->HoldBack();
        for (auto text = texts.rbegin(); text != texts.rend(); ++text) // the newest first
            services.EMailTextRequestQueue()->Push(folderId, text->first, text->second);
    }
};

} // namespace

// Known and NewMail begin as finished, so only a whole walk has a first end, unless the folder is
// renumbered. The failure callback holds a plain pointer: this object owns m_changes, and a
// counted one would keep both alive in a circle.
Policy::EMailFolderSyncPolicyImpl(const boost::shared_ptr<CEMailContext>& context, int folderId,
                                  Extent extent)
    : CBaseContextObject(context)
    , m_folderId(folderId)
    , m_extent(extent)
    , m_changes(std::make_shared<CWritesInTurn>([self = this] { self->OnFailedWrite(); }))
    , m_isFinished(extent != Extent::Whole) {}

boost::shared_ptr<IEMailSyncToDbLoopAction> Policy::GetWriter() const {
    const auto services = GetContext()->AppRes();
    return services ? services->EMailSyncToDbLoop() : nullptr;
}

std::shared_ptr<COutcome> Policy::WatchWrite() {
    return COutcome::For([self = self_t(this)](bool isWritten) {
        if (!isWritten)
            self->OnFailedWrite();
    });
}

// It leaves the store behind the server, and the mail layer doesn't learn of it.
void Policy::OnFailedWrite() {
    // Only the first failure asks for a repair, however many writes fail after it. The flag then
    // stops the walk in IsContinue and keeps OnSyncFinished from recording the folder as whole.
    if (!m_hasFailedWrite.exchange(true))
        PostToAccount(GetContext(), [id = m_folderId](CApplicationResource& services) {
            services.EMailFolderSyncManager()->RepairFolderLater(id);
        });
}

void Policy::OnValidity(unsigned validity, unsigned uidNext) {
    m_isAtTop = true;
    m_windowEnd = uidNext;
    // Set before the request, since its callback clears it and may run on another thread.
    m_isValidityPending = true;
    const auto writer = GetWriter();
    if (!writer)
        return;
    writer->AsyncFolderValidity(m_folderId, validity, [self = self_t(this)](bool isRenumbered) {
        self->m_isValidityPending = false;
        // After a renumbering this walk counts as a whole one, whose end is a first end again. A
        // new-mail run doesn't walk through the folder, so it leaves that to the manager's repair.
        if (isRenumbered && self->m_extent != Extent::NewMail)
            self->m_isFinished = false;
        else if (isRenumbered)
            PostToAccount(self->GetContext(), [id = self->m_folderId](CApplicationResource& services) {
                services.EMailFolderSyncManager()->RepairFolder(id);
            });
    });
}

// With its first answer the layer takes UIDs for those of the numbering that it has reported. So that answer
// is not given while the store has older ones, and only after the caches on the UI thread have forgotten
// them.
void Policy::DoFilter(const unsigned* uids, int count, IFolderSyncResponse* response) {
    // The response is answered later, from a callback, and has to live until then.
    const CMiniComPointerT<IFolderSyncResponse> held(response);
    const auto writer = GetWriter();
    if (count <= 0 || !writer)
        return;
    const bool isFirst = std::exchange(m_isAtTop, false);
    // Each window ends where the one before began, so stored mails in the gaps of the server's
    // list are covered too. With uidNext 101 and a first batch from 51 to 100, the window runs
    // from 51 up to, but not including, 101. A next batch from 20 to 45 gets 20 up to 51, which
    // takes in 46 to 50. If the first batch already holds a newer UID 103, max raises the end to
    // 104. An end of 0 is passed on as it is.
    unsigned windowEnd = std::exchange(m_windowEnd, uids[0]);
    if (isFirst && windowEnd != 0)
        windowEnd = std::max(windowEnd, uids[count - 1] + 1);
    const uid_list_t listed(uids, uids + count);
    const auto done = [self = self_t(this), held, isFirst, listed,
                       write = WatchWrite()](uid_list_t toFetch, const uid_list_t& local) {
        if (self->m_isValidityPending)
            return;
        write->Tell(true);
        // Has to come before the probe is added below, which would make it look as if there were
        // something new to fetch.
        if (const auto writer = isFirst && toFetch.empty() ? self->GetWriter() : nullptr)
            writer->AsyncFolderCompared(self->m_folderId);
        uid_list_t known = self->m_extent == Extent::NewMail ? uid_list_t() : local;
        // This mail is stored already and is fetched once more so that Probe can compare it. With
        // 7, 8, 9 listed and 7, 8 stored, toFetch grows from 9 to 8, 9 and known shrinks from 7, 8
        // to 7. upper_bound keeps toFetch ascending. A new-mail run has no known mails and so no
        // probe.
        if (isFirst)
            if (const unsigned probe = NewestCommon(listed, known)) { // its marks come with it
                self->m_probe = probe;
                toFetch.insert(std::ranges::upper_bound(toFetch, probe), probe);
                std::erase(known, probe);
            }
        const auto answer = [held, toFetch, known] { Answer(*held, toFetch, known); };
        if (isFirst)
            UILoop::Post(answer);
        else
            answer();
    };
    writer->AsyncEMailHeader(m_folderId, uids[0], windowEnd, listed, done);
}

// A server that was restored from a backup gives the UIDs of lost mails to new ones, often without numbering
// the folder anew. Nobody would ever see these.
void Policy::Probe(const CMiniComPointerT<IDllJsonData>& mail) {
    // Runs on the write loop, as the stored bean belongs to it. The account may have stopped by
    // then, which leaves services null.
    const auto check = [self = self_t(this), mail] {
        const auto services = self->GetContext()->AppRes();
        const IEMailContent record(mail.Get());
        const auto stored = services ? services->EMailDatabaseWriteManager()->GetEMailContentByFolderAndUID(
                                           self->m_folderId, record.GetUID())
                                     : BeanPointerT<CEMailContentBean>();
        if (!stored.IsValid() || !IsOtherMail(*stored.GetBean(), record))
            return;
        PostToAccount(self->GetContext(), [id = self->m_folderId](CApplicationResource& later) {
            later.EMailFolderSyncManager()->FetchAnew(id);
        });
    };
    CEMailWriteDatabaseLoop::GetInstance()->SafePost(check);
}

// Gives the others.
CMiniComPointerT<IDllList> Policy::TakeProbe(IDllList& mails) {
    const auto others = ExtcoreLibHelper::CreateIDllList();
    for (int i = 0; i < mails.GetCount(); ++i) {
        CMiniComPointerT<IDllJsonData> mail;
        if (!mails.GetItem(i, mail.ReceiveVoid()))
            continue;
        // Cleared at the match, so that a probe is taken once. Its flags are handed over here
        // because it is kept out of the list that is stored as new mail.
        if (m_probe != 0 && static_cast<unsigned>(IEMailContent(mail.Get()).GetUID()) == m_probe) {
            m_probe = 0;
            const auto marks = ExtcoreLibHelper::CreateIDllList();
            marks->Add(mail.Get());
            HandOverFlags(*marks);
            Probe(mail);
        } else {
            others->Add(mail.Get());
        }
    }
    return others;
}

void Policy::DoWithHeaderList(IDllJsonData* mails) {
    auto list = ListOf(mails);
    const auto writer = GetWriter();
    if (!list || !writer)
        return;
    if (m_probe != 0)
        list = TakeProbe(*list);
    const auto done = [context = GetContext(), folderId = m_folderId, write = WatchWrite()](
                          const IEMailSyncToDbLoopAction::mail_list_t& stored, bool isWhole) {
        // A batch that was written only in part counts as failed, while the mails that did get
        // stored still have their parts queued.
        write->Tell(isWhole);
        const auto downloads = std::make_shared<downloads_t>();
        for (const auto& mail : stored)
            downloads->Add(*mail, folderId);
        PostToAccount(context, [=](CApplicationResource& services) { downloads->Queue(services, folderId); });
    };
    writer->AsyncEMailHeaderContent(m_folderId, list, done);
}

void Policy::DoWithFlagList(IDllJsonData* flags) {
    // Asked first, since a record of gone mails carries uidvalidity too and would otherwise be
    // taken for the start of a run.
    if (flags && flags->HasItem("gone"))
        return OnGone(*flags);
    if (flags && flags->HasItem("uidvalidity"))
        return OnValidity(flags->GetInt32("uidvalidity"), flags->GetInt32("uidnext"));
    if (const auto list = ListOf(flags))
        HandOverFlags(*list);
}

void Policy::HandOverFlags(IDllList& flags) {
    ForEachPortion(flags, [this](const auto& portion) {
        m_changes->Add([self = self_t(this), portion](const std::shared_ptr<COutcome>& outcome) {
            if (const auto writer = self->GetWriter())
                writer->ASyncEMailFlags(self->m_folderId, portion,
                                        [outcome](const auto&) { outcome->Tell(true); });
        });
    });
}

void Policy::OnGone(IDllJsonData& record) {
    CMiniComPointerT<IDllJsonData> gone;
    record.GetJsonData("gone", gone.Receive());
    const auto list = ListOf(gone.Get());
    if (!list)
        return;
    ForEachPortion(*list, [&](const auto& portion) {
        uid_list_t uids;
        for (int i = 0; i < portion->GetCount(); ++i) {
            CMiniComPointerT<IDllJsonData> uid;
            if (portion->GetItem(i, uid.ReceiveVoid()))
                uids.push_back(static_cast<unsigned>(uid->GetInt32(nullptr)));
        }
        // The validity is read now, as record isn't held for the task, which may run later. It
        // goes along with each portion, so the store can tell which numbering the UIDs belong to.
        m_changes->Add(
            [self = self_t(this), uids, validity = static_cast<unsigned>(record.GetInt32("uidvalidity"))](
                const std::shared_ptr<COutcome>& outcome) {
                if (const auto writer = self->GetWriter())
                    writer->AsyncMailsGone(self->m_folderId, validity, uids,
                                           [outcome](bool isWritten) { outcome->Tell(isWritten); });
            });
    });
}

bool Policy::IsContinue(IDllJsonData* progress) {
    GuardedCall([&] {   // a translation may lack a placeholder
        if (m_hasEnded) // from then on it follows in silence
            return;
        UI::EMailActionMessagePanel::DisplayMessage(
            AnyFormatString(LangUtils::GetMText("Sync EMail:[%1%->%2%]"), progress->GetInt32("from"),
                            progress->GetInt32("to")));
        // Comes after the message, so that when its text fails, no end is announced without a
        // beginning.
        m_tellsEnd = m_extent != Extent::NewMail; // which shows by itself
    });
    return m_extent != Extent::NewMail && !m_hasFailedWrite;
}

// The end of a whole folder comes after the answer to its closing batch, so all its mails are stored by then.
void Policy::OnSyncFinished(int) {
    if (m_hasFailedWrite)
        return;
    // Three separate questions. The first run of a folder that was whole from the start is neither
    // following nor a first end, and its second is only following. After a renumbering, a run can
    // be both. Each exchange reads and sets in one step, so that an end counts once.
    const bool isFollowing = m_hasEnded.exchange(true);
    const bool isFirstEnd = !m_isFinished.exchange(true);
    const bool isAwaited = m_isAwaited.exchange(false);
    if (const auto writer = isFirstEnd ? GetWriter() : nullptr)
        writer->AsyncFolderWhole(m_folderId, [self = self_t(this)](int count) { self->TellUnfound(count); });
    // The network flag stands first, as further back its exchange could be skipped and the flag
    // would stay set. The report also takes back the folder's network error.
    if (std::exchange(m_hasNetworkError, false) || isFirstEnd || isAwaited)
        ReportEnd(kFolderSynced, isFirstEnd);
    if (m_tellsEnd.exchange(false))
        UI::EMailActionMessagePanel::DisplayMessage(LangUtils::GetMText("Sync Folder All Finish."));
    if (const auto writer = isFollowing && m_extent != Extent::NewMail ? GetWriter() : nullptr)
        writer->AsyncFolderCompared(m_folderId);
}

void Policy::TellUnfound(int count) {
    if (count > 0)
        PostToAccount(GetContext(), [=, id = m_folderId](CApplicationResource& services) {
            if (const auto folder = services.EMailFolderManager()->GetFolderByRecordId(id))
                CAppActions::Table().showError(
                    AnyFormatString(LangUtils::GetMText("renumbered_unfound"),
                                    CCodecConvertHelper::Utf8ToUnicode(folder->GetFolderName()), count));
        });
}

void Policy::DoWhenError(IDllErrorCode* error) {
    const auto result = CEMailErrorInfoWrapper::CreateByDll(error);
    if (result->IsNetworkError()) {
        // Remembered so that the next good end is reported even if nobody waits for it. m_tellsEnd
        // falls, as a run that was cut off has no finish to announce.
        m_hasNetworkError = true;
        m_tellsEnd = false;
        ReportEnd(kServerAway, false);
    } else if (!result->IsSuccess()) {
        LOG_LINE(error) << result->Dump();
        ReportEnd(kFolderRefused, false);
    }
}

void Policy::ReportEnd(int code, bool isFirstEnd) {
    PostToAccount(GetContext(), [=, folderId = m_folderId](CApplicationResource& services) {
        if (const auto folder = services.EMailFolderManager()->GetFolderByRecordId(folderId)) {
            // Codes other than kServerAway clear the error. The event below is fired even when the
            // folder has gone, so listeners may get an id without a folder.
            folder->SetNetworkError(code == kServerAway);
            if (isFirstEnd)
                folder->SetNothingOnServer();
        }
        if (const auto notify = services.GetContext()->UINotifyManager())
            notify->onEMailInFolderSyncFinished.Fire(folderId, code);
    });
}

} // namespace Varnu::PluginNS
