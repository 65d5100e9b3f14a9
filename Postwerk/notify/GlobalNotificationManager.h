#pragma once

#include "DllUIWrapper/helper/LazyInstance.h"
#include "DllUIWrapper/helper/NotifyItem.h"

#include <boost/shared_ptr.hpp>

#include <map>
#include <string>
#include <vector>

namespace Varnu {
class CEMailContext;
}

// What a mail search was asked for, and the ids of the mails that it found.
struct ss_map_list_t {
    std::map<std::string, std::string> conditions;
    std::vector<std::string> idList;
};

namespace Varnu::UI {

struct CLoginEventSection {
    CNotifyItemT<void(std::string)> onContinueLogin;
    // IMAP address and security, SMTP address and security: "host:port" and "ssl" or nothing.
    CNotifyItemT<void(std::string, std::string, std::string, std::string)> onCustomizedServerSet;
};

// The module's notifications that belong to no single account. They are fired on the UI thread; only
// onContextDeleted and onCurrentContextChanged come on the thread that asks the context manager for the
// change.
class IGlobalNotificationManager : public CLazyInstanceT<IGlobalNotificationManager> {
public:
    using query_t = std::map<std::string, std::string>;

    NOTIFY_ITEM(onContextListChanged, void());
    NOTIFY_ITEM(onCurrentContextChanged, void());
    NOTIFY_ITEM(onDefaultContextChanged, void(int contextId));
    NOTIFY_ITEM(onContextOrderChanged, void());
    NOTIFY_ITEM(onContextDeleted, void(int contextId));
    NOTIFY_ITEM(onLanguageChanged, void());
    NOTIFY_ITEM(onActionMessage, void(const std::wstring& text));
    NOTIFY_ITEM(onEMailGroupClicked, void(int groupId));
    CNotifyItemT<void(boost::shared_ptr<CEMailContext>, std::vector<int>)> onNewEMailArrived; // mail ids
    NOTIFY_ITEM(onEmailContentReturnToDefault, void());
    NOTIFY_ITEM(onSearchEMail, void(query_t));
    NOTIFY_ITEM(onSearchEMailFinish, void(ss_map_list_t));
    NOTIFY_ITEM(onEmailFolderSwitch, void(int previousFolderId, int folderId));
    NOTIFY_ITEM(onAppCloseQuery, void(bool* cancel));
    NOTIFY_ITEM(onAppMustClose, void()); // the system ends the program: save, and ask nothing
    NOTIFY_ITEM(onAppNeedBringTop, void());
    NOTIFY_ITEM(onAvatarChanged, void(std::string address));
    NOTIFY_ITEM(onNickNameChanged, void(int contextId)); // -1: of no account
    NOTIFY_ITEM(onSearchAddrBook, void(query_t));
    NOTIFY_ITEM(onRequestRefreshCntctList, void());
    NOTIFY_ITEM(onRequestUpdtGrpCntctCrdList, void());
    NOTIFY_ITEM(onContactInfoUpdated, void(int, int));
    NOTIFY_ITEM(onVIPContactGroupTypeChanged, void());
    NOTIFY_ITEM(onThemeChanged, void());
    NOTIFY_ITEM(onZoneChanged, void()); // the computer shows the time of another place, or of summer
    NOTIFY_ITEM(onCaptionChanged, void(std::wstring caption));
    NOTIFY_ITEM(onMainViewShown, void()); // beside the left bar; it may be the one of before
    CLoginEventSection loginEventSection;
};

} // namespace Varnu::UI

namespace G {
// Lives until the at-exit manager ends.
Varnu::UI::IGlobalNotificationManager* GlobalNotificationManager();
} // namespace G
