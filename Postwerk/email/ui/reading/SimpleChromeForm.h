#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

// Small windows that show one of the module's pages, known by an id within their account. Without a context
// nothing happens. UI thread.
namespace Varnu::PluginNS {

// A window that is open is only raised. An empty title keeps the layout's.
void PopupChromeForm(const boost::shared_ptr<CEMailContext>& context, int windowId, const std::wstring& url,
                     const std::wstring& title);
void CloseChromePopedForm(const boost::shared_ptr<CEMailContext>& context, int windowId);
void CallChromeJS(const boost::shared_ptr<CEMailContext>& context, int windowId, const std::string& script);

} // namespace Varnu::PluginNS
