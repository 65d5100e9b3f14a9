#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

namespace Varnu::UI {

class CChromeView;

// Joins one browser view to the mail module: its page can ask for data and give commands, links and the
// context menu work, and pictures come from the bridge's account. The view's owner holds it. UI thread.
class IEMailJavascriptAction : public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    // Once, after the view has been attached.
    virtual void Init(const boost::shared_ptr<CChromeView>& view) = 0;
    virtual void SetDataContext(int folderId, int groupId) = 0;
    virtual void SetChatPop(bool chatPop) = 0;
    // While it is disabled, the page may go anywhere inside the view.
    virtual void DisabledUrlFilter(bool disabled) = 0;
};

// The context may be null.
boost::shared_ptr<IEMailJavascriptAction>
CreateEMailJavascriptAction(const boost::shared_ptr<CEMailContext>& context);

} // namespace Varnu::UI
