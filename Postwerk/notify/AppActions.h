#pragma once

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

#include <optional>
#include <string>

namespace Varnu {

class CEMailContext;

enum class SettingPage { Account, Common, EMail, Theme, About };

// What a notification says of a mail, and needs to open it.
struct mail_summary_t {
    std::wstring sender; // the name, or the address of a sender without one
    std::wstring subject;
    int groupId = 0;
};

// The windows and actions that are opened or started from a lower floor or from another area. They are put in
// before the program runs; an empty one does nothing. UI thread.
struct app_actions_t {
    boost::function<void(const boost::shared_ptr<CEMailContext>&)> createNewEditor; // an empty compose window
    boost::function<void()> receiveAllEMail;                                        // for the current account
    boost::function<void(const std::string& account, int unread)> updateBadgeCount;
    boost::function<void(SettingPage)> showSetting;
    boost::function<void(const boost::shared_ptr<CEMailContext>&)> showUserSetting; // name and avatar
    // A server refused the account's password, while receiving or while sending.
    boost::function<void(int contextId, const std::wstring& error, bool receive)> askForPassword;
    boost::function<std::optional<mail_summary_t>(const boost::shared_ptr<CEMailContext>&, int mailId)>
        findMail;
    // In a window of its own. Folder 0: whichever holds it.
    boost::function<void(const boost::shared_ptr<CEMailContext>&, int groupId, int folderId)> displayEMail;
};

class CAppActions {
public:
    static app_actions_t& Table();

    static void CreateNewEditor(); // for the current account; nothing without one
    static void ReceiveAllEMail();
    static void ShowSetting(SettingPage page);
};

} // namespace Varnu
