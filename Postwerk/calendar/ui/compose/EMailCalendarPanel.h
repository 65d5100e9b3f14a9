#pragma once

#include "Postwerk/email/send/draft/DraftAttachmentInfo.h"

namespace Varnu::UI {
class CXmlForm;
}

namespace Varnu::PluginNS {

// The band of the compose window in which a mail becomes an invitation. UI thread.
class IEMailCalendarPanelAction {
public:
    using meeting_ptr = boost::shared_ptr<CDraftAttachmentInfo>;

    static boost::shared_ptr<IEMailCalendarPanelAction> CreateNew();
    virtual ~IEMailCalendarPanelAction() = default;

    virtual void Attach(UI::CXmlForm* form) = 0;
    virtual meeting_ptr GetCalendarContent() = 0; // null while it is hidden
    virtual void SetContent(const meeting_ptr& meeting) = 0;
    virtual void ShowCalendarPanel(int startTime) = 0; // the time counts when it shows first; below 1 is now
    virtual bool IsCalendarModify() = 0;               // since it was filled or first shown
    virtual void Commit() = 0;                         // a start that is still being typed
    virtual void GoToFault() = 0; // the keyboard goes to the first time that can't be read
    virtual bool IsVisible() = 0;
    virtual void SetVisible(bool visible) = 0;
};

} // namespace Varnu::PluginNS
