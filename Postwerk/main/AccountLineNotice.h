#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"

namespace Varnu::PluginNS {

// Has the foot of the conversation list say that the account is offline or signed out, and since when, for as
// long as it is; and then that it is over. UI thread.
class CAccountLineNotice : public CBaseContextObject {
private:
    void _OnContextChanged() override;
    void __Tell(bool isNews);

    bool m_wasDown = false;
    UI::CTypedNotifyWrapper m_lineChanged;
};

} // namespace Varnu::PluginNS
