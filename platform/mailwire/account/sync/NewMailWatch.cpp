#include "platform/mailwire/account/sync/NewMailWatch.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "platform/mailwire/imap/Idle.h"

#include <algorithm>
#include <utility>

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

void NewMailWatch::CallIfDue() {
    if (!m_hasNews || Clock::now() - m_lastCall < kCallInterval)
        return;
    m_hasNews = false;
    m_lastCall = Clock::now();
    m_account->GetFolders().NoteNews(kInbox);
    Varnu::GuardedCall([&] { m_callback->OnEmailChanged(); });
}

void NewMailWatch::Look(Session& session) {
    const FolderState inbox = session.Reopen(kInbox);
    if (!m_hasLooked) {
        m_inbox = inbox;
        if (const uint32_t listed = m_account->GetFolders().GetListedUidNext(kInbox); listed != 0)
            m_inbox.uidNext = listed; // a synchronisation has not seen what came in since
    }
    m_hasLooked = true;
    const std::optional<uint32_t> told = std::exchange(m_told, std::nullopt);
    m_hasNews |= inbox.uidValidity != m_inbox.uidValidity ||
                 (told ? inbox.uidNext > m_inbox.uidNext + *told : inbox != m_inbox);
    m_inbox = inbox;
    CallIfDue();
}

void NewMailWatch::Wait(Session& session) {
    if (m_hasNews) { // while others go on changing things, there is nothing more to learn
        const auto due =
            std::chrono::ceil<std::chrono::milliseconds>(m_lastCall + kCallInterval - Clock::now());
        session.WaitForData(std::max(due, 1ms));
        return;
    }
    const auto onChange = [this] {
        m_hasNews = true;
        CallIfDue();
    };
    IdleNews news{.isRefused = true};
    if (session.Has("IDLE"))
        news = Idle(session, m_inbox.exists, kIdleLimit, onChange);
    if (news.isRefused)
        session.WaitForData(std::min(kIdleLimit, g_pollInterval.load()));
    else if (news.hasChanged)
        m_told = news.joined;
}

} // namespace Mailwire
