/*
 * Fetches the texts of mails, joins the pieces of each and stores the result for display and for
 * the full-text search. Awaited requests stand in front in m_waiting; when nothing waits,
 * __RunNext takes up mails that the store has listed as missing. A result goes to m_loop, where
 * __OnDownlaodResult adds it to the request and either sends the request back for its next part or
 * stores the whole. __RunNextTask, on the UI loop, then chooses between success, retry and
 * refusal. The queue's state belongs to the UI loop, apart from the atomic flags that m_loop reads
 * as well.
 */
#include "Postwerk/email/sync/download/EMailTextRequestQueue.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/loop/LoopInstance.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/protocol/EMailCloudFormat.h"
#include "Postwerk/email/protocol/EMailQuoteHelper.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/sync/Retry.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/download/JoinedText.h"
#include "Postwerk/email/sync/download/RecentKeys.h"
#include "Postwerk/email/sync/download/ServerPart.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/helper/MimeUtils.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <boost/make_shared.hpp>

#include <atomic>
#include <chrono>
#include <deque>
#include <list>
#include <map>
#include <unordered_map>

namespace Varnu::PluginNS {
namespace {

using text_t = boost::shared_ptr<std::string>;

// The mail layer's codes for a part that is refused or missing, and for one that the server can't give now.
constexpr int kNotOnServer = 7, kNotNow = 8;
// The connection has ended at it, twice each time.
constexpr int kHangUp = 4, kMostHangUps = 2;

// Carries one mail's text through the queue. `parts` is empty until __RunNext fills it, and its
// front is the one being fetched. A request that is put back halfway keeps its remaining parts and
// its text, and goes on from there.
struct CRequestItemInfo {
    EMailNS::CEMailContentPartBean row;
    int folderId = 0;
    bool isAwaited = false;
    std::deque<EMailNS::CEMailContentPartBean> parts = {}; // what is to be fetched, once it is its turn
    std::optional<EMailNS::CEMailContentPartBean> otherForm = {}; // of the first of them
    bool mayDiffer = false; // the first of them may say something else than other programs show
    CJoinedText text = {};  // what has arrived
};

// It passes from thread to thread, and its text may be long.
using request_t = std::shared_ptr<CRequestItemInfo>;

// The mail's text, and what its text goes on with: further texts and the pictures in front of them.
void FindParts(CApplicationResource& services, CRequestItemInfo& request) {
    // For a text, picture A, a further text and picture B, the parts become text, A, further text:
    // B has no text behind it and stays out. Pictures are in the list for their place only;
    // __OnDownlaodResult adds them by content id.
    auto& parts = request.parts = {request.row};
    std::deque<EMailNS::CEMailContentPartBean> pictures;
    for (const auto& part : services.EMailDatabaseManager()->QueryEMailPartList(request.row.contentid)) {
        if (part->beantype == EMailNS::kOtherFormPart)
            request.otherForm = *part.GetBean();
        if (part->m_inline && MimeUtils::IsImage(part->m_mimeType))
            pictures.push_back(*part.GetBean());
        if (part->beantype != EMailNS::kFurtherTextPart)
            continue;
        // The collected pictures are exchanged for an empty list, so that each goes in once, in
        // front of the next further text.
        std::ranges::move(std::exchange(pictures, {}), std::back_inserter(parts));
        parts.push_back(*part.GetBean());
    }
}

// What says nothing has hardly a tag.
bool HasTagThatMayDraw(const std::string& html) {
    // The empty name stands for closing tags, where the slash ends the name at once. Names are
    // compared as written, so an upper-case "P" is not found and counts as drawing.
    constexpr std::string_view silent[] = {"",     "!doctype", "html", "head", "title", "meta",
                                           "body", "div",      "p",    "span", "br"};
    bool may = false;
    for (std::size_t tag = html.find('<'); !may && tag != html.npos; tag = html.find('<', tag + 1)) {
        // The name ends at the first white space, slash or closing bracket. Without any of these
        // the length is larger than the string and substr takes the rest: an unfinished br tag at
        // the very end still gives "br".
        const std::string name = html.substr(tag + 1, html.find_first_of(" \t\r\n\f/>", tag) - tag - 1);
        may = std::ranges::find(silent, name) == std::end(silent);
    }
    return may;
}

// Whatever is more than empty lines may draw, if only by its style.
bool ShowsAnything(const std::string& html) {
    // Judges what HandleQuote makes of the HTML, not the HTML itself. Plain text, a style
    // attribute or one tag outside the silent ones is enough.
    std::string body, plain, summary, cloudFiles;
    std::set<std::string> contentIds;
    EMailQuoteHelper::HandleQuote(0, html, {body, plain, summary, contentIds, cloudFiles});
    return !plain.empty() || body.find(" style=") != body.npos || HasTagThatMayDraw(body);
}

// Whether other programs may draw something of HTML that shows nothing here: a picture in "svg", a field,
// what a style adds or a comment keeps for one of them.
bool MayShowElsewhere(const std::string& html) {
    // Asked about HTML in which ShowsAnything has found nothing, and looks at its whole source.
    // Bare html and body tags give false; an svg tag, or the word "style" anywhere, gives true.
    // Lowering matters, as both tests know lower-case names only.
    const std::string lower = AsciiText::Lower(html);
    return lower.find("style") != lower.npos || HasTagThatMayDraw(lower);
}

// Stores the joined text under the key of the mail's first text, however many parts it came from.
// Process takes the plain text, the content ids and the cloud files out of it; the writer and the
// search index get their share from that.
void StoreText(CApplicationResource& services, const EMailNS::CEMailContentPartBean& row,
               const CJoinedText& joined, const text_t& text) {
    const int mailId = row.contentid;
    const auto plain = boost::make_shared<std::string>();
    text_t summary;
    std::set<std::string> contentIds;
    std::string cloudFiles;
    EMailTextContentHandler::Process(joined.IsHtml(), mailId, text, *plain, summary, contentIds, cloudFiles);
    const auto writer = services.EMailSyncToDbLoop();
    writer->AsyncAttachmentInlineInfo(mailId, contentIds, joined.GetAddedPictures());
    std::vector<IEMailCloudFormat::record_t> files;
    IEMailCloudFormat::LoadList(files, cloudFiles);
    for (const auto& file : files)
        writer->ASyncAddCloudAttachment(mailId, file);
    // Process may leave the summary null; the plain text then takes its place.
    writer->AsyncTextSaved(mailId, row.m_key, text, summary ? summary : plain, {});
    services.EMailFullTextSearchDatabase()->AddItem(std::to_string(mailId), *plain);
}

// Most likely the mail is gone too, and the list should say so.
void TellThatItIsGone(CApplicationResource& services, const CRequestItemInfo& request) {
    services.EMailFolderSyncManager()->ReSyncFolder(request.folderId);
    services.EMailFolderSyncManager()->ResyncSentbox(); // where it is asked for first
    if (request.isAwaited)
        UI::EMailActionMessagePanel::DisplayEMailActionError(
            LangUtils::GetMText("The server doesn't have the text of this mail any more."));
}

// Works on two loops. On m_loop it handles the request in hand, reads the two atomic flags and
// leaves the other members that change to the UI loop. In m_waiting the awaited requests stand
// before all others, which lets __RunNext judge by the first one alone.
class CEMailTextRequestQueueImpl : public CEMailTextRequestQueue,
                                   public boost::enable_shared_from_this<CEMailTextRequestQueueImpl> {
public:
    explicit CEMailTextRequestQueueImpl(const boost::shared_ptr<CEMailContext>& context)
        : CEMailTextRequestQueue(context) {
        m_loop.Init();
    }
    // Ends the loop also for a queue that goes without a call of Stop.
    ~CEMailTextRequestQueueImpl() override { m_loop.Stop(); }

    // Somebody waits for this text, so it goes to the front. A mail that isn't known, or has no
    // text part, is passed over.
    void Push(int mailId, int folderId) override {
        if (m_stopped)
            return;
        const auto mail = GetContext()->AppRes()->EMailInfoManager()->GetEMail(mailId);
        const auto part = mail ? mail->GetTextPart() : nullptr;
        if (EMailNS::CEMailTextPartBean row; part && part->GetRawBeanInfo(row))
            __RawPush(folderId, row, true);
    }

    void Push(const CEMailFolderLinkBeanID& linkId) override {
        if (m_stopped)
            return;
        if (const auto link = GetContext()->AppRes()->EMailFolderLinkManager()->GetEMailLink(linkId))
            Push(link->GetEMailRecordId(), link->GetFolderId());
    }

    // Nobody waits for these, so they line up at the end.
    void Push(int folderId, unsigned int,
              const boost::shared_ptr<EMailNS::CEMailTextPartBean>& row) override {
        if (!m_stopped)
            __RawPush(folderId, *row, false);
    }

    // A refusal noted at 10:00:00 counts until just before 10:01:00. Older entries may stay in the
    // map without effect. The steady clock keeps the minute right when the system time is changed.
    bool IsRefused(int mailId) const override {
        const auto refused = m_refused.find(mailId);
        return refused != m_refused.end() && Clock::now() < refused->second + kPauseAfterRefusal;
    }

    void FetchAwaited() override {
        m_retry.Cancel();
        // The list is taken out first, so that a text that fails anew goes to a fresh one. The
        // refusal is lifted before the push, because __RawPush turns refused mails away.
        for (const CRequestItemInfo& request : std::exchange(m_failed, {})) {
            m_refused.erase(request.row.contentid);
            __RawPush(request.folderId, request.row, true);
        }
    }

    void FetchMissing() override {
        const auto services = m_stopped ? nullptr : GetContext()->AppRes();
        // The store's first answer sets m_missing, which stays set even when it has run empty.
        // From then on, a call only goes on with what is left.
        if (m_missing)
            __RunNext();
        else if (services)
            services->EMailSyncToDbLoop()->ASyncFindMissingTexts([self = weak_from_this()](const auto& ids) {
                UILoop::Post(BindWeak(self, &CEMailTextRequestQueueImpl::__OnMissing, ids));
            });
    }

    void FetchAgain(int mailId) override {
        // A running download can't be exchanged midway. The flag keeps __OnDownlaodResult from
        // storing it, and __RunNextTask calls this method again once m_running is cleared.
        if (mailId == m_running) {
            m_isOutdated = true;
            return;
        }
        const auto mail = m_stopped ? nullptr : GetContext()->AppRes()->EMailInfoManager()->GetEMail(mailId);
        const auto part = mail ? mail->GetTextPart() : nullptr;
        if (EMailNS::CEMailTextPartBean row; part && part->GetRawBeanInfo(row)) {
            // Either entry, as recent or as refused, would make __RawPush drop the request.
            m_recent.Remove(row.m_key);
            m_refused.erase(mailId);
            __RawPush(0, row, false);
        }
    }

    // Holds are counted, so overlapping ones add up: called at 0 and at 300 ms, they last until
    // 800 ms. What is running goes on, and awaited texts still start.
    void HoldBack() override {
        ++m_holds;
        UILoop::DelayPost(BindWeak(weak_from_this(), &CEMailTextRequestQueueImpl::__EndHold), kHoldTime);
    }

    // Sets the flag that __OnDownlaodResult reads before it stores and __RunNextTask before it
    // goes on. m_places is emptied along with m_waiting, as its iterators point into that list.
    void Stop() override {
        m_stopped = true;
        m_waiting.clear();
        m_places.clear();
        m_failed.clear();
        m_missing.reset();
        m_retry.Cancel();
        m_loop.Stop();
    }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::minutes kPauseAfterRefusal{1};
    static constexpr std::size_t kRemembered = 40;
    static constexpr int kHoldTime = 500; // on a slow line, the texts go on between the batches

    // Asked for at each sign-in, such a text would keep away all the rest from a server that allows one
    // connection only.
    bool __EndsConnections(int code, int mailId) {
        // Hang-ups count only while the line isn't down. The first one gives false; the second
        // gives true and clears the count, so that a later attempt starts from zero.
        const auto network = GetContext()->NetworkSolution();
        if (code != kHangUp || !network || network->GetLine().IsDown())
            return false;
        const bool isOften = ++m_hangUps[mailId] >= kMostHangUps;
        if (isOften)
            m_hangUps.erase(mailId);
        return isOften;
    }

    void __EndHold() {
        --m_holds;
        __RunNext();
    }

    // Turns away mails that are running, recent or refused. A running one still takes note that
    // somebody waits by now, which decides in __RunNextTask whether a failure is retried.
    void __RawPush(int folderId, const EMailNS::CEMailContentPartBean& row, bool priority) {
        if (row.contentid == m_running)
            m_isRunningAwaited |= priority;
        if (row.contentid == m_running || m_recent.Contains(row.m_key) || IsRefused(row.contentid))
            return;
        // A new entry holds an empty iterator until the next lines set it. A mail that already
        // waits keeps the row and folder of its first push.
        const auto [known, isNew] = m_places.try_emplace(row.contentid);
        if (isNew)
            known->second = m_waiting.insert(m_waiting.end(), {row, folderId});
        if (priority) {
            known->second->isAwaited = true;
            // splice moves the node itself, so the iterator in m_places stays valid. The text
            // asked for last comes first.
            m_waiting.splice(m_waiting.begin(), m_waiting, known->second);
        }
        __RunNext();
    }

    // Only the first answer counts. When FetchMissing was called again before it came, the second
    // list is ignored.
    void __OnMissing(const std::vector<int>& mailIds) {
        if (m_stopped || m_missing)
            return;
        m_missing = mailIds;
        // Mails that already wait have their turn from m_waiting.
        std::erase_if(*m_missing, [this](int id) { return m_places.contains(id); });
        __RunNext();
    }

    // Without a line they would all fail. The next sign-in goes on with them.
    bool __TakeMissing() {
        const auto services = GetContext()->AppRes();
        const auto network = GetContext()->NetworkSolution();
        if (!services || !network || network->GetLine().IsDown())
            return false;
        // Goes through the ids from the back until one still lacks its text, and queues just that
        // one, so rows are read as turns come up. __RunNext calls this only with m_waiting empty,
        // so the mail can't have an entry in m_places yet.
        while (m_missing && !m_missing->empty()) {
            const int mailId = m_missing->back();
            m_missing->pop_back();
            const auto row = services->EMailDatabaseManager()->GetEMailTextPart(mailId);
            if (!row.IsValid() || !row->m_text.empty() || m_recent.Contains(row->m_key) || IsRefused(mailId))
                continue; // it has been asked for meanwhile
            m_places[mailId] = m_waiting.insert(m_waiting.end(), {*row.GetBean(), 0});
            return true;
        }
        return false;
    }

    void __RunNext() {
        // The order of the conditions matters: once the second holds, m_waiting has a first
        // element, which the third one reads. During a hold only an awaited text may start; a
        // missing one that was taken up stays in the list.
        while (!m_running && (!m_waiting.empty() || __TakeMissing()) &&
               (m_holds == 0 || m_waiting.front().isAwaited)) {
            const auto request = std::make_shared<CRequestItemInfo>(std::move(m_waiting.front()));
            m_waiting.pop_front();
            m_places.erase(request->row.contentid);
            // They are there already when __RequestRest has put the request back. Finding them
            // again would fetch the first text twice.
            if (request->parts.empty())
                FindParts(*GetContext()->AppRes(), *request);
            m_isRunningAwaited = request->isAwaited;
            __RequestEMailText(request);
        }
    }

    void __RequestEMailText(const request_t& request) {
        const EMailNS::CEMailContentPartBean& wanted = request->parts.front();
        auto part = FindOnServer(*GetContext(), wanted, request->folderId);
        // Without a place on the server m_running stays 0, so the loop in __RunNext goes on with
        // the next request.
        if (!part)
            return;
        part->charset = wanted.m_charset;
        part->passCharset = true;
        m_running = request->row.contentid;
        IEMailOneSolution::Of(GetContext())
            ->DownloadText(*part,
                           BindWeak(weak_from_this(), &CEMailTextRequestQueueImpl::__PostResult, request));
    }

    // A mail of many texts keeps nobody waiting for another.
    void __RequestRest(const request_t& request) {
        // Cleared so that __RunNext may start another text. __RequestEMailText sets it again if
        // this mail goes on at once.
        m_running = 0;
        if (!m_waiting.empty() && m_waiting.front().isAwaited) {
            // Saved in the request, as the next text's turn overwrites m_isRunningAwaited.
            request->isAwaited = m_isRunningAwaited;
            // The rest goes behind the last awaited request. With A and B awaited and C not, it is
            // put between B and C, and A runs next.
            const auto place = std::ranges::find(m_waiting, false, &CRequestItemInfo::isAwaited);
            m_places[request->row.contentid] = m_waiting.insert(place, *request);
        } else {
            __RequestEMailText(request);
        }
        __RunNext();
    }

    // Moves the result to m_loop, so that working through a long text doesn't hold up the UI loop.
    void __PostResult(const request_t& request, int code, const text_t& text) {
        m_loop.Post(
            BindWeak(weak_from_this(), &CEMailTextRequestQueueImpl::__OnDownlaodResult, request, code, text));
    }

    // On the texts' own loop. The next one is fetched meanwhile, but no further one: they would pile up
    // there.
    void __OnDownlaodResult(const request_t& request, int code, const text_t& text) {
        const EMailNS::CEMailContentPartBean& row = request->row;
        // With nothing collected yet the code stays kNotOnServer, and the mail itself is taken for
        // gone.
        if (code == kNotOnServer && !request->text.IsEmpty()) { // the others are read all the same
            code = 0;
            request->text.AddText("text/plain", CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText(
                                                    "The server doesn't hand over this part of the text.")));
        } else if (code == 0) {
            const std::string& type = request->parts.front().m_mimeType;
            // Taken out, so that only the first text is tested for showing anything. The other
            // form, when its turn comes, is added whatever it holds.
            const auto otherForm = std::exchange(request->otherForm, {});
            const std::string said = text ? *text : "";
            if (!otherForm || ShowsAnything(said)) {
                // The notice needs both: HTML that may show something elsewhere, and another form
                // that has something to say itself.
                if (std::exchange(request->mayDiffer, false) && ShowsAnything(said))
                    request->text.AddText(
                        "text/plain", CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText(
                                          "Other programs may show something else than this plain text:")));
                request->text.AddText(type, said);
            } else {
                request->mayDiffer = MayShowElsewhere(said);
                // Put second, behind the part that is dropped below, so that it is fetched next
                // and before any further text.
                request->parts.insert(request->parts.begin() + 1, *otherForm);
            }
        }
        if (code == 0) {
            request->parts.pop_front();
            // Pictures are added by content id without a download, until a text is at the front
            // again.
            for (; !request->parts.empty() && MimeUtils::IsImage(request->parts.front().m_mimeType);
                 request->parts.pop_front())
                request->text.AddPicture(request->parts.front().m_contentId);
            if (!request->parts.empty()) {
                UILoop::Post(BindWeak(weak_from_this(), &CEMailTextRequestQueueImpl::__RequestRest, request));
                return;
            }
        }
        // Read before the post, because __RunNextTask clears the flag and may run while this
        // method is still at work.
        const bool isOutdated = m_isOutdated;
        // Posted before the text is stored, so that the next download overlaps with the storing.
        // The new item has only the row and the folder, so a retry begins again with the first
        // part.
        UILoop::Post(BindWeak(weak_from_this(), &CEMailTextRequestQueueImpl::__RunNextTask, code,
                              CRequestItemInfo{row, request->folderId}));
        const auto services = GetContext()->AppRes();
        if (code == kNotOnServer)
            PostToAccount(GetContext(),
                          [request](CApplicationResource& later) { TellThatItIsGone(later, *request); });
        if (code != 0 || isOutdated || m_stopped || !services)
            return;
        const auto whole = boost::make_shared<std::string>(request->text.Get());
        if (whole->empty()) // it would count as one that is still to come
            *whole = " ";
        StoreText(*services, row, request->text, whole);
    }

