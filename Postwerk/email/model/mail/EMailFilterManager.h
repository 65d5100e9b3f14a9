#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <tuple>

namespace Varnu::PluginNS {

class IEMailContent;

// Asked on the write loop for every new mail. There are no rules, so no mail is deleted or moved.
class CEMailFilterManager : public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    // A rule that matches would set the action or the target folder, and answer true.
    bool DoFilter(const boost::shared_ptr<IEMailContent>&, std::tuple<int&, int&> /*actionAndFolder*/) const {
        return false;
    }
};

} // namespace Varnu::PluginNS
