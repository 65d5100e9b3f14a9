#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

namespace Varnu::PluginNS {

class IEMailUIFormSectionManager;

// The upper part of the left bar: new mail, receiving, and the entries of the system folders. Every account
// begins in its inbox. UI thread.
class IEMailBoxMainFormHost : public CBaseContextObject {
public:
    virtual void DoInit() = 0; // before it is given an account
    virtual void SwitchToStarFolder() = 0;
    virtual void SwitchToInbox() = 0;

    // The program doesn't call what follows.
    virtual bool CheckStarBoxSelected() const = 0;
    virtual bool CheckDraftBoxSelected() const = 0;
};

boost::shared_ptr<IEMailBoxMainFormHost>
CreateEMailBoxMainFormHost(IEMailUIFormSectionManager& sectionManager);

} // namespace Varnu::PluginNS
