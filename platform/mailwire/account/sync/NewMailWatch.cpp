#include "platform/mailwire/account/sync/NewMailWatch.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "platform/mailwire/imap/Idle.h"

#include <algorithm>

namespace Mailwire {

namespace {

using namespace std::chrono_literals;
using Clock = Worker::Clock;

constexpr const char* kInbox = "INBOX";
constexpr std::chrono::milliseconds kIdleLimit = 5min;
constexpr std::chrono::milliseconds kCallInterval = 3s; // each call starts a synchronisation
constexpr auto kPauseAfterRefusal = 1min;

std::atomic<std::chrono::milliseconds> g_pollInterval{2min};

// Such a server would say the same at once, again and again.
bool NeedsPause(const Result& result) {
    return result.code == 0 || result.code == static_cast<int>(Fault::Unreadable);
}

} // namespace

void NewMailWatch::SetPollInterval(std::chrono::milliseconds interval) {
    g_pollInterval = interval;
}

void NewMailWatch::GoOn(Clock::time_point due) {
    Link& link = m_account->GetWatch();
    const bool isShared = &link == &m_account->GetWork();
    Link::Task task;
    task.run = [self = shared_from_this(), isShared](Session& session) {
        self->Look(session);
        if (!isShared)
            self->Wait(session);
        self->GoOn(isShared ? Clock::now() + g_pollInterval.load() : Clock::time_point{});
    };
    task.onFailure = [self = shared_from_this()](const Result& result) {
        self->GoOn(NeedsPause(result) ? Clock::now() + kPauseAfterRefusal : Clock::time_point{});
    };
    task.isPatient = true;
    task.isIdle = !isShared;
    task.client = m_isStopped;
    if (!*m_isStopped)
        link.Run(std::move(task), due);
}

void NewMailWatch::Stop() {
    *m_isStopped = true;
    m_account->GetWatch().CancelStopped();
}

void NewMailWatch::Look(Session& session) {
    const FolderState inbox = session.Reopen(kInbox);
    if (!m_hasLooked) {
        m_inbox = inbox;
        if (const uint32_t listed = m_account->GetFolders().GetListedUidNext(kInbox); listed != 0)
            m_inbox.uidNext = listed; // a synchronisation has not seen what came in since
    }
    m_hasLooked = true;
    m_hasNews |= inbox.uidValidity != m_inbox.uidValidity ||
                 (inbox.uidNext != 0 ? inbox.uidNext > m_inbox.uidNext : inbox.exists > m_inbox.exists);
    m_inbox = inbox;
    if (m_hasNews && Clock::now() - m_lastCall >= kCallInterval) {
        m_hasNews = false;
        m_lastCall = Clock::now();
        Varnu::GuardedCall([&] { m_callback->OnEmailChanged(); });
    }
}

void NewMailWatch::Wait(Session& session) {
    std::chrono::milliseconds limit = kIdleLimit;
    if (m_hasNews)
        limit = std::clamp(
            std::chrono::ceil<std::chrono::milliseconds>(m_lastCall + kCallInterval - Clock::now()), 1ms,
            limit);
    if (!session.Has("IDLE") || !Idle(session, m_inbox.exists, limit))
        session.WaitForData(std::min(limit, g_pollInterval.load()));
}

} // namespace Mailwire
