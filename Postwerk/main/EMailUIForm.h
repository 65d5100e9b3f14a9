#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/ui/reading/SelectedMailKeys.h"

namespace Varnu::PluginNS {

// The mail area of the main window: it owns the left bar, the lists, the search and the reading view, and
// joins them. Another account re-binds them in place. UI thread.
class IEMailUIFormAction : public CBaseContextObject, public CSelectedMailKeys {
public:
    // Once, before it is given an account. The window must outlive it.
    virtual void Attach(UI::CXmlForm* form) = 0;
};

boost::shared_ptr<IEMailUIFormAction> CreateEMailUIForm();

} // namespace Varnu::PluginNS
