#pragma once

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"

#include <functional>

namespace Varnu::PluginNS {

// Says above the lists that the account is offline or signed out, and since when, for as long as it is; and
// then that it is over. UI thread.
class CAccountLineNotice : public CBaseContextObject {
public:
    void Attach(ZQ::UI::IUIObject* text, const std::function<void()>& onChanged);

private:
    void _OnContextChanged() override;
    void __OnLineChanged();
    bool __Show();

    UI::CTextView m_text;
    std::function<void()> m_onChanged;
    bool m_wasDown = false;
    UI::CTypedNotifyWrapper m_lineChanged;
};

} // namespace Varnu::PluginNS
