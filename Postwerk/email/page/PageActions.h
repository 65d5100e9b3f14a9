#pragma once

#include "platform/json11/Json.h"

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

#include <set>
#include <string>
#include <vector>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

// What pages need of the windows above them. All entries are put in before the program runs. UI thread.
struct page_actions_t {
    template <class Result, class... Args>
    using action_t = boost::function<Result(const boost::shared_ptr<CEMailContext>&, Args...)>;
    using text_t = const std::string&;

    action_t<void, int /*mailId*/, int /*folderId*/> popupForEMail;
    action_t<void, text_t /*nickName*/, text_t /*address*/> popupForAddress;
    action_t<void, text_t /*keys*/, text_t /*type*/> popupForAttachments;
    action_t<void, std::vector<json11::Json> /*files*/> popupForEventAttachments;

    action_t<void, int /*groupId*/, int /*folderId*/, const std::vector<int>& /*targets*/> displayGroup;
    action_t<void, int /*groupId*/> closeGroupForm;
    action_t<void, int /*mailId*/> closeSingleEMailForm;
    action_t<void, int /*addressId*/> popupSingleChat;
    action_t<void, text_t /*meetingId*/> showConflicts;

    action_t<std::set<std::string>> contactAddresses; // of all persons in the address book
};

class CPageActions {
public:
    static page_actions_t& Table() {
        static page_actions_t table;
        return table;
    }
};

} // namespace Varnu::UI
