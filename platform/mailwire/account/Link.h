#pragma once

#include "platform/mailwire/account/Worker.h"
#include "platform/mailwire/imap/Session.h"

#include <atomic>
#include <deque>
#include <functional>
#include <memory>

namespace Mailwire {

class Link;

// Who may sign in, with what, and who is told of it. Asked on the link's thread.
class SignInRules {
public:
    struct Terms {
        ServerConfig server;
        int version = 0; // of the configuration
    };

    virtual ~SignInRules() = default;
    // False while the link has to wait; it is told to try again then.
    virtual bool MaySignIn(const Link& link, Terms& terms) = 0;
    // Returns whether the link tries again by itself after this failure.
    virtual bool OnSignIn(Link& link, int version, const Result& result) = 0;
    virtual void OnDeadLine(const Link& link) = 0;
};

// One IMAP connection of an account, with the thread that uses it. It signs in when there is something to do
// or when it is told to, runs one task after another and makes the connection anew when it is lost.
class Link : public std::enable_shared_from_this<Link> {
public:
    enum class Priority { User, Sync };
    using Client = std::shared_ptr<std::atomic<bool>>; // true once its tasks have to end

    struct Task {
        std::function<void(Session&)> run; // throws a Failure
        std::function<void(const Result&)> onFailure;
        Priority priority = Priority::User;
        bool isPatient = false; // waits for the sign-in without limit
        bool isLogin = false;   // fails with the sign-in
        bool isIdle = false;    // only waits, so it may be interrupted
        int repeats = 0;        // when the server is busy; only for a task that changes nothing
        // Is done again, once, when its connection dies: what comes then is as if it had been done once.
        bool isRepeatable = false;
        Client client;
        Worker::Clock::time_point since = Worker::Clock::now();
    };

    explicit Link(std::weak_ptr<SignInRules> rules) : m_rules(std::move(rules)) {}

    // All of these may be called from any thread and return at once.
    void Run(Task task, Worker::Clock::time_point due = {});
    void Post(Worker::Job job, Worker::Clock::time_point due = {}); // needs no connection
    void Login(Task task);   // answers with the sign-in that is under way or due, or else with a new one
    void Connect();          // signs in now unless it is signed in
    void Renew(int version); // signs in anew after the running task, unless this version did; 0: always
    void Check();            // finds out whether the connection still works, and makes it anew if not
    void CancelStopped();    // ends the tasks of stopped clients
    void Stop();

    // A server may allow fewer connections than an account would like. For a while this one's tasks go to the
    // other; those that only wait fail.
    void StepAside(Link& other); // on the link's thread
    bool IsAside() const { return Worker::Clock::now() < m_asideUntil.load(); }

    bool HasTasks() const { return !m_tasks.empty(); } // on the link's thread
    bool IsSignedIn() const { return m_isSignedIn; }   // any thread; it may be dead all the same

private:
    void Add(Task task);
    void Pump();
    void PumpSoon();
    void SignIn();
    void OnSignInFailed(const Result& result, bool triesAgain);
    void SignInAgain();
    void TellOfSilence();
    void RunNext();
    void RunTask(Task task);
    std::chrono::seconds NextPause();
    void DropSession(std::chrono::milliseconds pause);
    void ExpireTasks();
    void DropTasks(const std::function<bool(const Task&)>& isOver, const Result* result);

    // What another thread may interrupt.
    void Begin(const Client& client, bool isIdle);
    void End();
    void InterruptIf(const std::function<bool()>& condition);

    const std::weak_ptr<SignInRules> m_rules;
    const std::shared_ptr<Worker> m_worker = std::make_shared<Worker>();
    Wake m_wake;

    std::mutex m_runningMutex;
    Client m_runningClient;
    bool m_isIdle = false;
    bool m_isStopped = false;
    std::atomic<int> m_attempts = 0; // to sign in
    std::atomic<bool> m_isSigningIn = false;
    std::atomic<bool> m_isSignedIn = false;
    std::atomic<bool> m_isCheckDue = false;
    std::atomic<Worker::Clock::time_point> m_checkedAt{};
    std::atomic<Worker::Clock::time_point> m_asideUntil{};

    // Of the worker's thread alone.
    std::deque<Task> m_tasks;
    bool m_isPumpPosted = false;
    std::unique_ptr<Session> m_session;
    int m_version = 0;          // of the last attempt to sign in
    bool m_isWaiting = false;   // for somebody to tell it to sign in again
    std::size_t m_failures = 0; // since a connection last held
    Result m_lastAttempt;
    Worker::Clock::time_point m_retryAt;
    Worker::Clock::time_point m_signedInAt;
    Worker::Clock::time_point m_withoutSessionSince;
};

} // namespace Mailwire
