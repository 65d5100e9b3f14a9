/*
 * Runs the work on the index file on one thread: searches, changes and catching up become tasks
 * with a priority, which __Post wraps so that a failure is noted and a damaged file leads to a new
 * catch-up. Changes gather in a batch until the thread gets to it. Catching up goes in small
 * steps, each of which posts the next. m_mutex guards m_stopping and m_batch, and once Stop has
 * set the former, no further task is posted.
 */
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/loop/OrderedPoster.h"
#include "Postwerk/email/store/fulltext/IndexCatchUp.h"

#include <atomic>
#include <boost/enable_shared_from_this.hpp>
#include <boost/make_shared.hpp>
#include <cstdlib>

namespace Varnu::PluginNS {

namespace {

constexpr int kSearchPriority = 10, kWritePriority = 0, kCatchUpPriority = -1;
constexpr int kFewestHits = 100;
constexpr std::size_t kChangesPerTransaction = 200;
constexpr std::size_t kCatchUpStep = 50; // a search waits for one step
constexpr std::chrono::seconds kStopPatience(2);

class CEMailFullTextSearchDatabaseImpl
    : public CEMailFullTextSearchDatabase,
      public boost::enable_shared_from_this<CEMailFullTextSearchDatabaseImpl> {
public:
    explicit CEMailFullTextSearchDatabaseImpl(const boost::shared_ptr<CEMailContext>& context)
        : CEMailFullTextSearchDatabase(context)
        , m_file(context) {}
    ~CEMailFullTextSearchDatabaseImpl() override { m_loop->Stop(); }

    void AddItem(const std::string& mailId, const std::string& plainText) override {
        __Queue({std::atoi(mailId.c_str()), false, nullptr, plainText});
    }

    void AddItemSubject(const std::string& mailId,
                        const boost::shared_ptr<FullTextContext_t>& header) override {
        __Queue({std::atoi(mailId.c_str()), false, header});
    }

    void DeleteItem(const std::vector<std::string>& mailIds) override {
        for (const std::string& id : mailIds)
            __Queue({std::atoi(id.c_str()), true});
    }

    void Query(const conditions_t& conditions, int count, const result_callback_t& done,
               const names_t& names) override {
        if (conditions.empty() || !done)
            return;
        __Post(kSearchPriority, [this, conditions, limit = std::max(count, kFewestHits), done, names] {
            // Declared outside the guard, so that done gets an empty list when the search throws.
            // Such an error ends here and doesn't set m_hasFailed.
            std::vector<std::string> ids;
            GuardedCall([&] { ids = m_file.Search(conditions, names, limit); });
            done(ids);
        });
    }

    void CatchUp() override {
        __Post(kWritePriority, [this] {
            // If the two agree, listing the index and comparing it mail by mail is left out.
            if (m_file.TakeComplete() == CIndexCatchUp::CountStored(GetContext())) {
                m_isCaughtUp = true;
                return;
            }
            const auto catchUp = std::make_shared<CIndexCatchUp>(GetContext(), m_file.ListContents());
            m_file.Apply(catchUp->GetRemovals());
            __ContinueCatchUp(catchUp);
        });
    }

    void Stop() override {
        {
            // The lock ends before the wait below, as __Write needs the mutex to finish the
            // batches that are waited for.
            const std::lock_guard lock(m_mutex);
            if (std::exchange(m_stopping, true))
                return;
        }
        // What isn't written in time is caught up with at the next start.
        if (!m_poster.RunOut(kStopPatience)) {
            // Set before the interruption, so that tasks still waiting return without touching the
            // file.
            m_outOfTime = true;
            m_file.Interrupt();
        }
        m_loop->RunInThread([this] {
            // One failed task rules this out until the object is gone, as m_hasFailed is never
            // reset.
            if (m_isCaughtUp && !m_hasFailed && !m_outOfTime)
                GuardedCall([this] { m_file.LeaveComplete(); });
            m_file.Close();
        });
        m_loop->Stop();
    }

private:
    void __Post(int priority, const boost::function<void()>& task) {
        const std::lock_guard lock(m_mutex);
        if (m_stopping)
            return;
        if (!m_loop->IsStarted())
            m_loop->Start();
        // The tasks capture a bare this; self keeps the object alive until they have run.
        m_poster.PriorityPost(priority, [self = shared_from_this(), task] {
            if (self->m_outOfTime)
                return;
            bool isDone = false;
            GuardedCall([&] {
                task();
                isDone = true;
            });
            self->m_hasFailed |= !isDone;
            if (self->m_file.RemoveIfDamaged())
                self->CatchUp();
        });
    }

    // Changes that come while the thread is busy share a transaction.
    void __Queue(index_change_t change) {
        const std::lock_guard lock(m_mutex);
        if (m_stopping)
            return;
        // 450 changes that come while the thread is busy make batches of 200, 200 and 50.
        if (!m_batch || m_batch->size() == kChangesPerTransaction) {
            m_batch = std::make_shared<std::vector<index_change_t>>();
            __Post(kWritePriority, [this, batch = m_batch] { __Write(batch); });
        }
        // The batch was posted while still empty, but __Write can't take it before this line, as
        // it needs the mutex that is held here.
        m_batch->push_back(std::move(change));
    }

    void __Write(const std::shared_ptr<std::vector<index_change_t>>& batch) {
        {
            const std::lock_guard lock(m_mutex);
            // A full batch may have been replaced by a newer one, which has to stay open. After
            // this block nobody adds to the batch any more, so Apply can take its contents without
            // the lock.
            if (m_batch == batch)
                m_batch.reset();
        }
        m_file.Apply(std::move(*batch));
    }

    void __ContinueCatchUp(const std::shared_ptr<CIndexCatchUp>& catchUp) {
        m_isCaughtUp = catchUp->IsDone();
        if (m_isCaughtUp)
            return;
        // With 120 mails missing, the steps take 50, 50 and 20. After Stop has begun, __Post drops
        // the next step and m_isCaughtUp stays false.
        __Post(kCatchUpPriority, [this, catchUp] {
            m_file.Apply(catchUp->ReadNext(kCatchUpStep));
            __ContinueCatchUp(catchUp);
        });
    }

    CSearchIndexFile m_file;
    // Has to stand before m_poster, which is built from it.
    const boost::shared_ptr<ICommonLoopAction> m_loop = CreateNamedLoop("loop.email.fulltext");
    COrderedPoster m_poster{m_loop};
    std::atomic<bool> m_outOfTime = false;
    // On the index's thread: whether the file has what the store had at the start, and all that came later.
    bool m_isCaughtUp = false, m_hasFailed = false;

    // Recursive because __Queue calls __Post while it holds the lock.
    std::recursive_mutex m_mutex; // for what follows
    bool m_stopping = false;
    std::shared_ptr<std::vector<index_change_t>> m_batch; // the last that is posted, while it still waits
};

} // namespace

boost::shared_ptr<CEMailFullTextSearchDatabase>
CEMailFullTextSearchDatabase::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailFullTextSearchDatabaseImpl>(context);
}

} // namespace Varnu::PluginNS
