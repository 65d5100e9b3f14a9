#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

#include <functional>
#include <optional>

// What writing mail asks of the address book and the calendar. Each of them puts itself into
// Table() before the program runs; the compose window hides what belongs to one that is missing. UI thread.

namespace Varnu::UI {
class CXmlForm;
}

namespace Varnu::PluginNS {

using recipient_ptr = CDraftAddressMetaInfoList::entry_ptr;
using recipient_list_ptr = boost::shared_ptr<CDraftAddressMetaInfoList>;

// A titled part of the address completion.
struct suggestion_section_t {
    enum type_t : int { other = 0, buddies = 2, keeps_its_order = 3 }; // a contact group's type

    std::wstring title;
    int type = other;
    std::vector<recipient_ptr> items;
};

class IRecipientBook {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;
    struct person_t {
        int id = 0;
        std::string name;
    };

    virtual ~IRecipientBook() = default;

    virtual std::optional<person_t> FindPerson(const context_ptr& context, const std::string& address) = 0;
    virtual recipient_ptr FindLabel(const context_ptr& context, int labelId) = 0; // as it is now, or null
    // The contacts and labels that match the text, without those that are entered already.
    virtual std::vector<suggestion_section_t> Suggest(const context_ptr& context, const std::string& text,
                                                      const recipient_list_ptr& entered, int limit) = 0;
    // The card of an address or a label. `otherAccount`: the mail is by now written from another one.
    virtual void ShowCard(const context_ptr& context, const recipient_ptr& recipient, bool otherAccount) = 0;
    // The dialog for picking recipients; it answers null for a cancel.
    virtual void Select(const context_ptr& context, UI::CXmlForm& owner, const recipient_list_ptr& entered,
                        const std::function<void(const recipient_list_ptr&)>& chosen) = 0;
};

// The band in which a mail becomes an invitation. Its place is the control "calendar_host".
class IEMailCalendarPanelAction {
public:
    using meeting_ptr = boost::shared_ptr<CDraftAttachmentInfo>;
    enum check_t : int { fine, ends_too_early, lies_in_the_past, format_error, has_conflicts };

    virtual ~IEMailCalendarPanelAction() = default;

    virtual void ShowCalendarPanel(int startTime) = 0;
    virtual void SetVisible(bool visible) = 0;
    virtual bool IsVisible() = 0;
    virtual void SetContent(const meeting_ptr& meeting) = 0;
    virtual meeting_ptr GetCalendarContent() = 0; // null when the mail is no invitation
    virtual bool IsCalendarModify() = 0;

    // Whether the panel still says what this stored meeting says.
    virtual bool CompareCalendar(const boost::shared_ptr<CEMailContext>& context,
                                 const meeting_ptr& stored) = 0;
    // Completes the draft's meeting with its subject, text and recipients.
    virtual int CheckAndSetCalendar(const draft_ptr& draft, const meeting_ptr& meeting) = 0;
};

// Turns the window into the form of an appointment, which is saved and not sent.
class IEditAppointmentPanelAction : public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    virtual void ShowPanel(int linkedMailId) = 0;
    virtual bool IsVisible() = 0;
    virtual void SaveAppointment() = 0; // from the window's draft
};

// The functions make a panel for a compose window and attach it there; they may answer null.
struct editor_neighbours_t {
    static editor_neighbours_t& Table() {
        static editor_neighbours_t table;
        return table;
    }

    boost::shared_ptr<IRecipientBook> book;
    std::function<boost::shared_ptr<IEMailCalendarPanelAction>(UI::CXmlForm&)> createMeetingPanel;
    std::function<boost::shared_ptr<IEditAppointmentPanelAction>(UI::CXmlForm&, const draft_ptr&)>
        createAppointmentPanel;
};

} // namespace Varnu::PluginNS
