#pragma once

#include "platform/mailwire/Callbacks.h"
#include "platform/mailwire/account/Account.h"

namespace Mailwire {

// Keeps the inbox open on the account's link *watch* and calls back when mail comes in, is marked or goes,
// also for what happened while the connection was lost.
class NewMailWatch : public std::enable_shared_from_this<NewMailWatch> {
public:
    NewMailWatch(std::shared_ptr<Account> account, IEMailCheckCallback* callback)
        : m_account(std::move(account))
        , m_callback(callback) {}

    void Start() { GoOn({}); }
    void Stop();

    // How often a server without IDLE is asked: every 2 minutes, unless a test is in a hurry.
    static void SetPollInterval(std::chrono::milliseconds interval);

private:
    void GoOn(Worker::Clock::time_point due);
    void CallIfDue();
    void Look(Session& session);
    void Wait(Session& session);

    const std::shared_ptr<Account> m_account;
    const CMiniComPointerT<IEMailCheckCallback> m_callback;
    const Link::Client m_isStopped = std::make_shared<std::atomic<bool>>(false);

    // Of the link's thread alone.
    FolderState m_inbox;
    bool m_hasLooked = false;
    bool m_hasNews = false;
    std::optional<uint32_t> m_told; // of what the server has told unasked: the mails that came in
    Worker::Clock::time_point m_lastCall;
};

} // namespace Mailwire
