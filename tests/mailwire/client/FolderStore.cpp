/*
 * Plays the local side of a folder synchronisation. Policy takes the callbacks and posts the work
 * to the store's writer, which changes the mail map under m_mutex. For a batch of uids, the writer
 * first removes what the server no longer lists, then answers with what is to be fetched; headers
 * and flags come back through further callbacks. The end of a run goes through the same queue, so
 * whoever sees it also sees the writes posted before it.
 */
#include "tests/mailwire/client/FolderStore.h"

#include "tests/support/Patience.h"

#include <algorithm>

class FolderStore::Policy : public CBaseMiniComImplT<Policy, IFolderSyncPolicy> {
public:
    Policy(std::shared_ptr<FolderStore> store, const Options& options)
        : m_store(std::move(store))
        , m_options(options) {}

    void DoFilter(const unsigned* uids, int count, IFolderSyncResponse* response) override {
        // Copied, because the writer reads the uids after this call has returned.
        const std::vector<unsigned> batch(uids, uids + count);
        const CMiniComPointerT<IFolderSyncResponse> held = response;
        // The window runs from the first uid of this batch up to, but without, that of the batch
        // before. Batches {7, 9} and then {3, 5} give the windows from 7 on and from 3 to 6. A
        // batch must not be empty, or front() has nothing to return.
        const unsigned end = std::exchange(m_previousFirst, batch.front());
        {
            const std::lock_guard lock(m_store->m_mutex);
            m_store->m_batches.push_back(batch);
        }
        // An unanswered batch is still recorded and still moves the window, so its uids are not
        // compared with the store. With 1 here, the first batch gets no answer and the second
        // does.
        if (m_options.unansweredBatches-- > 0)
            return;
        m_store->m_writer->Post(
            [=, store = m_store, asksFlags = m_options.asksFlags, answersAfter = m_options.answersAfter] {
                // An unset future has no state and may not be waited for. A set one holds up the
                // writer, and with it all that is posted later.
                if (answersAfter.valid())
                    answersAfter.wait();
                store->Filter(batch.front(), end, batch, held.Get(), asksFlags);
            });
    }
    void OnSyncFinished(int) override {
        // Set at once, so that IsContinue says no from here on, while the count waits its turn
        // behind the writes.
        m_options.isSynced = true;
        m_store->m_writer->Post([store = m_store] {
            const std::lock_guard lock(store->m_mutex);
            ++store->m_finished;
            store->m_changed.notify_all();
        });
    }
    void DoWithHeaderList(IDllJsonData* mails) override {
        m_store->m_writer->Post([store = m_store, mails = Record(mails)] { store->StoreMails(mails.Get()); });
    }
    void DoWithFlagList(IDllJsonData* flags) override {
        // Bounds the first window: with a uidnext of 10, a local mail 10 or above stays, though
        // the batch does not list it.
        if (flags->HasItem("uidvalidity") && !flags->HasItem("gone"))
            m_previousFirst = flags->GetInt32("uidnext");
        m_store->m_writer->Post([store = m_store, flags = Record(flags)] { store->StoreFlags(flags.Get()); });
    }
    bool IsContinue(IDllJsonData*) override { return !m_options.isSynced; }
    void DoWhenError(IDllErrorCode* error) override {
        // Recorded here and not by the writer, so an error can show before writes that were posted
        // earlier.
        const std::lock_guard lock(m_store->m_mutex);
        m_store->m_errors.emplace_back(error);
        m_store->m_changed.notify_all();
    }

private:
    const std::shared_ptr<FolderStore> m_store;
    Options m_options;
    // 0 means that the window has no upper end.
    unsigned m_previousFirst = 0;
};

FolderStore::~FolderStore() {
    // Each posted task holds the store, so this runs only when none of them is left.
    m_writer->Stop();
}

CMiniComPointerT<IFolderSyncPolicy> FolderStore::MakePolicy(const Options& options) {
    // Needs a store owned by a shared_ptr, which Create ensures. The policy shares that ownership,
    // so late callbacks still find the store.
    return new Policy(shared_from_this(), options);
}

CMiniComPointerT<IEMailFolderSync> FolderStore::Start(MailClient& client, const char* folder) {
    CMiniComPointerT<IEMailFolderSync> sync;
    client.GetLib().CreateSyncFolder(folder, MakePolicy().Get(), sync.Receive());
    sync->Start();
    return sync;
}

