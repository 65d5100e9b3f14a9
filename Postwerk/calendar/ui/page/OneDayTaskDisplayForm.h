#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "platform/viewkit/Object.h"

namespace Varnu::PluginNS {

// The pop-up that lists all entries of a day for which its cell has no room. UI thread.
class COneDayTaskDisplayFormAciton {
public:
    static void Show(const boost::shared_ptr<CEMailContext>& context, int day, ZQ::UI::IUIObject* anchor);
};

} // namespace Varnu::PluginNS
