#pragma once

#include "Postwerk/calendar/model/EMailMeetingInfo.h"
#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

namespace Varnu::UI {
class CXmlForm;
}

namespace Varnu::PluginNS {

// Turns the compose window into the form of an appointment, which is saved and not sent. UI thread.
class IEditAppointmentPanelAction : public CBaseContextObject {
public:
    static boost::shared_ptr<IEditAppointmentPanelAction>
    CreateNew(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    virtual void Attach(UI::CXmlForm* form, const draft_ptr& draft) = 0;
    virtual void ShowPanel(int linkedMailId) = 0; // for the rest of the window's life
    virtual bool IsVisible() = 0;
    // From the draft, whose meeting has been checked. Handles events while it waits for the writer; false
    // when the appointment is not stored.
    virtual bool SaveAppointment() = 0;
};

class IAppointmentUtils {
public:
    // A draft that repeats the one from which the appointment was saved.
    static bool ConvertAppointment2Draft(const boost::shared_ptr<CEMailContext>& context,
                                         const meeting_info_ptr& meeting, draft_ptr& draft);
};

} // namespace Varnu::PluginNS