    // Decides what becomes of a text. Success makes it recent. A part that isn't on the server, or
    // a second hang-up, refuses the mail for a minute. kNotNow for an awaited text both refuses it
    // and schedules a retry. Other failures are retried without notice while somebody waits, and
    // dropped otherwise.
    void __RunNextTask(int code, const CRequestItemInfo& request) {
        if (m_stopped)
            return;
        const bool isGivenUp = __EndsConnections(code, request.row.contentid);
        // Worked out before __RunNext below, which sets m_isRunningAwaited for the next text.
        const bool isStillAwaited = !isGivenUp && code != 0 && code != kNotOnServer && m_isRunningAwaited;
        if (code == 0) {
            m_hangUps.erase(request.row.contentid);
            m_recent.Add(request.row.m_key);
            m_retry.OnSuccess();
        } else if (isStillAwaited) {
            m_failed.push_back(request);
            m_retry.Schedule([this] { FetchAwaited(); });
        }
        m_running = 0;
        // Must come after m_running is cleared, or FetchAgain would only set the flag again, and
        // after the key is added to m_recent, from which FetchAgain removes it.
        if (m_isOutdated.exchange(false))
            FetchAgain(request.row.contentid);
        __RunNext();
        if (code != kNotOnServer && !isGivenUp && !(code == kNotNow && isStillAwaited))
            return;
        const int mailId = request.row.contentid;
        // Noted before the signal is fired, so that a listener that asks IsRefused gets true.
        m_refused[mailId] = Clock::now();
        if (const auto notify = GetContext()->UINotifyManager())
            notify->onEMailContentDbChange.Fire({mailId});
    }

