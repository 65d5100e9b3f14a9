/*
 * Opens the account's mail database and keeps its transactions in step with what memory holds of
 * them. m_inTransaction says whether one is open, and m_markAtBegin where the listeners' notes
 * stood when it began. Atomically opens a transaction or, within one, a savepoint. Whichever way
 * work is undone, __ForgetSince drops the beans and notes that came from it.
 */
#include "Postwerk/email/store/EMailDatabaseManager.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "Postwerk/email/store/EMailDatabaseLifeCycle.h"
#include "Postwerk/email/store/EMailSchema.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/store/listener/EMailDatabaseListener.h"

namespace Varnu::PluginNS::EMailNS {

using ZQ::ORM::CDatabaseError;

void CEMailDatabaseManager::Init() {
    __Open([this] {
        // A first synchronisation spends most of its time on writing the same pages again and again.
        m_database.ExecuteSql("PRAGMA cache_size = -16000");
        if (!CEMailSchema(m_database).CheckVersion())
            CEMailDatabaseLifeCycle::OnTrouble(GetContext(), DatabaseTrouble::Newer);
    });
}

void CEMailDatabaseManager::Close() {
    CEMailWriteDatabaseLoop::GetInstance()->Run([this] {
        m_database.Close();
        // The next transaction would otherwise take itself for a nested one and not begin.
        m_inTransaction = false;
    });
}

void CEMailDatabaseManager::BeginTransaction() {
    if (m_inTransaction)
        return;
    if (m_database.BeginTransaction() != 0)
        throw CDatabaseError("database error: " + m_database.GetTransactionError());
    // Set only after success, so that a failed begin leaves nothing to commit or roll back.
    m_inTransaction = true;
    m_markAtBegin = CBaseListener::GetMark();
}

bool CEMailDatabaseManager::CommitTransaction() {
    try {
        __Commit();
        return true;
    } catch (const CDatabaseError&) {
        CEMailDatabaseLifeCycle::OnWriteDbError();
        return false;
    }
}

void CEMailDatabaseManager::__Commit() {
    // The flag is cleared before the attempt, so a later rollback does nothing after a failed
    // commit. A commit with no transaction open counts as success.
    if (!std::exchange(m_inTransaction, false) || m_database.CommitTransaction() == 0)
        return;
    __ForgetSince(m_markAtBegin);
    throw CDatabaseError("database error: " + m_database.GetTransactionError());
}

void CEMailDatabaseManager::RollbackTransaction() {
    if (!std::exchange(m_inTransaction, false))
        return;
    m_database.RollbackTransaction();
    __ForgetSince(m_markAtBegin);
}

void CEMailDatabaseManager::Atomically(const std::function<void()>& work) {
    if (m_inTransaction)
        return __InSavepoint(work);
    BeginTransaction();
    try {
        work();
    } catch (...) {
        RollbackTransaction();
        throw;
    }
    // Stands outside the try, as __Commit does its own forgetting. It throws, so the caller learns
    // that the work isn't stored.
    __Commit();
}

void CEMailDatabaseManager::__InSavepoint(const std::function<void()>& work) {
    // A mark of its own spares the outer work's notes: if the transaction began at 5 and this is
    // 9, a failure forgets from 9 on.
    const std::uint64_t mark = CBaseListener::GetMark();
    // Deeper calls reuse the name, which works because SQLite takes the innermost savepoint that
    // bears it.
    m_database.ExecuteSql("savepoint work");
    try {
        work();
    } catch (...) {
        __ForgetSince(mark);
        // Fails when SQLite has dropped the whole transaction; so does its commit then.
        GuardedCall([this] { m_database.ExecuteSql("rollback to work; release work"); });
        throw;
    }
    // Joins the work to the outer transaction, which can still undo it.
    m_database.ExecuteSql("release work");
}

void CEMailDatabaseManager::__ForgetSince(std::uint64_t mark) {
    // The session is cleared whole, since its beans may show values that the file no longer has.
    // That includes beans loaded before the mark.
    if (auto* const session = ZQ::ORM::COrmSession::CurrentSession())
        session->Clear();
    if (const auto listeners = IEMailDatabaseListener::Of(*this))
        listeners->ForgetMailChangesSince(mark);
}

} // namespace Varnu::PluginNS::EMailNS
