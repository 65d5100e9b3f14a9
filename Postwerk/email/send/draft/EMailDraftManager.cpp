/*
 * Keeps an account's drafts readable while their writes are still under way. Store and DeleteList
 * note each change in m_unwritten under a serial and hand it to the writer; its answer comes back
 * through the UI loop and either drops the entry or leaves it marked for another attempt. __Read
 * looks into that map before the database, which is why a read sees the last save at once.
 * m_drafts is separate from this: it holds the items that callers share by id.
 */
#include "Postwerk/email/send/draft/EMailDraftManager.h"

#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/draft/AttachedCopies.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS::EMailNS {
namespace {

constexpr int kRetryDelay = 5000;

boost::shared_ptr<IEMailDatabaseReadManager> Reader(const boost::shared_ptr<CEMailContext>& context) {
    const auto services = context->AppRes();
    return services ? services->EMailDatabaseManager() : nullptr;
}

boost::shared_ptr<IEMailSyncToDbLoopAction> Writer(const boost::shared_ptr<CEMailContext>& context) {
    const auto services = context->AppRes();
    return services ? services->EMailSyncToDbLoop() : nullptr;
}

} // namespace

boost::shared_ptr<CEMailDraftManager>
CEMailDraftManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailDraftManager>(context);
}

boost::shared_ptr<CEMailDraftManager>
CEMailDraftManager::Of(const boost::shared_ptr<CEMailContext>& context) {
    const auto services = context ? context->AppRes() : nullptr;
    return services ? services->EMailDraftManager() : nullptr;
}

draft_ptr CEMailDraftManager::CreateOrGet(const std::string& id) {
    if (const auto shared = m_drafts.find(id); shared != m_drafts.end())
        return shared->second;
    if (const auto stored = GetExists(id))
        return stored;
    const auto draft = FakeDraft(id);
    Store(draft);
    // Store has just put a clone under this id. The item itself takes its place, so that the
    // caller and later calls share one object.
    return m_drafts[id] = draft;
}

draft_ptr CEMailDraftManager::FakeDraft(const std::string& id) {
    const auto bean = boost::make_shared<CEMailDraftBean>();
    // The item's constructor takes the context from the bean and looks up attachments by its id,
    // so both must be set before it runs.
    bean->SetContext(GetContext());
    bean->m_guid = id;
    return boost::make_shared<CEMailDraftItemInfo>(bean);
}

draft_ptr CEMailDraftManager::GetExists(const std::string& id) {
    const auto draft = __Read(id);
    return draft ? m_drafts[id] = draft : nullptr;
}

bool CEMailDraftManager::SyncDraft(const draft_ptr& item) {
    // A deletion that is still under way also reads as null, so a late save doesn't bring a
    // deleted draft back.
    if (!__Read(item->GetEMailId()))
        return false;
    Store(item);
    return true;
}

void CEMailDraftManager::Store(const draft_ptr& item, const written_t& written) {
    // Two clones keep three holders apart: the caller may go on editing its item, m_drafts gets a
    // copy of its own, and this one waits in m_unwritten for the writer's answer or a further
    // attempt.
    const auto saved = item->Clone();
    const std::string& id = saved->GetEMailId();
    CEMailDraftBean row;
    saved->GetRawInfo(row);
    std::vector<DraftAttachmentBean> attachmentRows;
    for (const auto& attachment : saved->GetAttachmentList()) {
        // The id is set before the row is taken, so that the attachments follow a draft whose id
        // has changed.
        attachment->SetGuid(id);
        CAttachedCopies::Follow(*attachment);
        attachment->GetRawInfo(attachmentRows.emplace_back());
    }
    m_drafts[id] = saved->Clone();
    {
        const std::lock_guard lock(m_deletedMutex);
        m_deleted.erase(id);
    }
    const auto done = __RememberUntilWritten({id}, saved, written);
    // Without a writer the attempt counts as failed: the draft stays readable in memory and is
    // tried again after the delay.
    if (const auto writer = Writer(GetContext()))
        writer->AsyncSaveDraft(row, attachmentRows, done);
    else
        done(false);
}

