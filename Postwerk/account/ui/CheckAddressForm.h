#pragma once

#include <boost/function.hpp>

#include <string>

namespace Varnu::UI {

class CXmlForm;

// Tries to reach "host:port" while a small window over the parent says so. The callback gets one of
// AddrCheckResult, 0 for a server that was reached, unless that window was closed before. UI thread.
void PopupCheckAddressForm(CXmlForm* parent, const std::string& address,
                           const boost::function<void(int)>& callback);

} // namespace Varnu::UI
