#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/sync/connection/ResultCallback.h"

#include <boost/enable_shared_from_this.hpp>

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <vector>

namespace Varnu {
class CApplicationResource;
}

namespace Varnu::PluginNS {

class CActionJournal;
struct server_command_t;

// Carries out on the server what the journal of an account holds, one command after another. What the server
// couldn't be asked is repeated after pauses, and when the account has signed in. Any thread.
class CActionDelivery : public CBaseContextObject, public boost::enable_shared_from_this<CActionDelivery> {
public:
    using CBaseContextObject::CBaseContextObject;

    void CarryOut();
    void OnSignedIn();
    // Waits until the server has answered all of it, or can't be asked now.
    void Finish(std::chrono::steady_clock::time_point deadline);

private:
    using command_ptr = std::shared_ptr<const server_command_t>;
    static constexpr int kMostMails = 1000;

    // Write loop.
    void __Next();
    void __Identify(const command_ptr& command);
    void __OnIdentified(const command_ptr& command, const mail_result_t& result);
    void __Ask(const command_ptr& command);
    void __OnAnswer(const command_ptr& command, const mail_result_t& result);
    void __Conclude(const command_ptr& command, const mail_result_t& result);
    void __AwaitNewUids(const server_command_t& command);
    void __LookForFolders(const command_ptr& command, const mail_result_t& result);
    void __OnFoldersListed(bool isListed, const command_ptr& command, const mail_result_t& result);
    void __Write(const boost::shared_ptr<CApplicationResource>& services,
                 const std::function<void(CActionJournal&)>& work);
    bool __Divide(const server_command_t& command, IEMailErrorInfoWrapper& result);
    void __SetAside(const server_command_t& command);
    void __Repeat();
    void __OnPauseOver(int number);
    void __TellRefusals();
    void __Tell(const server_command_t& command, const mail_result_t& result, bool hasNewUids);

    std::atomic<int> m_signInTime = 0;
    bool m_isAtWork = false;
    int m_failures = 0;
    int m_pauses = 0;
    int m_mostMails = kMostMails; // in the next command
    int m_lastFailedId = 0;       // of the last note in a command that the server didn't answer
    int m_refusalsInARow = 0;
    std::vector<std::pair<command_ptr, mail_result_t>> m_untold; // refusals, one of each kind
};

} // namespace Varnu::PluginNS