    // Each account has one: an endless text takes minutes, for which the others' mail can't wait.
    LoopNS::CLoopInstance m_loop{"loop.email.text"};
    // A list, as the iterators in m_places must outlast inserts, erasures and moves to the front.
    std::list<CRequestItemInfo> m_waiting;
    std::unordered_map<int, std::list<CRequestItemInfo>::iterator> m_places; // by mail id
    int m_running = 0;                                                       // a mail id
    bool m_isRunningAwaited = false;
    // Set on the UI loop and read on m_loop too, hence atomic, like m_stopped.
    std::atomic<bool> m_isOutdated = false; // the one that is running, as another folder's copy counts by now
    std::optional<std::vector<int>> m_missing; // mail ids, the next one last; none until the store tells them
    std::vector<CRequestItemInfo> m_failed;    // for no fault of theirs; they are awaited
    // An entry goes when the text arrives or when the mail is given up.
    std::map<int, int> m_hangUps;              // by mail id
    CRetry m_retry;
    int m_holds = 0;
    std::atomic<bool> m_stopped = false;
    // Bridges the time between the end of a download and the stored text, in which the mail may
    // still look as if it had none.
    CRecentKeys m_recent{kRemembered};
    std::map<int, Clock::time_point> m_refused; // by mail id
};

} // namespace

// Shared ownership is what weak_from_this relies on in the callbacks.
boost::shared_ptr<CEMailTextRequestQueue>
CEMailTextRequestQueue::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailTextRequestQueueImpl>(context);
}

} // namespace Varnu::PluginNS
