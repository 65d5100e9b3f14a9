/*
 * Starts and stops the writer and wraps each operation into a task for the one write loop.
 * Operations call a posting helper, which adds a transaction and, where asked, a report of the
 * outcome; all helpers end in __SafePostEx, which turns work away while the writer is stopped.
 * Init must have succeeded before anything is accepted.
 */
#include "Postwerk/email/sync/writer/EMailSyncToDbLoopActionImpl.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/writer/Outcome.h"
#include "Postwerk/email/sync/writer/ServerChange.h"

namespace Varnu::PluginNS {

using namespace EMailNS;
using Writer = EMailSyncToDbLoopActionImpl;

boost::shared_ptr<IEMailSyncToDbLoopAction>
IEMailSyncToDbLoopAction::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<Writer>(context);
}

void Writer::Init() {
    const auto services = GetContext()->AppRes();
    services->EMailDatabaseWriteManager()->Init();
    FollowChangeOfServer(services); // where that fails, the account must not meet the new server
    GuardedCall([&] { services->CalendarDatabaseWriteManager()->Init(); }); // mail works without it
    CEMailWriteDatabaseLoop::GetInstance()->Check();
    // Last, so that no task is taken before the databases are ready. A throw above leaves the
    // writer stopped.
    m_isStopped = false;
}

void Writer::Stop() {
    // Tasks already in the loop aren't withdrawn.
    m_isStopped = true;
}

void Writer::__SafePostEx(int priority, work_t work) {
    if (m_isStopped)
        return;
    // Holds the context and the work, but not the writer itself, which needn't live until the task
    // runs.
    auto run = [context = GetContext(), work = std::move(work)] {
        // Without services the work is skipped.
        if (const auto services = context->AppRes()) {
            write_task_t task(services);
            work(task);
        }
    };
    CEMailWriteDatabaseLoop::GetInstance()->SafePost(std::move(run), priority);
}

void Writer::__SafePost(work_t work, int priority) {
    __SafePostEx(priority,
                 [work = std::move(work)](write_task_t& task) { task.Commit([&] { work(task); }); });
}

void Writer::__PostWithResult(work_t work, result_t done, int priority) {
    __SafePostEx(priority,
                 [work = std::move(work), outcome = COutcome::For(std::move(done))](write_task_t& task) {
                     try {
                         task.Commit([&] { work(task); });
                     } catch (...) {
                         outcome->Tell(false); // before the next task's
                         // Passed on, so the loop learns of the failure as well.
                         throw;
                     }
                     outcome->Tell(true);
                 });
}

void Writer::__PostToCalendar(std::function<void(CCalendarDatabaseManager&)> work, result_t done) {
    __SafePostEx(kUrgent, [work = std::move(work), done = std::move(done)](write_task_t& task) {
        const auto calendar = task.Services().CalendarDatabaseWriteManager();
        // The calendar has a transaction of its own, apart from task.Commit. Done follows only
        // when it has ended without a throw.
        calendar->InTransaction([&] { work(*calendar); });
        if (done)
            done(true);
    });
}

} // namespace Varnu::PluginNS
