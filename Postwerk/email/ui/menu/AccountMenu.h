#pragma once

#include "DllUIWrapper/controls/menu/PopupXmlMenuWrapper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"

#include <boost/function.hpp>

namespace Varnu::PluginNS {

// A context menu of one account. UI thread.
class CAccountMenu : public UI::CPopupXmlMenuWrapper {
public:
    using handler_t = boost::function<void(CApplicationResource& services, int commandId)>;

    CAccountMenu(const boost::shared_ptr<CEMailContext>& context, const std::string& file);

    void KeepOnlyIf(bool kept, int commandId);
    // Keeps the first item when the condition holds, else the second.
    void KeepOneOf(bool first, int firstId, int secondId) { RemoveMenuItem(first ? secondId : firstId); }
    // At the pointer. The handler isn't called when the account has stopped meanwhile.
    void Popup(const handler_t& handler, const boost::function<void()>& closed = {});

private:
    const boost::shared_ptr<CEMailContext> m_context;
};

} // namespace Varnu::PluginNS
