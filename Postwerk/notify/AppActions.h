#pragma once

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

#include <set>
#include <string>

namespace Varnu {

class CEMailContext;

namespace PluginNS {
class CEMailDraftItemInfo;
class CEMailInfo;
} // namespace PluginNS

// The windows and actions that are opened or started from a lower floor. All are put in before the program
// runs. UI thread.
struct app_actions_t {
    using context_ptr = boost::shared_ptr<CEMailContext>;
    using mail_ptr = boost::shared_ptr<PluginNS::CEMailInfo>;

    // Compose windows. A reply without a mail is a new one to that address.
    boost::function<void(const context_ptr&, const mail_ptr&, const std::string& to, bool toAll)>
        replyToEMail;
    boost::function<void(const context_ptr&, const mail_ptr&)> forwardEMail;
    boost::function<void(const context_ptr&, const mail_ptr&)> reEditEMail;
    boost::function<void(const context_ptr&, int labelId, const std::string& title)> writeToLabel;
    boost::function<void(const context_ptr&, const boost::shared_ptr<PluginNS::CEMailDraftItemInfo>&)>
        showDraft;
    boost::function<void(const context_ptr&, const std::wstring& text, const std::string& draftId)>
        showSendError;
    boost::function<bool(const context_ptr&, const std::string& draftId)> isDraftOpen; // in a compose window

    boost::function<void(const std::string& account, int unread)> updateBadgeCount;
    boost::function<void(const std::wstring&)> showError; // in a window that stays until it is closed
    // Runs the task on the write loop, behind what waits there. Any thread.
    boost::function<void(const boost::function<void()>&)> afterWaitingWrites;
    // Finds the categories of addresses that the account has seen for the first time.
    boost::function<void(const boost::shared_ptr<CEMailContext>&, const std::set<std::string>&)>
        classifyAddresses;
    // A server refused the account's password, while receiving or while sending.
    boost::function<void(int contextId, const std::wstring& error, bool receive)> askForPassword;
    boost::function<void(const context_ptr&, int mailId)> displaySingleEMail; // in a window of its own
};

class CAppActions {
public:
    static app_actions_t& Table();
};

} // namespace Varnu
