#pragma once

#include "Postwerk/calendar/model/EMailMeetingInfo.h"
#include "platform/viewkit/Menu.h"

namespace Varnu::PluginNS {

// How an entry stands with the person.
struct CCalendarRes {
    std::wstring text;
    std::string resource; // the icon
};

// What can be done with one entry of the calendar, or with one day. Without an entry nothing happens. UI
// thread.
class CCalendarMenuUtils {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;

    static CCalendarRes GetMeetingResource(const context_ptr& context, const meeting_info_ptr& entry);
    // A meeting opens as its invitation. An appointment, or a meeting whose mail is gone, has a page of its
    // own.
    static void OpenCalendar(const context_ptr& context, const meeting_info_ptr& entry);

    // These pop up at the pointer.
    static void PopupForMeeting(const context_ptr& context, const meeting_info_ptr& entry);
    static void PopupForOpen(const context_ptr& context, const meeting_info_ptr& entry);
    static void PopupForDay(const context_ptr& context, int day);
};

// Carries the menu of a day out.
class CPopupMenuCallback : public CBaseMiniComImplT<CPopupMenuCallback, ZQ::UI::IMenuCallback>,
                           public CBaseContextObject {
public:
    explicit CPopupMenuCallback(const boost::shared_ptr<CEMailContext>& context);
    void SetDefaultDate(int day) { m_date = day; }
    void OnItemClick(ZQ::UI::IUIObject* item, int id) override;

private:
    int m_date;
};

} // namespace Varnu::PluginNS
