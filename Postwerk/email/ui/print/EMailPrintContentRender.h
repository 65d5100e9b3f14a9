#pragma once

#include "Postwerk/email/model/Forward.h"

#include <string>

namespace Varnu::PluginNS {

class CEMailPrintContentRender {
public:
    // The page of a mail as it is printed; empty without its template. UI thread.
    static std::string GetHtml(const boost::shared_ptr<CEMailInfo>& mail);
};

} // namespace Varnu::PluginNS
