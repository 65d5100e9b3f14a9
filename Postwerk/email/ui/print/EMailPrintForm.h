#pragma once

#include <boost/shared_ptr.hpp>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

class CEMailInfo;

class EMailPrintFormAction {
public:
    // Opens a new window that shows the mail as it will be printed, with the button that does it. UI thread.
    static void Print(const boost::shared_ptr<CEMailContext>& context,
                      const boost::shared_ptr<CEMailInfo>& mail);
};

} // namespace Varnu::PluginNS