// Compares the local mails from first up to, but without, end with the batch. With 3, 4, 5 and 8
// here, a batch {3, 5, 6} and an end of 8, mail 4 is removed, 8 lies outside and stays, and 6 is
// to be fetched.
void FolderStore::Filter(unsigned first, unsigned end, const std::vector<unsigned>& uids,
                         IFolderSyncResponse* response, bool asksFlags) {
    const std::set<unsigned> listed(uids.begin(), uids.end());
    std::vector<unsigned> known, toFetch;
    {
        const std::lock_guard lock(m_mutex);
        auto mail = m_mails.lower_bound(first);
        while (mail != m_mails.end() && (end == 0 || mail->first < end)) {
            known.push_back(mail->first);
            if (listed.contains(mail->first)) {
                ++mail;
            } else {
                // The iterator to the erased mail is dead; erase returns the next one, so only the
                // other branch steps on.
                mail = m_mails.erase(mail);
                ++m_removed;
            }
        }
    }
    // Needs both ranges sorted, which the set and the order of the map provide.
    std::set_difference(listed.begin(), listed.end(), known.begin(), known.end(),
                        std::back_inserter(toFetch));
    // Only after the difference, which would otherwise name every listed mail as one to fetch.
    if (!asksFlags)
        known.clear();
    // Called without the mutex, so that a callback set off by the answer can lock it.
    response->Answer(toFetch.empty() ? nullptr : toFetch.data(), static_cast<int>(toFetch.size()),
                     known.empty() ? nullptr : known.data(), static_cast<int>(known.size()));
}

void FolderStore::StoreMails(IDllJsonData* mails) {
    const std::lock_guard lock(m_mutex);
    for (const Record& mail : Items(mails)) {
        Record header;
        mail->GetJsonData("header", header.Receive());
        m_mails[static_cast<unsigned>(mail->GetInt32("uid"))] = {mail->GetInt32("flag"),
                                                                 header->GetString("subject")};
    }
}

// Takes three kinds of record: uids that are gone, the state of the folder, or a list of flags.
// The first two return early, as they are no lists of flags.
void FolderStore::StoreFlags(IDllJsonData* flags) {
    const std::lock_guard lock(m_mutex);
    if (flags->HasItem("gone")) {
        Record gone;
        flags->GetJsonData("gone", gone.Receive());
        // An item is the uid itself and so has no key. erase returns 0 for a mail that is not
        // here, which then does not count as removed.
        for (const Record& uid : Items(gone.Get()))
            m_removed += static_cast<int>(m_mails.erase(static_cast<unsigned>(uid->GetInt32(nullptr))));
        return;
    }
    if (flags->HasItem("uidvalidity")) {
        // Uids mean nothing under another uidvalidity, so all mails go, without being counted in
        // m_removed. The old value starts at 0, so the first report of another one clears the map
        // too.
        if (std::exchange(m_uidValidity, flags->GetInt32("uidvalidity")) != flags->GetInt32("uidvalidity"))
            m_mails.clear();
        return;
    }
    for (const Record& flag : Items(flags))
        m_mails[static_cast<unsigned>(flag->GetInt32("uid"))].flags = flag->GetInt32("flag");
}

FolderStore::Mails FolderStore::GetMails() const {
    const std::lock_guard lock(m_mutex);
    return m_mails;
}

void FolderStore::SetMails(Mails mails) {
    const std::lock_guard lock(m_mutex);
    m_mails = std::move(mails);
}

// Compares counters, so an end that came before the call is not missed. With 2 ends and none seen,
// it returns at once and the next call waits for a third. Returns false when the time runs out.
bool FolderStore::WaitForFinish() {
    std::unique_lock lock(m_mutex);
    const bool finished =
        m_changed.wait_for(lock, Patience(), [this] { return m_finished > m_seenFinished; });
    m_seenFinished = m_finished;
    return finished;
}

bool FolderStore::HasFinished() const {
    const std::lock_guard lock(m_mutex);
    return m_finished > 0;
}

std::vector<Outcome> FolderStore::GetErrors() const {
    const std::lock_guard lock(m_mutex);
    return m_errors;
}

std::vector<std::vector<unsigned>> FolderStore::GetBatches() const {
    const std::lock_guard lock(m_mutex);
    return m_batches;
}

int FolderStore::GetRemovedCount() const {
    const std::lock_guard lock(m_mutex);
    return m_removed;
}
