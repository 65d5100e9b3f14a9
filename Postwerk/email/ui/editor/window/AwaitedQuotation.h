#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/wrapper/ChromeView.h"

#include <string>

namespace Varnu::PluginNS {

// The text of a quoted mail that is still on the server. It goes into the editor's page when it has come. UI
// thread.
class CAwaitedQuotation : public CBaseContextObject {
public:
    explicit CAwaitedQuotation(UI::CChromeView& page) : m_page(page) {}

    // Asks for what this body awaits, or awaits no more.
    void Fetch(const std::string& body);
    bool IsAwaited() const { return m_mail > 0; }
    // Whether the text that this body still awaits has been given to the page.
    bool HasCome(const std::string& body);

private:
    void _OnContextChanged() override;
    void __Take();

    UI::CChromeView& m_page;
    int m_mail = 0;
    bool m_greets = false;
    UI::CTypedNotifyWrapper m_textArrived;
};

} // namespace Varnu::PluginNS