void CEMailDraftManager::Change(const std::string& id,
                                const std::function<void(CEMailDraftItemInfo&)>& change) {
    // This works on a clone of the last save, not on an item that someone is editing, so edits
    // that haven't been stored are not written along with the change.
    if (const auto draft = __Read(id)) {
        change(*draft);
        Store(draft);
    }
}

boost::shared_ptr<CDraftAttachmentInfo>
CEMailDraftManager::CreateAttachment(const DraftAttachmentBean& bean) {
    const auto attachment = CDraftAttachmentInfo::CreateNew(bean);
    // Store clones the draft, so a later change to the returned attachment doesn't reach the saved
    // one. The attachment is returned even when the draft doesn't exist.
    Change(bean.guid, [&](CEMailDraftItemInfo& draft) { draft.GetAttachmentList().push_back(attachment); });
    return attachment;
}

bool CEMailDraftManager::DeleteList(const std::vector<std::string>& ids) {
    for (const auto& id : ids)
        m_drafts.erase(id);
    {
        const std::lock_guard lock(m_deletedMutex);
        m_deleted.insert(ids.begin(), ids.end());
    }
    const auto services = GetContext()->AppRes();
    // The null draft marks a deletion. While the old row is still in the database, __Read finds
    // this entry first and reports that there is no draft.
    const auto written = __RememberUntilWritten(ids, nullptr, {});
    if (!services)
        return true;
    services->EMailSyncToDbLoop()->AsyncDeleteDraft(
        {ids.begin(), ids.end()}, [=, journal = services->EMailSendLoop()->GetJournal()](bool isWritten) {
            if (isWritten) // until then it says that the mail is not to be sent again
                journal->Forget(ids);
            written(isWritten);
        });
    return true;
}

bool CEMailDraftManager::AwaitWrites() {
    // The loop walks a copy, because __TryAgain replaces entries of the map and gives them new
    // serials.
    const auto all = m_unwritten;
    for (const auto& [id, unwritten] : all)
        if (unwritten.draft && unwritten.isRefused)
            __TryAgain(unwritten.serial);
    // Looks at drafts only, not at deletions. has(false) means that one still awaits its answer,
    // has(true) that one was refused. A renewed attempt starts out as not refused, so the loop
    // below waits for it too.
    const auto has = [this](bool isRefused) {
        return std::ranges::any_of(m_unwritten, [=](const auto& entry) {
            return entry.second.draft && entry.second.isRefused == isRefused;
        });
    };
    while (has(false) && CDllApplication::RunLoop()) {
    }
    return !has(true);
}

bool CEMailDraftManager::IsOnlyInMemory(const std::string& id) {
    const auto unwritten = m_unwritten.find(id);
    // While a refused draft is being tried again isRefused is false, and only wasRefused tells of
    // the earlier failure.
    if (unwritten == m_unwritten.end() || !(unwritten->second.isRefused || unwritten->second.wasRefused))
        return false;
    const auto reader = Reader(GetContext());
    const auto row = reader ? reader->GetEmailDraft(id) : BeanPointerT<CEMailDraftBean>();
    // An older row that is ready still puts the draft into the outbox, even though its newest
    // content isn't written.
    return !row.IsValid() || !row->bReady;
}

void CEMailDraftManager::LoadSentList() {
    BeanListT<CEMailDraftBean> rows;
    if (const auto reader = Reader(GetContext()))
        reader->QueryDraftList(rows);
    m_sentList.clear();
    for (const auto& row : rows) {
        const auto shared = m_drafts.find(row->m_guid);
        // DeleteList takes the id out of m_drafts, so a row whose deletion is under way goes to
        // GetExists, which returns null, and is left out.
        if (const auto draft = shared != m_drafts.end() ? shared->second : GetExists(row->m_guid))
            m_sentList.push_back(draft);
    }
}

