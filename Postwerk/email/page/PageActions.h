#pragma once

#include "platform/json11/Json.h"

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

#include <optional>
#include <set>
#include <string>
#include <vector>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

// What pages need of the windows above them, of the calendar and of the address book. The entries are put in
// before the program runs; an empty one does nothing and knows nothing. UI thread.
struct page_actions_t {
    template <class Result, class... Args>
    using action_t = boost::function<Result(const boost::shared_ptr<CEMailContext>&, Args...)>;
    using text_t = const std::string&;

    action_t<void, int /*mailId*/, int /*folderId*/> popupForEMail;
    action_t<void, text_t /*nickName*/, text_t /*address*/> popupForAddress;
    action_t<void, text_t /*keys*/, text_t /*type*/> popupForAttachments;
    action_t<void, std::vector<json11::Json> /*files*/> popupForEventAttachments;

    action_t<void, int /*groupId*/, int /*folderId*/, const std::vector<int>& /*targets*/> displayGroup;
    action_t<void, int /*mailId*/> displaySingleEMail;
    action_t<void, int /*groupId*/> closeGroupForm;
    action_t<void, int /*mailId*/> closeSingleEMailForm;
    action_t<void, int /*addressId*/> popupSingleChat;

    action_t<std::set<std::string>> contactAddresses; // of all persons in the address book

    // All by the meeting's id. The card is missing for an unknown meeting; its mail id is -1 outside of a
    // mail.
    action_t<std::optional<json11::Json>, int /*mailId*/, text_t> meetingCard;
    action_t<std::string, int /*mailId*/, text_t> meetingHtml;
    action_t<void, text_t, int /*0 accepted, 1 tentative, 2 declined*/> replyMeeting;
    action_t<void, text_t> updateMeeting, cancelMeeting, deleteCancelledMeeting;
    action_t<void, text_t> updateAppointment, removeAppointment, showConflicts;
};

class CPageActions {
public:
    static page_actions_t& Table() {
        static page_actions_t table;
        return table;
    }

    // CPageActions::Call(&page_actions_t::popupSingleChat, context, 7)
    template <class Action, class... Args>
    static typename Action::result_type Call(Action page_actions_t::*entry, Args&&... args) {
        const Action& action = Table().*entry;
        return action ? action(std::forward<Args>(args)...) : typename Action::result_type();
    }
};

} // namespace Varnu::UI
