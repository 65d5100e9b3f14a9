/*
 * Runs database work on one thread, larger priorities first, and catches what a task throws. Both
 * public posts go through __Post to m_poster, but only SafePost puts a session around the task.
 * Finish shuts out other threads before it runs the queue down, then clears and stops the loop.
 */
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "OrmLib/orm/DatabaseError.h"
#include "OrmLib/session/OrmSession.h"
#include "Postwerk/email/store/EMailDatabaseLifeCycle.h"

namespace Varnu::PluginNS::EMailNS {
namespace {

void RunSafely(const LoopTask& task) {
    try {
        task();
    } catch (const ZQ::ORM::CDatabaseError&) {
        CEMailDatabaseLifeCycle::OnWriteDbError();
    } catch (...) {
        LogCaughtException();
    }
}

} // namespace

CEMailWriteDatabaseLoop::CEMailWriteDatabaseLoop() : CLoopInstance("loop.db.write"), m_poster(GetLoop()) {}

void CEMailWriteDatabaseLoop::SafePost(LoopTask task, int priority) {
    __Post(priority, [this, task = std::move(task)] {
        const auto session = std::make_shared<ZQ::ORM::COrmSession>();
        RunSafely(task);
        // Keeps the session alive until this empty task runs: after the listener tasks at 100 that
        // the task has posted, before further work at 0 to 2.
        __Post(kSessionEndPriority, [session] {});
    });
}

void CEMailWriteDatabaseLoop::SafePriorityPost(int priority, LoopTask task) {
    __Post(priority, [task = std::move(task)] { RunSafely(task); });
}

void CEMailWriteDatabaseLoop::__Post(int priority, LoopTask task) {
    // While finishing, a running task may still post; otherwise its session end and its listeners
    // would be dropped.
    if (!m_finishing || IsCurrentThread())
        m_poster.PriorityPost(priority, std::move(task));
}

void CEMailWriteDatabaseLoop::Finish(std::chrono::milliseconds limit) {
    m_finishing = true;
    m_poster.RunOut(limit);
    // Between two tasks, so that none is left running when the databases close.
    Run([this] { GetLoop()->Clear(); });
    Stop();
    m_finishing = false;
}

} // namespace Varnu::PluginNS::EMailNS
