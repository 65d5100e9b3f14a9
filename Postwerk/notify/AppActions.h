#pragma once

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

#include <optional>
#include <set>
#include <string>

namespace Varnu {

class CEMailContext;

namespace PluginNS {
class CEMailDraftItemInfo;
class CEMailInfo;
} // namespace PluginNS

// What a notification says of a mail, and needs to open it.
struct mail_summary_t {
    std::wstring sender; // the name, or the address of a sender without one
    std::wstring subject;
    int groupId = 0;
};

// The windows and actions that are opened or started from a lower floor or from another area. They are put in
// before the program runs; an empty one does nothing. UI thread.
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

    boost::function<void(const boost::shared_ptr<CEMailContext>&)> createNewEditor; // an empty compose window
    boost::function<void()> receiveAllEMail;                                        // for the current account
    boost::function<void(const std::string& account, int unread)> updateBadgeCount;
    boost::function<void(const std::wstring&)> showError; // in a window that stays until it is closed
    // Runs the task on the write loop, behind what waits there. Any thread.
    boost::function<void(const boost::function<void()>&)> afterWaitingWrites;
    // Finds the categories of addresses that the account has seen for the first time.
    boost::function<void(const boost::shared_ptr<CEMailContext>&, const std::set<std::string>&)>
        classifyAddresses;
    // A server refused the account's password, while receiving or while sending.
    boost::function<void(int contextId, const std::wstring& error, bool receive)> askForPassword;
    boost::function<std::optional<mail_summary_t>(const boost::shared_ptr<CEMailContext>&, int mailId)>
        findMail;
    // In a window of its own. Folder 0: whichever holds it.
    boost::function<void(const boost::shared_ptr<CEMailContext>&, int groupId, int folderId)> displayEMail;
    boost::function<void(const context_ptr&, int mailId)> displaySingleEMail;
};

class CAppActions {
public:
    static app_actions_t& Table();

    static void CreateNewEditor(); // for the current account; nothing without one
    static void ReceiveAllEMail();
};

} // namespace Varnu
