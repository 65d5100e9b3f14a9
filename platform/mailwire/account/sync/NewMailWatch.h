#pragma once

#include "platform/mailwire/Callbacks.h"
#include "platform/mailwire/account/Account.h"

namespace Mailwire {

// Keeps the inbox open on the account's link *watch* and calls back when mail comes in, also what came while
// the connection was lost.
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
    void Look(Session& session);
    void Wait(Session& session);

    const std::shared_ptr<Account> m_account;
    const CMiniComPointerT<IEMailCheckCallback> m_callback;
    const Link::Client m_isStopped = std::make_shared<std::atomic<bool>>(false);

    // Of the link's thread alone.
    FolderState m_inbox;
    bool m_hasLooked = false;
    bool m_hasNews = false;
    Worker::Clock::time_point m_lastCall;
};

} // namespace Mailwire
