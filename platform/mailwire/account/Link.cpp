/*
 * Runs an account's queued tasks on one server session, on a worker thread. Public calls mostly
 * post jobs there; these end in Pump, which signs in or checks the session, runs one task and
 * posts itself again while tasks are left. When a session is lost, it is dropped with a pause and
 * a later Pump signs in anew, while the waiting tasks stay queued until they expire. Other threads
 * can't touch the queue; they reach running work through m_wake, for which Begin and End mark what
 * is running.
 */
#include "platform/mailwire/account/Link.h"

#include "DllUIWrapper/helper/GuardedCall.h"

#include <algorithm>
#include <utility>

namespace Mailwire {

namespace {

using namespace std::chrono_literals;
using Clock = Worker::Clock;

constexpr std::chrono::seconds kRetryDelays[] = {1s, 2s, 5s, 10s, 30s, 60s};
constexpr auto kPatience = 60s;
constexpr auto kPauseWhileBusy = 2s;
constexpr auto kPauseBetweenChecks = 2s;
constexpr auto kLeastHold = 10s; // some servers hang up on whoever has said nothing for a few seconds
constexpr auto kTimeAside = 10min;

// Makes a Result of what `run` throws. An exception other than a Failure counts as Unreadable,
// upon which RunTask gives up the session.
Result Try(const std::function<void()>& run) {
    try {
        run();
        return Succeeded();
    } catch (const Failure& failure) {
        return failure.GetResult();
    } catch (const std::exception& error) {
        Varnu::LogCaughtException();
        return Failed(Fault::Unreadable, error.what());
    }
}

} // namespace

void Link::Run(Task task, Clock::time_point due) {
    m_worker->Post(
        [self = shared_from_this(), task = std::move(task)]() mutable {
            self->Add(std::move(task));
            self->PumpSoon();
        },
        due);
}

void Link::Post(Worker::Job job, Clock::time_point due) {
    m_worker->Post(std::move(job), due);
}

void Link::Login(Task task) {
    task.isLogin = true;
    // Both are read on the caller's thread. If the count has moved from 3 to 4 by the time the job
    // runs, that attempt began after the call and may answer it.
    const int former = m_attempts;
    const bool isSigningIn = m_isSigningIn;
    m_worker->Post([self = shared_from_this(), task = std::move(task), former, isSigningIn]() mutable {
        const bool joins = isSigningIn || self->m_attempts != former;
        // A joined attempt that failed answers at once. One that was interrupted says nothing
        // about the login, so the task is queued for another try.
        if (joins && self->m_lastAttempt.code != static_cast<int>(Fault::Stopped) && !self->m_session) {
            task.onFailure(self->m_lastAttempt);
            return;
        }
        if (!joins)
            self->DropSession(0s);
        self->Add(std::move(task));
        self->Pump();
    });
}

void Link::Connect() {
    if (m_isSigningIn)
        return;
    m_worker->Post([self = shared_from_this()] {
        // Without a session this just ends the waiting and the pause, either of which would hold
        // SignIn back.
        if (!self->m_session)
            self->DropSession(0s);
        self->Pump();
    });
}

void Link::Renew(int version) {
    // A sign-in counts as idle too, so one that uses an outdated configuration is cut short.
    InterruptIf([this] { return m_isIdle; });
    m_worker->Post([self = shared_from_this(), version] {
        // A link that waits after this same version has failed is left waiting, as the same terms
        // would be tried again.
        if ((!self->m_session && !self->m_isWaiting) || self->m_version != version)
            self->DropSession(0s);
        self->Pump();
    });
}

// The person's commands must not wait behind a row of questions.
void Link::Check() {
    // Further calls are covered by the check that is already posted.
    if (m_isCheckDue.exchange(true))
        return;
    const auto check = [self = shared_from_this()] {
        // Cleared before the server is asked, so that a call made during the check posts a new
        // one.
        self->m_isCheckDue = false;
        if (self->m_session && !self->m_session->Answers())
            self->SignInAgain();
        self->m_checkedAt = Clock::now();
    };
    m_worker->Post(check, m_checkedAt.load() + kPauseBetweenChecks);
}

void Link::StepAside(Link& other) {
    m_asideUntil = Clock::now() + kTimeAside;
    const Result result = Failed(Fault::Lost, "The mail server allows no further connection");
    // Tasks that move keep their `since`, so the time they have waited counts at the other link
    // too.
    for (Task& task : std::exchange(m_tasks, {})) {
        if (task.isIdle)
            task.onFailure(result);
        else
            other.Run(std::move(task));
    }
}

void Link::CancelStopped() {
    InterruptIf([this] { return m_runningClient && *m_runningClient; });
    // Queued tasks belong to the worker's thread, so they are dropped there; the interruption
    // above reaches just the running one.
    m_worker->Post([self = shared_from_this()] {
        self->DropTasks([](const Task& task) { return task.client && *task.client; }, nullptr);
    });
}

void Link::Stop() {
    {
        const std::lock_guard lock(m_runningMutex);
        // From now on End leaves the wake set, so that work which begins later is interrupted as
        // well.
        m_isStopped = true;
        m_wake.Set();
    }
    m_worker->Stop([self = shared_from_this()] {
        self->m_session.reset();
        self->m_tasks.clear();
    });
}

void Link::Add(Task task) {
    m_tasks.push_back(std::move(task));
    // The expiry that DropSession posted may be over: with a session lost at second 0, a task
    // added at second 100 needs its own look at second 160.
    if (!m_session)
        m_worker->Post([self = shared_from_this()] { self->ExpireTasks(); }, Clock::now() + kPatience);
}

void Link::Pump() {
    // What the person does must not be spent on a closed connection. A sync may: its failure tells at once
    // that the server is away, and it is repeated.
    const bool isForPerson =
        std::ranges::any_of(m_tasks, [](const Task& task) { return task.priority == Priority::User; });
    if (!m_session)
        SignIn();
    else if (!m_tasks.empty() && !m_session->IsAlive(isForPerson))
        SignInAgain();
    // SignIn, SignInAgain and RunNext may each make or drop the session, so it is looked at anew
    // before each step.
    if (m_session && !m_tasks.empty())
        RunNext();
    if (m_session && !m_tasks.empty())
        PumpSoon();
}

// Behind all that was posted meanwhile, so that the most urgent of all tasks is chosen.
void Link::PumpSoon() {
    if (std::exchange(m_isPumpPosted, true))
        return;
    m_worker->Post([self = shared_from_this()] {
        // Reset before Pump, which may call PumpSoon for the next task.
        self->m_isPumpPosted = false;
        self->Pump();
    });
}

void Link::SignIn() {
    const auto rules = m_rules.lock();
    SignInRules::Terms terms;
    if (!rules || m_isWaiting || Clock::now() < m_retryAt || !rules->MaySignIn(*this, terms))
        return;
    // Without a client CancelStopped leaves the sign-in alone; as idle work Renew may interrupt
    // it.
    Begin(nullptr, true);
    ++m_attempts;
    m_isSigningIn = true;
    m_version = terms.version;
    const Result result = Try([&] { m_session = std::make_unique<Session>(terms.server, m_wake); });
    m_lastAttempt = result;
    m_isSignedIn = result.IsSuccess();
    m_isSigningIn = false;
    End();
    if (result.code == static_cast<int>(Fault::Stopped))
        return; // whoever interrupted it has posted what comes next
    const bool triesAgain = rules->OnSignIn(*this, terms.version, result);
    if (m_session)
        m_signedInAt = Clock::now();
    else
        OnSignInFailed(result, triesAgain);
}

void Link::OnSignInFailed(const Result& result, bool triesAgain) {
    DropTasks([](const Task& task) { return task.isLogin; }, &result);
    // From here SignIn does nothing until DropSession clears this, which Login, Connect and Renew
    // can bring about.
    m_isWaiting = !triesAgain;
    if (!triesAgain)
        return;
    m_retryAt = Clock::now() + NextPause();
    m_worker->Post([self = shared_from_this()] { self->Pump(); }, m_retryAt);
}

// The tasks keep waiting. Only a server that has hung up soon after letting us in is given a pause.
void Link::SignInAgain() {
    TellOfSilence();
    // After five minutes the next sign-in comes at once. After four seconds it waits 1 s, and 2 s
    // if that happens again.
    const bool hasLasted = Clock::now() - m_signedInAt >= kLeastHold;
    if (hasLasted)
        m_failures = 0;
    DropSession(hasLasted ? 0s : NextPause());
    m_worker->Post([self = shared_from_this()] { self->Pump(); }, m_retryAt);
}

// At once, as the next sign-in may take as long again.
void Link::TellOfSilence() {
    const auto rules = m_rules.lock();
    // Reads the session, so it has to run before DropSession.
    if (rules && m_session->IsBroken() && m_session->GetFault() == Fault::Timeout)
        rules->OnSignIn(*this, m_version, Failed(Fault::Timeout, "The mail server does not answer"));
}

void Link::RunNext() {
    // User comes before Sync, and the first of equals is taken, so tasks of one priority run in
    // the order of the queue.
    const auto next = std::min_element(m_tasks.begin(), m_tasks.end(),
                                       [](const Task& a, const Task& b) { return a.priority < b.priority; });
    Task task = std::move(*next);
    m_tasks.erase(next);
    // A task whose client stopped while it was queued is destroyed without being run.
    if (!task.client || !*task.client)
        RunTask(std::move(task));
    if (m_session->IsBroken()) {
        const Fault fault = m_session->GetFault();
        // An unreadable reply or an interruption does not mean that the server is away, so neither
        // costs a pause nor counts as a dead line.
        const bool goesOnAtOnce = fault == Fault::Unreadable || fault == Fault::Stopped;
        TellOfSilence();
        DropSession(goesOnAtOnce ? 0s : NextPause());
        m_worker->Post([self = shared_from_this()] { self->Pump(); }, m_retryAt);
        if (const auto rules = m_rules.lock(); rules && !goesOnAtOnce)
            rules->OnDeadLine(*this);
    }
}

void Link::RunTask(Task task) {
    Begin(task.client, task.isIdle);
    const Result result = Try([&] { task.run(*m_session); });
    if (result.code == static_cast<int>(Fault::Unreadable))
        m_session->SetBroken(result); // also when the task itself failed between two replies
    End();
    // With 2 repeats a task runs up to three times, each time at least 2 s after the last refusal;
    // then it fails. The fresh `since` gives it its full patience again.
    if (result.isTemporaryRefusal && task.repeats > 0) {
        --task.repeats;
        task.since = Clock::now();
        Run(std::move(task), Clock::now() + kPauseWhileBusy);
    } else if (result.IsDeadLine() && std::exchange(task.isRepeatable, false)) {
        // The condition has cleared isRepeatable, so a second dead line goes to onFailure.
        m_tasks.push_front(std::move(task)); // before what the person has done since
    } else if (!result.IsSuccess()) {
        task.onFailure(result);
    }
}

// A server that lets us in only to hang up soon is left in peace like one that can't be reached.
std::chrono::seconds Link::NextPause() {
    if (m_session && Clock::now() - m_signedInAt >= kLeastHold)
        m_failures = 0;
    // The count is used before it rises: the first failure waits 1 s, the second 2 s, the sixth
    // and all later ones 60 s.
    return kRetryDelays[std::min(m_failures++, std::size(kRetryDelays) - 1)];
}

void Link::DropSession(std::chrono::milliseconds pause) {
    m_isWaiting = false;
    // Applies without a session as well, which is how callers lift a pause.
    m_retryAt = Clock::now() + pause;
    if (!m_session)
        return;
    m_isSignedIn = false;
    m_session.reset();
    m_withoutSessionSince = Clock::now();
    m_worker->Post([self = shared_from_this()] { self->ExpireTasks(); }, m_withoutSessionSince + kPatience);
}

void Link::ExpireTasks() {
    if (m_session)
        return;
    const Result result = Failed(Fault::Timeout, "There is no connection to the mail server");
    // Both the task and the lack of a session must be this old. For a session lost at second 100,
    // a task from second 30 expires at 160, not at 90.
    const auto latest = Clock::now() - kPatience;
    DropTasks(
        [&](const Task& task) {
            return !task.isPatient && std::max(task.since, m_withoutSessionSince) <= latest;
        },
        &result);
}

// Without a result the tasks are only destroyed, which answers their requests.
void Link::DropTasks(const std::function<bool(const Task&)>& isOver, const Result* result) {
    // Stable, so that the remaining tasks keep their order.
    const auto first = std::stable_partition(m_tasks.begin(), m_tasks.end(),
                                             [&](const Task& task) { return !isOver(task); });
    // Taken out of the queue before onFailure is called, so that the queue is whole again by then.
    const std::deque<Task> over(std::make_move_iterator(first), std::make_move_iterator(m_tasks.end()));
    m_tasks.erase(first, m_tasks.end());
    if (!result)
        return;
    for (const Task& task : over)
        task.onFailure(*result);
}

void Link::Begin(const Client& client, bool isIdle) {
    const std::lock_guard lock(m_runningMutex);
    m_runningClient = client;
    m_isIdle = isIdle;
}

// An interruption meant for the finished work must not hit the next, so the wake is cleared along
// with the marks.
void Link::End() {
    const std::lock_guard lock(m_runningMutex);
    m_runningClient = nullptr;
    m_isIdle = false;
    if (!m_isStopped)
        m_wake.Clear();
}

void Link::InterruptIf(const std::function<bool()>& condition) {
    // Begin and End change the marks under this mutex too, so the work that meets the condition
    // can't be replaced by other work before the wake is set.
    const std::lock_guard lock(m_runningMutex);
    if (condition())
        m_wake.Set();
}

} // namespace Mailwire
