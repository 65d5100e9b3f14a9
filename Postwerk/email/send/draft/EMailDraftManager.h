#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

#include <boost/enable_shared_from_this.hpp>

#include <functional>
#include <map>
#include <mutex>
#include <set>

namespace Varnu::PluginNS::EMailNS {

// An account's drafts. It never waits for a write, and yet every read sees all that was saved or deleted
// before it. UI thread.
class CEMailDraftManager : public CBaseContextObject,
                           public boost::enable_shared_from_this<CEMailDraftManager> {
public:
    static boost::shared_ptr<CEMailDraftManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    // Null once the account has stopped.
    static boost::shared_ptr<CEMailDraftManager> Of(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // The item that is shared under this id. An unknown id gets an empty draft, which the outbox doesn't
    // list.
    draft_ptr CreateOrGet(const std::string& id);
    // An empty draft that is neither shared nor stored.
    draft_ptr FakeDraft(const std::string& id);
    // A new item with what was saved last; null when there is no such draft.
    draft_ptr GetExists(const std::string& id);

    // Saves columns and attachments together. False, and nothing is saved, when the draft doesn't exist.
    bool SyncDraft(const draft_ptr& item);
    // The same, also for a draft that doesn't exist yet. `written` hears from each attempt, on the UI thread:
    // after a failure another one follows, until the draft is stored anew or deleted.
    using written_t = std::function<void(bool)>;
    void Store(const draft_ptr& item, const written_t& written = {});
    // Changes what was saved last, if the draft still exists.
    void Change(const std::string& id, const std::function<void(CEMailDraftItemInfo&)>& change);
    // Adds it to the draft that the bean names.
    boost::shared_ptr<CDraftAttachmentInfo> CreateAttachment(const DraftAttachmentBean& bean);
    bool Delete(const std::string& id) { return DeleteList({id}); }
    bool DeleteList(const std::vector<std::string>& ids);
    // Handles events until the writer has tried each draft that isn't written yet. False: one is in memory
    // only.
    bool AwaitWrites();
    // The writer has refused it, so no list shows it until there is room, and the program's end takes it
    // away.
    bool IsOnlyInMemory(const std::string& id);
    // In this run of the program, and not stored again since. Any thread.
    bool IsDeleted(const std::string& id) const {
        const std::lock_guard lock(m_deletedMutex);
        return m_deleted.contains(id);
    }

    // The outbox, newest first, and its counts. These follow the written rows, as the store's listener does.
    void LoadSentList();
    const std::vector<draft_ptr>& GetSentList() const { return m_sentList; }
    int GetDraftCount();
    int GetSendErrorCount();

    draft_attachment_list_t LoadAttachmentList(const std::string& id);

private:
    struct unwritten_t {
        draft_ptr draft; // null: deleted
        unsigned serial = 0;
        written_t written = {};
        bool isRefused = false;  // by the writer, which will be asked again
        bool wasRefused = false; // the same, of what was to be written before
    };

    draft_ptr __Read(const std::string& id);
    std::function<void(bool)> __RememberUntilWritten(const std::vector<std::string>& ids,
                                                     const draft_ptr& draft, const written_t& written);
    void __OnWritten(unsigned serial, bool isWritten);
    void __TryAgain(unsigned serial);

    std::vector<draft_ptr> m_sentList;
    std::map<std::string, draft_ptr> m_drafts;
    // What is on its way into the database, or could not be written there.
    std::map<std::string, unwritten_t> m_unwritten;
    unsigned m_serial = 0;
    mutable std::mutex m_deletedMutex;
    std::set<std::string> m_deleted;
};

} // namespace Varnu::PluginNS::EMailNS
