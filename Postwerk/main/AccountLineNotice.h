#pragma once

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/email/sync/connection/AccountLine.h"

#include <functional>

namespace Varnu::PluginNS {

// Says below the lists that the account is offline or signed out, and since when, for as long as it is; and
// then that it is over. UI thread.
class CAccountLineNotice : public CBaseContextObject {
public:
    void Attach(ZQ::UI::IUIObject* text, const std::function<void()>& onChanged);

private:
    void _OnContextChanged() override;
    void __OnLineChanged();
    account_line_t __GetLine() const;
    bool __Show();
    void __ShowText(const std::wstring& text, const char* style);

    UI::CTextView m_text;
    std::function<void()> m_onChanged;
    bool m_wasDown = false;
    CDelayPostProxy m_endOfNews;
    UI::CTypedNotifyWrapper m_lineChanged;
};

} // namespace Varnu::PluginNS
