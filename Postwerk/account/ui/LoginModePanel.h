#pragma once

#include "Postwerk/account/ui/Providers.h"

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

namespace Varnu::UI {

class CXmlForm;
class ILoginFormAction;

// The field of the login form that tells how the servers are found. The form owns it. UI thread.
class ILoginModePanelAction {
public:
    static boost::shared_ptr<ILoginModePanelAction> CreateNew(CXmlForm* parent, ILoginFormAction* loginForm);
    virtual ~ILoginModePanelAction() = default;

    virtual int GetLoginMode() = 0; // a LoginMode
    // The servers that were chosen or typed; false, perhaps with an error text, when there are none.
    virtual bool GetDomainInfo(boost::shared_ptr<PluginNS::EMailDomainInfo>& record,
                               std::wstring& errorText) = 0;
    // Opens the chooser. The callback is called only when a provider is picked.
    virtual void PopupModeSelectForm(const boost::function<void(const std::string& domainId)>& callback) = 0;
};

} // namespace Varnu::UI