int CEMailDraftManager::GetDraftCount() {
    const auto reader = Reader(GetContext());
    return reader ? reader->GetDraftCount() : 0;
}

int CEMailDraftManager::GetSendErrorCount() {
    const auto reader = Reader(GetContext());
    return reader ? reader->GetSendErrorCount() : 0;
}

draft_attachment_list_t CEMailDraftManager::LoadAttachmentList(const std::string& id) {
    draft_attachment_list_t attachments;
    // An entry decides alone, even with a null draft: a deleted draft has no attachments, whatever
    // rows are left. The clone lets the caller change the result without touching what waits to be
    // written.
    if (const auto unwritten = m_unwritten.find(id); unwritten != m_unwritten.end()) {
        if (const auto& draft = unwritten->second.draft)
            attachments = draft->Clone()->GetAttachmentList();
    } else if (const auto reader = Reader(GetContext())) {
        for (const auto& row : reader->GetAttachmentList(id))
            attachments.push_back(CDraftAttachmentInfo::CreateNew(*row.GetBean()));
    }
    return attachments;
}

draft_ptr CEMailDraftManager::__Read(const std::string& id) {
    if (const auto unwritten = m_unwritten.find(id); unwritten != m_unwritten.end())
        return unwritten->second.draft ? unwritten->second.draft->Clone() : nullptr;
    const auto reader = Reader(GetContext());
    if (!reader)
        return nullptr;
    const auto row = reader->GetEmailDraft(id);
    if (!row.IsValid())
        return nullptr;
    row->SetContext(GetContext());
    return boost::make_shared<CEMailDraftItemInfo>(*row.GetBean(), LoadAttachmentList(id));
}

// The result is the writer's callback.
std::function<void(bool)> CEMailDraftManager::__RememberUntilWritten(const std::vector<std::string>& ids,
                                                                     const draft_ptr& draft,
                                                                     const written_t& written) {
    // The serial ties an answer to its write. If a draft is saved as 7 and again as 8 before the
    // first answer, the answer to 7 matches no entry, and the newer content stays in memory until
    // 8 is written. All ids of one deletion share a serial.
    const unsigned serial = ++m_serial;
    for (const auto& id : ids) {
        unwritten_t& known = m_unwritten[id];
        // The right side is built from the old entry before it is replaced, so a refusal is
        // remembered through every further attempt until a write succeeds and the entry goes.
        known = {draft, serial, written, false, known.isRefused || known.wasRefused};
    }
    const auto weak = weak_from_this();
    return [=](bool isWritten) {
        if (written)
            UILoop::Post([=] { written(isWritten); });
        UILoop::Post(BindWeak(weak, &CEMailDraftManager::__OnWritten, serial, isWritten));
        if (!isWritten)
            UILoop::DelayPost(BindWeak(weak, &CEMailDraftManager::__TryAgain, serial), kRetryDelay);
    };
}

void CEMailDraftManager::__OnWritten(unsigned serial, bool isWritten) {
    // Marks the entries whatever the answer was; after a success they are erased right below, so
    // the mark lasts only after a failure.
    for (auto& [id, unwritten] : m_unwritten)
        unwritten.isRefused |= unwritten.serial == serial;
    if (isWritten)
        std::erase_if(m_unwritten, [&](const auto& entry) { return entry.second.serial == serial; });
}

// The disk may have been full, and have room by now. What was saved anew meanwhile is left alone.
void CEMailDraftManager::__TryAgain(unsigned serial) {
    // Store and Delete overwrite the very entry that is being handled, including the callback
    // passed on here by reference, so the loop needs its own copy.
    const auto all = m_unwritten;
    for (const auto& [id, unwritten] : all) {
        if (unwritten.serial != serial)
            continue;
        if (unwritten.draft)
            Store(unwritten.draft, unwritten.written);
        else
            Delete(id);
    }
}

} // namespace Varnu::PluginNS::EMailNS
